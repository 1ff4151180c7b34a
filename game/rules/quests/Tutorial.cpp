// The scripted tutorial. Cells are named by their tags, buttons by those that the templates give them.
#include "game/content/Automation.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/lib/NumberExt.h"
#include "game/rules/building/BuildingPrices.h"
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

/// Claim two tiles, build a foraging hut, work and collect by hand, upgrade, automate, upgrade the castle, and build a
/// store whose carts do the rest.
void CreateQuest1(Contexts& contexts, const std::string& castleLevel2Quest) {
    const auto hutCost = [&](int level) { return BalanceTools::BuildCost(Foodgatherer, level, 1, contexts); };
    const ResourceList automationPrice = BalanceTools::BuildingProductionAutomationPrice(Foodgatherer);
    const ResourceList castleCost = BalanceTools::BuildCost(Castle, 2, 1, contexts);
    const auto food = Icon(ResourceType::Food);
    const auto priceOfAutomation = [] {
        return NumberExt::ToIdleNum(BalanceTools::BuildingProductionAutomationPrice(Foodgatherer)[ResourceType::Food]);
    };
    const auto priceOfCastle = [&contexts] {
        return NumberExt::ToIdleNumShort(BalanceTools::BuildCost(Castle, 2, 1, contexts)[ResourceType::Food]);
    };

    CreateQuest(*contexts.quest, QuestScripts::kTutorial)
        .CreateStep("-1", true)
        .ExclusiveUntilQuestComplete()
        .ActionRestrictCellInput(kNoCell)
        .ActionPopupMessage(Say("Tutorial/1"), 2)
        .ActionSendAnalyticsEvent("0_HELLO")
        .ActionPopupMessage(Say("Tutorial/2"))
        .ActionSendAnalyticsEvent("0_1_HELLO")

        // The first tile. From here on nothing is saved.
        .CreateNext("0")
        .ActionSupressSaveGame(QuestScripts::kTutorial)
        .ActionRestrictCellInput({{"FIRST"}})
        .ComboTapHexInputWhitelistStays("FIRST", false, Say("Tutorial/TapThisTile"))
        .ActionSendAnalyticsEvent("1_TAPLAND")
        .CreateNext("1")
        .ComboTapButton("BTN_CLAIMLAND", Say("Tutorial/4"))
        .ExitCondsBegin().TileHasBuilding("FIRST", Settlement).ExitCondsEnd()
        .ActionSendAnalyticsEvent("2_BUYLAND")

        // The second, for the food store.
        .ComboTapHexInputWhitelistStays("FIRST_FOODSTORE", false, Say("Tutorial/TapThisTile"))
        .ActionSendAnalyticsEvent("3_TAPLAND")
        .CreateNext("2")
        .ComboTapButton("BTN_CLAIMLAND", Say("Tutorial/4"))
        .ExitCondsBegin().TileHasBuilding("FIRST_FOODSTORE", Settlement).ExitCondsEnd()
        .ActionSendAnalyticsEvent("4_BUYLAND")

        // A foraging hut on the first.
        .CreateNext("2.1")
        .ComboTapHexInputWhitelistStays("FIRST", false, Say("Tutorial/TapThisTile"))
        .CreateNext("3")
        .ComboTapButton("BTN_BUILDMENU", Say("Tutorial/BuildA", Name(Foodgatherer)))
        .ComboTapButton("Foodgatherer", Say("Tutorial/BuildA", Name(Foodgatherer)))
        .ComboTapButton("BTN_GLOBALBUILD", Say("Tutorial/BuildA", Name(Foodgatherer)))
        .ExitCondsBegin().TileHasBuilding("FIRST", Foodgatherer).ExitCondsEnd()
        .ActionSendAnalyticsEvent("5_BUILDHUT")

        // Work, and collect.
        .CreateNext("5")
        .ActionHighlightUi("BTN_TRIGGER_PRODUCTION")
        .ActionShowMessage(Say("Tutorial/6", food), Place::Lower)
        .ExitCondsBegin().BuildingStorageNotEmpty("FIRST").ExitCondsEnd()
        .CreateNext("5.1")
        .ComboTapButton("BTN_COLLECT", Say("Tutorial/7", food))
        .CreateNext("5.1.1")
        .ComboTapButtonKeepHighlightAndMessage("BTN_TRIGGER_PRODUCTION", Say("Tutorial/8"))
        .ExitCondsBegin().And().TileHasNoTimer("FIRST").UiButtonClickable("BTN_COLLECT").AndEnd().ExitCondsEnd()
        .ComboTapButtonKeepHighlightAndMessage("BTN_COLLECT", Say("Tutorial/9"))
        .CreateNext("5.2")
        .ExitCondsBegin().ResourceAmountReached(hutCost(2)).ExitCondsEnd()

        // Level 2. One tap is enough: further levels would cost what the next steps need.
        .CreateNext("6")
        .ComboTapButton("BTN_UPGRADE", Say("Tutorial/10", food))
        .ExitCondsBegin().TileHasNoConstruction("FIRST").ExitCondsEnd()
        .ActionSendAnalyticsEvent("6_UPGRADE")

        // Level 3.
        .CreateNext("6.2")
        .ComboTapButtonKeepHighlightAndMessage("BTN_TRIGGER_PRODUCTION", Say("Tutorial/11"))
        .ActionShowMessage(Say("Tutorial/12"), Place::Lower)
        .ExitCondsBegin().And().TileHasNoTimer("FIRST").UiButtonClickable("BTN_COLLECT").AndEnd().ExitCondsEnd()
        .ComboTapButtonKeepHighlightAndMessage("BTN_COLLECT", Say("Tutorial/13"))
        .ExitCondsBegin().ResourceAmountReached(hutCost(3)).ExitCondsEnd()
        .ComboTapButton("BTN_UPGRADE", Say("Tutorial/14"))
        .ExitCondsBegin().TileHasNoConstruction("FIRST").ExitCondsEnd()
        .ActionSendAnalyticsEvent("7_UPGRADE")

        // Level 4.
        .CreateNext("7")
        .ComboTapButtonKeepHighlightAndMessage("BTN_TRIGGER_PRODUCTION", Say("Tutorial/15"))
        .ActionShowMessage(Say("Tutorial/12"), Place::Lower)
        .ExitCondsBegin().And().TileHasNoTimer("FIRST").UiButtonClickable("BTN_COLLECT").AndEnd().ExitCondsEnd()
        .ComboTapButtonKeepHighlightAndMessage("BTN_COLLECT", Say("Tutorial/17"))
        .ExitCondsBegin().ResourceAmountReached(hutCost(4)).ExitCondsEnd()
        .ComboTapButton("BTN_UPGRADE", Say("Tutorial/14"))
        .ActionSendAnalyticsEvent("8_UPGRADETO4")

        // The hut works by itself.
        .CreateNext("8")
        .ActionPopupMessage(Say("Tutorial/18", priceOfAutomation, food), 0.5f)
        .CreateNext("8.1")
        .ComboTapButtonKeepHighlightAndMessage("BTN_TRIGGER_PRODUCTION", Say("Tutorial/11"))
        .ActionShowMessage(Say("Tutorial/12"), Place::Lower)
        .ExitCondsBegin().And().TileHasNoTimer("FIRST").UiButtonClickable("BTN_COLLECT").AndEnd().ExitCondsEnd()
        .ComboTapButtonKeepHighlightAndMessage("BTN_COLLECT", Say("Tutorial/17"))
        .ExitCondsBegin().ResourceAmountReached(automationPrice).ExitCondsEnd()
        .CreateNext("9")
        .ComboTapButton("BTN_AUTOMATE_PRODUCTION", Say("Tutorial/19"))
        .ActionSendAnalyticsEvent("9_AUTOMATE")
        .ActionPopupMessage(Say("Tutorial/20"), 3)
        .ActionPopupMessage(Say("Tutorial/21"))
        .ActionPopupMessage(Say("Tutorial/22"))

        // The castle opens the food store.
        .CreateNext("10")
        .ActionShowMessage(Say("Tutorial/23", priceOfCastle, food), Place::Lower, castleCost)
        .ActionHighlightUi("BTN_COLLECT")
        .ExitCondsBegin().ResourceAmountReached(castleCost).ExitCondsEnd()
        .CreateNext("11")
        .ComboTapHexInputWhitelistStays("CASTLE", false, Say("Tutorial/24"))
        .ComboTapButton("BTN_UPGRADE", Say("Tutorial/25"))
        .ExitCondsBegin().QuestComplete(castleLevel2Quest).ExitCondsEnd()
        .ActionSendAnalyticsEvent("10_CASTLEUPGRADE")

        // Its carts collect.
        .CreateNext("11.1")
        .ComboTapHexInputWhitelistStays("FIRST_FOODSTORE", true, Say("Tutorial/26", Name(FoodStore)))
        .ComboTapButton("BTN_BUILDMENU", Say("Tutorial/26", Name(FoodStore)))
        .ComboTapButton("FoodStore", Say("Tutorial/26", Name(FoodStore)), false, Place::Upper)
        .ComboTapButton("BTN_GLOBALBUILD", Say("Tutorial/BuildA", Name(FoodStore)))
        .ExitCondsBegin().AnyTileHasBuilding(FoodStore).ExitCondsEnd()
        .ActionSendAnalyticsEvent("11_FOODSTORE")
        .CreateNext("12")  // the last guided step
        .ComboTapHexInputWhitelistStays("FIRST", true, Say("Tutorial/27"))
        .CreateNext("13")
        .ActionAllowSaveGame(QuestScripts::kTutorial)  // what follows only speaks, also of progress that is saved
        .ActionPopupMessage(Say("Tutorial/28"), 5)
        .CreateNext("13.1")
        .ActionPopupMessage(Say("Tutorial/29"))

        // Farewell.
        .CreateNext("13.2")
        .ActionPopupMessage(Say("Tutorial/30"))
        .ActionPopupMessage(Say("Tutorial/31"))
        .ActionPopupMessage(Say("Tutorial/32"))
        .ActionPopupMessage(Say("Tutorial/33"))
        .ActionHighlightOff()
        .ActionRestrictCellInput({})
        .ActionQuestComplete();
}

void CreateQuestEnd(Contexts& contexts) {
    CreateQuest(*contexts.quest, "NQ_END")
        .CreateStep("CHECK", true)
        .ExitCondsBegin().QuestComplete(QuestScripts::kTutorial).ExitCondsEnd()
        .CreateNext("1")
        .ActionQuestComplete();
}

/// A new player needs no more than the hand points at.
void CreateQuestDisableHUDButtonsDuringTut(Contexts& contexts) {
    CreateQuest(*contexts.quest, "NQ_DISABLE_HUD")
        .CreateStep("HIDEUI", true)
        .ActionHideUi("BTN_HUD_BUILD_HIDER")
        .ActionHideUi("BTN_HUD_BOOST_HIDER")
        .ActionHideUi("BTN_SHOWTECH_HIDER")
        .ActionHideUi("BTN_SHOWGOV_HIDER")
        .ActionHideUi("BTN_TOGGLEBOOKMARK_HIDER")
        .CreateNext("1")
        .EnterCondsBegin().QuestComplete("NQ_END").EnterCondsEnd()
        .ActionUnhideUiAction("BTN_HUD_BUILD_HIDER")
        .ActionUnhideUiAction("BTN_HUD_BOOST_HIDER")
        .ActionUnhideUiAction("BTN_SHOWTECH_HIDER")
        .ActionUnhideUiAction("BTN_SHOWGOV_HIDER")
        .ActionUnhideUiAction("BTN_TOGGLEBOOKMARK_HIDER")
        .CreateNext("4")
        .ActionQuestComplete();
}

}  // namespace

void QuestScripts::CreateTutorial(Contexts& contexts, const std::string& castleLevel2Quest) {
    if (CreateNewQuestsSystem::IsTutorialComplete(contexts)) return;
    // Nothing is saved between the first guided step and the farewell, so whoever knows this has left during that.
    if (CreateNewQuestsSystem::IsQuestComplete(contexts, castleLevel2Quest))
        CreateNewQuestsSystem::SetQuestComplete(contexts, kTutorial);
    if (!CreateNewQuestsSystem::IsQuestComplete(contexts, kTutorial)) CreateQuest1(contexts, castleLevel2Quest);
    CreateQuestEnd(contexts);
    CreateQuestDisableHUDButtonsDuringTut(contexts);
}

}  // namespace game
