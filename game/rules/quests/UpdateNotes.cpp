#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/rules/quests/QuestTexts.h"

namespace game {

using namespace QuestExtension;
using QuestTexts::Say;

void QuestScripts::CreateVersionUpgradeInfoQuest(Contexts& contexts, bool force) {
    if (!force && CreateNewQuestsSystem::IsQuestComplete(contexts, "UPINFO_0_10")) return;
    const QuestHelper quest = CreateQuest(*contexts.quest, "UPINFO_0_10");
    // Who begins with this version has no news to hear.
    if (!CreateNewQuestsSystem::IsTutorialComplete(contexts)) return quest.Quest->AddComplete(false);
    quest.CreateStep("INIT", true)
        .ExclusiveUntilQuestComplete()
        .CreateNext("1")
        .ActionPopupMessage(Say("UpdateNotes/010/1"))
        .CreateNext("2")
        .ActionPopupMessage(Say("UpdateNotes/010/2"))
        .CreateNext("3")
        .ActionPopupMessage(Say("UpdateNotes/010/4"))
        .ActionPopupMessage(Say("UpdateNotes/010/5"))
        .ActionPopupMessage(Say("UpdateNotes/010/6"))
        .ActionPopupMessage(Say("UpdateNotes/010/7"))
        .ActionPopupMessage(Say("UpdateNotes/010/8"))
        .ActionPopupMessage(Say("UpdateNotes/010/9"))
        .ActionPopupMessage(Say("UpdateNotes/010/10"))
        .ActionPopupMessage(Say("UpdateNotes/010/11"))
        .CreateNext("END")
        .ActionHideMessage()
        .ActionQuestComplete();
}

void QuestScripts::CreateAdHintQuest(Contexts& contexts, int landAmount) {
    if (CreateNewQuestsSystem::IsQuestComplete(contexts, "WATCH_VID")) return;
    const auto green = [](const char* term) { return [term] { return "<color=green>" + T(term) + "</color>"; }; };
    CreateQuest(*contexts.quest, "WATCH_VID")
        .CreateStep("COND", true)
        .EnterCondsBegin().HasLandAmount(landAmount).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionSetUiMode(GameUiMode_Mode::Normal)
        .ActionPopupMessage(
            Say("Tutorial/AdBoostHint", green("Label/Ads/CartSpeedEffect"), green("Label/Ads/ProductionEffect")))
        .CreateNext("2")
        .ActionHighlightUi("BTN_ADBOOST", true, true)
        .ActionHideMessage()
        .ExitCondsBegin().UiButtonPressed("BTN_ADBOOST").ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage()
        .CreateNext("3")
        .ActionHighlightOff()
        .ActionQuestComplete();
}

}  // namespace game
