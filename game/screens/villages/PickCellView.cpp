#include "game/screens/villages/PickCellView.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/quests/QuestTags.h"

namespace game {

PickCellView::PickCellView() : contexts_(Contexts::sharedInstance()) {}

void PickCellView::OnCreated() {
    Listen(cancel_->Clicked(), [this] { HideByItself(); });
}

void PickCellView::OnPreShow() {
    UiViewBehaviour::OnPreShow();
    isHiddenFromOutside_ = true;
    isOffering_ = false;
}

void PickCellView::OnPostShow() {
    if (!isOffering_) HideByItself();
}

void PickCellView::OnPostHide() {
    UiViewBehaviour::OnPostHide();
    selected_.End();
    deselected_.End();
    QuestTags::ClearWhitelist(contexts_);
    const GameEntity* const cell = isHiddenFromOutside_ ? nullptr : GridEntityExt::GetSelectedCellEntity(contexts_);
    const BuildingType building = GridEntityExt::GetBuildingType(cell);
    const bool hasPanel = building != BuildingType::Count && building != BuildingType::Settlement;
    contexts_.viewModel->ReplaceGameUiMode(hasPanel ? GameUiMode_Mode::Upgrade : GameUiMode_Mode::Normal);
    // The cell's panels look at it anew.
    if (cell) contexts_.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
}

void PickCellView::Offer(const std::vector<HexCoord>& cells, GameUiMode_Mode mode) {
    isOffering_ = true;
    for (const HexCoord cell : cells) contexts_.input->CreateEntity()->AddGridInputWhiteList(cell);
    if (cells.empty()) contexts_.input->CreateEntity()->AddGridInputWhiteList(HexCoord::Invalid);

    Group<InputEntity>* const selection = contexts_.input->GetGroup(InputMatcher::SelectedGridCell);
    selected_ = selection->OnEntityAdded.Subscribe([this](auto&&...) {
        Pick();
        HideByItself();
    });
    deselected_ = selection->OnEntityRemoved.Subscribe([this](InputEntity& input, int, void*) {
        if (!input.hasSelectedGridCell()) HideByItself();
    });
    contexts_.viewModel->ReplaceGameUiMode(mode);
}

void PickCellView::HideByItself() {
    isHiddenFromOutside_ = false;
    Hide();
}

}  // namespace game
