/*
 * Runs the panel of the selected building and fits its contents to the kind of building. While the
 * view is shown it asks for build info and holds the upgrade mode, and it gives up both after
 * hiding. It remembers the cell when another view takes its place, so that coming back to the same
 * cell keeps the open page. The switcher reacts to the selected cell: it picks one part of the
 * first page, then tells the view through Offer which further tabs the building has.
 */
#include "game/screens/building/UpgradeView.h"

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/GameRules.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {

void UpgradeView::OnPreShow() {
    UiViewBehaviour::OnPreShow();
    ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
    viewModel.isSelectedGridCellBuildInfoRequired(true);
    viewModel.ReplaceGameUiMode(GameUiMode_Mode::Upgrade);
    const GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
    // The exchange empties the memory as it reads it, so a remembered cell counts for one return
    // only. With another cell, or none, the panel starts on its first page.
    if (!cell || std::exchange(left_, {}) != cell) pages_->Show(0);
}

void UpgradeView::InternalPerformHide(UiViewBehaviour* nextView) {
    // A next view means that the player may come back, so the cell is kept. A plain close stores
    // nothing, and the next opening begins on the first page.
    left_ = nextView ? GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()) : nullptr;
    UiViewBehaviour::InternalPerformHide(nextView);
}

void UpgradeView::OnPostHide() {
    UiViewBehaviour::OnPostHide();
    ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
    viewModel.isSelectedGridCellBuildInfoRequired(false);
    viewModel.ReplaceGameUiMode(GameUiMode_Mode::Normal);
}

void UpgradeView::Offer(Tab tab, bool isOffered) {
    // One number picks the toggle and the page, so the enum, the toggles in the row and the
    // children of the pages must keep the same order. Tab::Transport is 1 and means the second of
    // each.
    const int page = static_cast<int>(tab);
    // An open page that is about to vanish gives way to the first one, or the panel would be left
    // empty.
    if (!isOffered && pages_->Open() == page) pages_->Show(0);
    tabs_[static_cast<size_t>(page)]->Object().SetActive(isOffered);
    pages_->Object().Child(page)->SetActive(isOffered);

    // The toggle's own switch is asked, because the row around it may be hidden at this moment and
    // has to be able to come back.
    const auto isShown = [](const auto& one) { return one->Object().IsActiveSelf(); };
    tabRow_->SetActive(std::ranges::count_if(tabs_, isShown) > 1);
}

const engine::Registered<UpgradeView, UiViewBehaviour> kUpgradeView{"UpgradeView"};

/// Shows what the panel has for the kind of building on the selected cell.
class UpgradeViewPanelSwitcher final : public SelectedCellView {
private:
    using Part = engine::Ref<engine::SceneObject>;

    void Show(GameEntity* cell) override {
        const BuildingType type = GridEntityExt::GetBuildingType(cell);
        if (type == BuildingType::Count) return;
        // The parts are compared by address: the one that PartOf points to is switched on and the
        // other five off.
        if (const Part* wanted = PartOf(type)) {
            for (const Part* part :
                 {&production_, &transport_, &levelUnlock_, &university_, &villageCenter_, &tradingpost_})
                (*part)->SetActive(part == wanted);
            // A producer shows its production on the first page and gets its transport on a page
            // of its own. Pure carriers have theirs on the first page already.
            view_->Offer(UpgradeView::Tab::Transport, wanted == &production_);
            // A governor needs a castle or a village centre that belongs to the player. A foreign
            // centre still gets the trade tab.
            view_->Offer(UpgradeView::Tab::Governor,
                         cell->isPlayerOwned() && (wanted == &levelUnlock_ || wanted == &villageCenter_));
            view_->Offer(UpgradeView::Tab::Trade, wanted == &villageCenter_);
        }
        // The overlay covers the buildings of a neutral village, but not its centre.
        readonlyOverlay_->SetActive(GameRules::HasNeutralVillageBuilding(cell) &&
                                    !GameRules::IsNeutralVillageCenter(cell));
        ShowVillageButton(*cell);
    }

    /// None for buildings that have nothing of their own to show.
    const Part* PartOf(BuildingType type) const {
        using enum BuildingType;
        // Named kinds are settled before the general questions, and production goes before
        // transport: a building that does both gets the production part.
        if (type == Castle) return &levelUnlock_;
        if (type == University || type == Academy) return &university_;
        if (type == VillageCenter) return &villageCenter_;
        if (type == TradingPost) return &tradingpost_;
        if (BalanceTools::ProducedResource(type) != ResourceType::Count) return &production_;
        const bool carries = BuildingTypeTools::IsLandConnector(type) ||
                             BalanceTools::CollectedResourceCategoryForBuildingType(type) != ResourceType::Count;
        return carries ? &transport_ : nullptr;
    }

    /// It takes an own tile into a village, or moves the village's support to another one.
    void ShowVillageButton(const GameEntity& cell) {
        const ViewModelEntity* model = ViewModelTools::GetViewModel(*Contexts::sharedInstance().viewModel, cell);
        // The model and its component are checked before the flag is read; if either is missing,
        // nothing can be claimed.
        const bool canClaim = cell.isPlayerOwned() && model && model->hasActionableCellInfo() &&
                              model->actionableCellInfo().CanClaimForFreeVillage;
        const UiController* ui = UiController::Instance();
        const bool isCenter = GridEntityExt::GetBuildingType(&cell) == BuildingType::VillageCenter;
        // Claiming goes before moving, so the two can never hold together and the button shows at
        // most one picture. The centre itself is excluded, as is a tile that no village supports.
        const bool canMove = ui && ui->VillageTileSwapView && cell.isPlayerOwned() && !canClaim && !isCenter &&
                             CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
        claimButton_->SetActive(canClaim || canMove);
        claimImage_->SetActive(canClaim);
        moveImage_->SetActive(canMove);
    }

    engine::Ref<UpgradeView> view_{this};
    Part production_{this, "production"}, transport_{this, "transport"}, levelUnlock_{this, "levelUnlock"},
        university_{this, "university"}, villageCenter_{this, "villageCenter"}, tradingpost_{this, "tradingpost"};
    Part readonlyOverlay_{this, "neutralVillage"};
    Part claimButton_{this, "villageTile"}, claimImage_{this, "villageTile/claim"},
        moveImage_{this, "villageTile/move"};
};
const engine::Registered<UpgradeViewPanelSwitcher> kUpgradeViewPanelSwitcher{"UpgradeViewPanelSwitcher"};

}  // namespace game
