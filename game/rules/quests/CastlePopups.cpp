/*
 * Sets up a quest for each castle unlock whose popup is still due. Such a quest waits until the
 * castle tile has the level, then shows its message and completes. The id made from the unlock
 * ties the quest to the list of complete quests, so a popup that was seen is not built again.
 */
#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/rules/quests/QuestTexts.h"

namespace game {
namespace {

using namespace QuestExtension;
using CastleUnlocks::Unlock;

// Either of the two being complete ends the tutorial for this purpose.
bool IsInTutorial(Contexts& contexts) {
    return !CreateNewQuestsSystem::IsQuestComplete(contexts, "NQQ_1") &&
           !CreateNewQuestsSystem::IsTutorialComplete(contexts);
}

/// The tutorial waits for the popup of level 2, so that one does not wait for the tutorial. All others wait for their
/// turn.
void CreatePopup(Contexts& contexts, const std::string& id, const Unlock& unlock) {
    constexpr float kTimeToLook = 1;
    // The lambda holds its own copy of the unlock, so the text can be made after this function has
    // returned.
    const Text text = [unlock] { return T("Unlock/CastleLevelUp", unlock.Level, CastleUnlocks::PopupText(unlock)); };
    StepHelper reached = CreateQuest(*contexts.quest, id)
                             .CreateStep("-1", true)
                             .ExitCondsBegin().TileHasLevel("CASTLE", unlock.Level).ExitCondsEnd();
    if (unlock.Level > 2 || !IsInTutorial(contexts)) reached = reached.ExclusiveUntilQuestComplete();
    reached.ActionPopupMessage(text, kTimeToLook).ActionQuestComplete();
}

}  // namespace

// Level 5 gives "CQ_5", and a range increase "CQ_5_GR", so both can have a quest at the same
// level. An empty id means no popup.
std::string QuestScripts::CastlePopupId(const Unlock& unlock) {
    if (unlock.What == Unlock::Kind::RoyalEdictMaxCountIncrease) return "";
    const bool isRange = unlock.What == Unlock::Kind::GovEffectRangeIncrease;
    return "CQ_" + std::to_string(unlock.Level) + (isRange ? "_GR" : "");
}

std::string QuestScripts::CreateCastleUnlockPopupQuests(Contexts& contexts) {
    std::string level2Quest;
    for (const Unlock& unlock : CastleUnlocks::Unlocks()) {
        const std::string id = CastlePopupId(unlock);
        if (id.empty()) continue;
        // Taken before the check for completeness, so the caller gets the id even when that quest
        // is already done.
        if (unlock.Level == 2) level2Quest = id;
        if (!CreateNewQuestsSystem::IsQuestComplete(contexts, id)) CreatePopup(contexts, id, unlock);
    }
    return level2Quest;
}

}  // namespace game
