// What a village centre gives the land around it, and buildings far away.

#include <algorithm>
#include <ranges>

#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/TradeNetworkTools.h"
#include "game/rules/villages/VillageRules.h"
#include "game/rules/villages/VillageTools.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

// Null and a cell without a level are turned away before the type is asked, so the views below can
// pass on whatever is selected.
bool IsVillageCenter(const GameEntity* cell) {
    return cell && cell->hasLevel() && GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter;
}

}  // namespace

/// How many of the tiles that a village gives have been taken.
class SelectedCellVillageCenterView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        // For any other building the readout stays as it was.
        if (!IsVillageCenter(cell)) return;
        const int max = BalanceTools::VillageCenterMaxFreeTiles(*cell);
        // Taken is the maximum less what is still free: 6 tiles with 2 free make 4 taken. Should
        // more be free than the maximum, 8 of 6, the count stays at 0 and does not turn negative.
        const int used = std::max(0, max - VillageTools::VillageCenterFreeTiles(Contexts::sharedInstance(), cell));
        text_->SetText(T("Label/VillageInfluencedTiles") + Format(": {0}/{1}", used, max));
        // One picture for each possible tile. With 4 of 6 taken, indices 0 to 3 keep their colour
        // and 4 and 5 turn grey.
        tiles_.Show(std::views::iota(0, max), [&](engine::Picture& tile, int index) { tile.SetGrey(index >= used); });
    }

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Rows<engine::Picture> tiles_{this, "tile"};
};
const engine::Registered<SelectedCellVillageCenterView> kSelectedCellVillageCenterView{"SelectedCellVillageCenterView"};

/// The village's part in the trade network, and the way to link another building to it.
class SelectedCellVillageCenterTradeRouteView final : public SelectedCellView {
public:
    void OnCreated() override {
        // The handler is static and looks everything up at the click, so nothing of this view is
        // captured.
        Listen(btn_->Clicked(), [] { ButtonClicked(); });
    }
    void OnEnabled() override {
        SelectedCellView::OnEnabled();
        // The technology is checked when the view is enabled, not when the cell changes, so the
        // blocker changes with the next enabling. Its text is needed only while the blocker is up.
        const bool isUnlocked =
            TechStateTools::IsUnlocked(Contexts::sharedInstance(), TechStateTools::TECH_TRADINGPOST_ID, false);
        notYetUnlockedBlocker_->SetActive(!isUnlocked);
        if (isUnlocked) return;
        notYetUnlockedBlockerText_->SetText(
            T("Label/TradeBoost/UnlockHint", T("Tech/TradeNetwork"), "<size=-4><line-height=70%><br><br><alpha=#aa>"));
    }

private:
    void HandleChange(GameEntity*, int index, void*) override {
        // Show reads no resources from the cell, so changes of its resource table are let pass.
        // Other changes ask for a redraw through ShowSoon.
        if (index != GameComponentsLookup::ResourceTable) ShowSoon();
    }

    void Show(GameEntity* cell) override {
        if (!IsVillageCenter(cell)) {
            tradingPostsInReach_->SetText("");
            return routeStats_->SetText("");
        }
        Contexts& contexts = Contexts::sharedInstance();
        const HexCoord village = GridEntityExt::GetCellPosition(*cell);
        // The boosts in use come in two counts, those at this village and those at others. Both
        // draw on one maximum set by research: of 5, with 2 here and 1 elsewhere, 2 are unused.
        const auto [here, elsewhere] = TradeNetworkTools::GetUtilizedRemoteBoostAmount(contexts, village);
        const int unused = TechStateTools::GetMaximumRemoteVillageBoostAmount(contexts) - here - elsewhere;
        tradingPostsInReach_->SetText(T("Label/TradeBoost/TradePostsInReach",
                                        TradeNetworkTools::GetReachableTradepostsAmount(contexts, village)));
        constexpr const char* kIndent = "<indent=10%>";
        routeStats_->SetText(T("Label/TradeBoost/TradeRouteStatsUsedHere", kIndent, here) + "<br>" +
                             T("Label/TradeBoost/TradeRouteStatsUsedElsewhere", kIndent, elsewhere) + "<br>" +
                             T("Label/TradeBoost/TradeRouteStatsUnused", kIndent, unused));
        // The same text as in the statistics, with an empty first argument in place of the indent,
        // since it stands on the button.
        buttonUnusedBoostStats_->SetText(T("Label/TradeBoost/TradeRouteStatsUnused", "", unused));
        // Without an unused boost there is nothing to assign, so the button cannot be pressed.
        btn_->SetInteractable(unused > 0);
    }

    // Works as a switch: the first press opens the choice of a building to link, and a press
    // during that choice ends it and goes back to the view of the selected land.
    static void ButtonClicked() {
        UiController* const ui = UiController::Instance();
        ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
        // Without the controller a click does nothing at all; the mode is not touched either, so
        // mode and view cannot drift apart here.
        if (!ui) return;
        // The mode may not be set yet, so its presence is checked before its value is read.
        if (viewModel.hasGameUiMode() && viewModel.gameUiMode().Value == GameUiMode_Mode::TradeRouteSelect) {
            viewModel.ReplaceGameUiMode(GameUiMode_Mode::Normal);
            return ui->ShowContextForSelectedLandView();
        }
        // Delayed views are stopped before the new one is asked for, so that none of them comes up
        // over it.
        ui->StopDelayedView();
        ui->ShowAddToTradeRouteView();
    }

    engine::Ref<engine::Button> btn_{this, "link"};
    engine::Ref<engine::SceneObject> notYetUnlockedBlocker_{this, "locked"};
    engine::Ref<engine::Label> notYetUnlockedBlockerText_{this, "locked/text"};
    engine::Ref<engine::Label> tradingPostsInReach_{this, "posts"}, routeStats_{this, "routes"};
    engine::Ref<engine::Label> buttonUnusedBoostStats_{this, "link/unused"};
};
const engine::Registered<SelectedCellVillageCenterTradeRouteView> kSelectedCellVillageCenterTradeRouteView{
    "SelectedCellVillageCenterTradeRouteView"};

}  // namespace game
