#include "engine/time/Routine.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/villages/TradeNetworkTools.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// The player picks the building that joins the trade network of the selected village. Only buildings that can join it
/// can be tapped.
class AddToTradeRouteView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(cancel_->Clicked(), [this] { HideByItself(); });
    }

    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        isHiddenFromOutside_ = true;
        village_ = HexCoord::Invalid;
        if (!contexts_.input->hasSelectedGridCell()) return;

        village_ = contexts_.input->selectedGridCell().CellPos;
        const std::vector<HexCoord> cells = TradeNetworkTools::FindEligibleTradeRouteCells(contexts_, village_);
        for (const HexCoord cell : cells) contexts_.input->CreateEntity()->AddGridInputWhiteList(cell);
        if (cells.empty()) contexts_.input->CreateEntity()->AddGridInputWhiteList(HexCoord::Invalid);
        nothing_->SetActive(cells.empty());

        Group<InputEntity>* selection = contexts_.input->GetGroup(InputMatcher::SelectedGridCell);
        selected_ = selection->OnEntityAdded.Subscribe([this](auto&&...) { Link(); });
        deselected_ = selection->OnEntityRemoved.Subscribe([this](InputEntity& input, int, void*) {
            if (!input.hasSelectedGridCell()) HideByItself();
        });
        contexts_.viewModel->ReplaceGameUiMode(GameUiMode_Mode::TradeRouteSelect);
    }

    void OnPostShow() override {
        if (village_ == HexCoord::Invalid) HideByItself();
    }

    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        selected_.End();
        deselected_.End();
        for (InputEntity* entry : contexts_.input->GetGroup(InputMatcher::GridInputWhiteList)->GetEntities()) {
            contexts_.input->DestroyEntity(entry);
        }
        const GameEntity* cell = isHiddenFromOutside_ ? nullptr : GridEntityExt::GetSelectedCellEntity(contexts_);
        const BuildingType building = GridEntityExt::GetBuildingType(cell);
        const bool isUpgradable = building != BuildingType::Count && building != BuildingType::Settlement;
        contexts_.viewModel->ReplaceGameUiMode(isUpgradable ? GameUiMode_Mode::Upgrade : GameUiMode_Mode::Normal);
        // The cell's panels look at it anew.
        if (cell) contexts_.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
    }

private:
    void Link() {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (cell && TradeNetworkTools::IsEligibleForRemoteTradeBoost(contexts_, *cell)) {
            cell->ReplaceGridPosition(village_);
        }
        HideByItself();
    }

    void HideByItself() {
        isHiddenFromOutside_ = false;
        Hide();
    }

    Ref<Button> cancel_{this, "cancel"};
    Ref<SceneObject> nothing_{this, "nothing"};

    Contexts& contexts_ = Contexts::sharedInstance();
    HexCoord village_ = HexCoord::Invalid;
    bool isHiddenFromOutside_ = true;
    engine::Subscription selected_, deselected_;
};
const engine::Registered<AddToTradeRouteView, UiViewBehaviour> kAddToTradeRouteView{"AddToTradeRouteView"};

}  // namespace game
