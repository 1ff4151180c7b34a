// What is told the first time that it matters. Each waits for its moment, then for its turn: only one talks at a time.
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/QuestContext.h"
#include "game/lib/NumberExt.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/rules/quests/QuestTexts.h"

namespace game {
namespace {

using namespace QuestExtension;
using namespace QuestTexts;
using enum BuildingType;
using Place = ShowMessageAction_Locations;

const std::vector<std::string> kNoCell;

bool IsComplete(Contexts& contexts, std::string_view id) {
    return CreateNewQuestsSystem::IsQuestComplete(contexts, id);
}

void CreateQuestExplainWoodcutter(Contexts& contexts) {
    const auto wood = Icon(ResourceType::Wood);
    if (IsComplete(contexts, "EXPLAIN_WOODCUTTER")) return;
    CreateQuest(*contexts.quest, "EXPLAIN_WOODCUTTER")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().AnyTileHasBuilding(Woodcutter).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Tutorial/Woodcutter/1", wood), 1)
        .CreateNext("1")
        .ActionPopupMessage(Say("Tutorial/Woodcutter/2", wood, BuildingTypeTools::GetName(Stockpile)))
        .CreateNext("2")
        .ActionPopupMessage(Say("Tutorial/Woodcutter/3"))
        .CreateNext("4")
        .ActionRestrictCellInput({})
        .ActionQuestComplete();
}

/// Whoever has begun anew three times knows it.
void CreateQuestExplainFoodStore(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (IsComplete(contexts, "EXPLAIN_FOODSTORE") || (meta.hasResets() && meta.resets().Value > 2)) return;
    CreateQuest(*contexts.quest, "EXPLAIN_FOODSTORE")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().HasAmountBuildingsWithLevel(FoodStore, 1, 2).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Tutorial/Foodstore/1"), 1)
        .ActionPopupMessage(Say("Tutorial/Foodstore/2", Names(Foodgatherer), Names(FoodStore)))
        .CreateNext("4")
        .ActionQuestComplete();
}

/// Its button is hidden until then. The second quest also shows it when the first one is ended from outside.
void CreateQuestIntroduceReset(Contexts& contexts) {
    if (IsComplete(contexts, "INTRODUCE_RESET")) return;
    CreateQuest(*contexts.quest, "INTRODUCE_RESET")
        .CreateStep("HIDEUI", true)
        .ActionHideUi("BTN_RESETGAME_HIDER")
        .CreateNext("1")
        .EnterCondsBegin().And().PlayerIsGainingPrestige().HasLandAmount(10)
        .QuestComplete("XPLN_BKMRK").AndEnd().EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionUnhideUiAction("BTN_RESETGAME_HIDER")
        .ActionSetUiMode(GameUiMode_Mode::Normal)
        .ActionPopupMessage(Say("Tutorial/Reset/1"))
        .CreateNext("2")
        .ComboTapButton("BTN_RESETGAME", Say("Tutorial/Reset/2"), true)
        .CreateNext("3")
        .ActionPopupMessage(Say("Tutorial/Reset/3"))
        .CreateNext("3.1")
        .ActionPopupMessage(Say("Tutorial/Reset/4"))
        .CreateNext("4")
        .ActionHideMessage()
        .ActionQuestComplete();
    CreateQuest(*contexts.quest, "INTRODUCE_RESET_UNHIDE")
        .CreateStep("1", true)
        .EnterCondsBegin().QuestComplete("INTRODUCE_RESET").EnterCondsEnd()
        .ActionUnhideUiAction("BTN_RESETGAME_HIDER");
}

void CreateQuestExplainRefineries(Contexts& contexts) {
    if (IsComplete(contexts, "EXPLAIN_REFINERIES")) return;
    using enum ResourceType;
    const auto worthOfWine = [] {
        return NumberExt::ToIdleNumShort(BalanceTools::Data().ResourceValueForCategoryTable.at(Food)[Wine]);
    };
    CreateQuest(*contexts.quest, "EXPLAIN_REFINERIES")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().AnyTileHasBuilding(Winery).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Tutorial/Winery/1", Name(Winery), Name(Wine), Icon(Wine)), 1)
        .CreateNext("1")
        .ActionPopupMessage(Say("Tutorial/Winery/2", Name(Fruit), Icon(Fruit), Icon(Wine)))
        .CreateNext("2")
        .ActionPopupMessage(Say("Tutorial/Winery/3", Icon(Wine), worthOfWine, Icon(Fruit)))
        .CreateNext("3")
        .ActionPopupMessage(Say("Tutorial/Winery/4"))
        .CreateNext("4")
        .ActionSetUiMode(GameUiMode_Mode::Normal)
        .ComboTapButton("BTN_RESPRODOVERVIEW", Say("Tutorial/Winery/5"), true)
        .CreateNext("5")
        .ComboTapButton("BTN_RESPRODFIRSTENTRY", Say("Tutorial/Winery/6"))
        .ActionRestrictCellInput({})
        .ActionQuestComplete();
}

void CreateQuestExplainGovernor(Contexts& contexts) {
    if (IsComplete(contexts, "EQUIP_GOV")) return;
    CreateQuest(*contexts.quest, "EQUIP_GOV")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().HasGovernor(1).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Tutorial/Governor/1"), 3)
        .CreateNext("1")
        .ActionPopupMessage(Say("Tutorial/Governor/2"))
        .CreateNext("2")
        .ActionPopupMessage(Say("Tutorial/Governor/3"))
        .ActionRestrictCellInput({})
        .ActionQuestComplete();
}

void CreateQuestExplainTerrain(Contexts& contexts, const std::string& id, TerrainType terrain, const char* term,
                               const char* techId) {
    if (IsComplete(contexts, id)) return;
    const auto research = [techId] { return BalanceTools::Data().Techtree.Data.at(techId).Name(techId); };
    CreateQuest(*contexts.quest, id)
        .CreateStep("CHECK", true)
        .EnterCondsBegin().TerrainTypeIsPlayerOwned(terrain).EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say(term, research), 1)
        .ActionQuestComplete();
}

void CreateQuestExplainDelete(Contexts& contexts) {
    if (IsComplete(contexts, "EXPLAIN_DELETE")) return;
    const Text all = Say("Tutorial/ExplainDelete");
    CreateQuest(*contexts.quest, "EXPLAIN_DELETE")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().And().HasLandAmount(20).UiButtonClickable("BTN_DELETELAND").AndEnd().EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionRestrictCellInput(kNoCell)
        .ActionPopupMessage(Part(0, all))
        .CreateNext("1")
        .ActionPopupMessage(Part(1, all))
        .CreateNext("2")
        .ActionPopupMessage(Part(2, all))
        .CreateNext("2.1")
        .ActionPopupMessage(Say("Tutorial/ExplainDelete2"))
        // Who has left the tile in the meantime may choose another one.
        .ActionRestrictCellInput({})
        .CreateNext("3")
        .EnterCondsBegin().UiButtonClickable("BTN_DELETELAND").EnterCondsEnd()
        .ActionRestrictCellInput(kNoCell)
        .ActionHighlightUi("BTN_DELETELAND", true, true)
        .ActionHideMessage()
        .ExitCondsBegin().UiButtonPressed("BTN_DELETELAND").ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage()
        .CreateNext("4")
        .ActionRestrictCellInput({})
        .ActionQuestComplete();
}

void CreateQuestExplainDoubleTap(Contexts& contexts) {
    if (IsComplete(contexts, "DTAP")) return;
    CreateQuest(*contexts.quest, "DTAP")
        .CreateStep("CHECK", true)
        .EnterCondsBegin().QuestComplete("GQ_3FoodGather50").EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Hint/DoubleTapToCollect"))
        .CreateNext("4")
        .ActionQuestComplete();
}

/// Told twice: when buildings fill up for the first time, and once more later.
void CreateQuestExplainManualCollect(Contexts& contexts) {
    const Text all = Say("Tutorial/ManualCollect/1", Names(Foodgatherer), Names(FoodStore));
    const auto tell = [&all](const StepHelper& buildingsAreFull) {
        buildingsAreFull.ExclusiveUntilQuestComplete()
            .ActionPopupMessage(Part(0, all))
            .ActionPopupMessage(Part(1, all))
            .ActionPopupMessage(Part(2, all))
            .ActionQuestComplete();
    };
    if (!IsComplete(contexts, "XPLN_MNCOL")) {
        tell(CreateQuest(*contexts.quest, "XPLN_MNCOL")
                 .CreateStep("CHECK", true)
                 .EnterCondsBegin().HasAmountBuildingsFull(Foodgatherer, 2, 1).EnterCondsEnd());
    }
    if (!IsComplete(contexts, "XPLN_MNCOL2")) {
        tell(CreateQuest(*contexts.quest, "XPLN_MNCOL2")
                 .CreateStep("CHECK", true)
                 .EnterCondsBegin().QuestComplete("XPLN_MNCOL").EnterCondsEnd()
                 .CreateNext("1")
                 .EnterCondsBegin().HasAmountBuildingsFull(Foodgatherer, 1, 1).EnterCondsEnd()
                 .CreateNext("2")
                 .EnterCondsBegin().HasAmountBuildingsFull(Foodgatherer, 3, 1).EnterCondsEnd());
    }
}

/// For quests that point at a button which the player may close together with its panel.
std::function<void()> BeginAgain(Contexts& contexts, void (*create)(Contexts&)) {
    return [&contexts, create] {
        CreateNewQuestsSystem::Silenced.Raise();
        create(contexts);
    };
}

void CreateQuestExplainBookmark(Contexts& contexts) {
    if (IsComplete(contexts, "XPLN_BKMRK")) return;
    CreateQuest(*contexts.quest, "XPLN_BKMRK", BeginAgain(contexts, CreateQuestExplainBookmark))
        .CreateStep("COND", true)
        .EnterCondsBegin().HasLandAmount(9).EnterCondsEnd()
        .ActionHideUi("BTN_TOGGLEBOOKMARK_HIDER")
        .ActionUnhideUiAction("BTN_TOGGLEBOOKMARK_HIDER")
        .CreateNext("1")
        .EnterCondsBegin().UiButtonClickable("BTN_TOGGLEBOOKMARK").EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .ActionPopupMessage(Say("Tutorial/ExplainBookmarks"))
        .CreateNext("2")
        .EnterCondsBegin().UiButtonClickable("BTN_TOGGLEBOOKMARK").EnterCondsEnd()
        .ActionHighlightUi("BTN_TOGGLEBOOKMARK", true, true)
        .ActionHideMessage()
        .ExitCondsBegin().UiButtonPressed("BTN_TOGGLEBOOKMARK").ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage()
        .CreateNext("3")
        .ActionHighlightOff()
        .ActionQuestComplete();
}

void CreateQuestEnableNotifications(Contexts& contexts) {
    if (IsComplete(contexts, "ENBL_NOTIFY")) return;
    CreateQuest(*contexts.quest, "ENBL_NOTIFY", BeginAgain(contexts, CreateQuestEnableNotifications))
        .CreateStep("COND", true)
        .EnterCondsBegin().QuestComplete("NQ_END").EnterCondsEnd()
        .CreateNext("1")
        .EnterCondsBegin().UiButtonClickable("BTN_LANDNOTIFICATION").EnterCondsEnd()
        .ExclusiveUntilQuestComplete()
        .CreateNext("2")
        .EnterCondsBegin().UiButtonClickable("BTN_LANDNOTIFICATION").EnterCondsEnd()
        .ActionHighlightUi("BTN_LANDNOTIFICATION", true, true)
        .ActionHideMessage()
        .ExitCondsBegin().UiButtonPressed("BTN_LANDNOTIFICATION").ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage()
        .CreateNext("3")
        .ActionHighlightOff()
        .ActionQuestComplete();
}

}  // namespace

void QuestScripts::CreateExplanations(Contexts& contexts) {
    CreateQuestExplainWoodcutter(contexts);
    CreateQuestExplainFoodStore(contexts);
    CreateQuestIntroduceReset(contexts);
    CreateQuestExplainRefineries(contexts);
    CreateQuestExplainGovernor(contexts);
    CreateQuestExplainTerrain(contexts, "EXPLAIN_WATER", TerrainType::Water, "Tutorial/WaterBridge",
                              "Tech.BridgeBuilding");
    CreateQuestExplainTerrain(contexts, "EXPLAIN_MOUNTAIN", TerrainType::Mountain, "Tutorial/MountainTunnel",
                              "Tech.TunnelBuilding");
    CreateQuestExplainDelete(contexts);
    CreateQuestExplainDoubleTap(contexts);
    CreateQuestExplainManualCollect(contexts);
    CreateQuestExplainBookmark(contexts);
    CreateQuestEnableNotifications(contexts);
}

}  // namespace game
