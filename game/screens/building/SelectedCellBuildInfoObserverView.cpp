#include "game/screens/building/SelectedCellBuildInfoObserverView.h"

#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"

namespace game {

void SelectedCellBuildInfoObserverView::OnEnabled() {
    SelectedCellObserverView::OnEnabled();
    infos_ = Contexts::sharedInstance()
                 .viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfo)
                 ->Listen(GroupEvent::Added, [this](ViewModelEntity& entity, auto&&...) { Bind(entity); });
}

void SelectedCellBuildInfoObserverView::OnDisabled() {
    SelectedCellObserverView::OnDisabled();
    infos_ = {};
}

void SelectedCellBuildInfoObserverView::OnLateFrame() {
    if (std::exchange(isDirty_, false)) UpdateUi(BuildInfo());
}

/// Other buildings are on offer too while the cell is empty.
void SelectedCellBuildInfoObserverView::Bind(ViewModelEntity& entity) {
    isDirty_ = true;
    const BuildingType present = GridEntityExt::GetBuildingType(SelectedCell());
    if (present == BuildingType::Count) {
        buildInfo_ = nullptr;
    } else if (entity.selectedGridCellBuildInfo().Type == present) {
        buildInfo_ = &entity;
    }
}

const SelectedGridCellBuildInfo* SelectedCellBuildInfoObserverView::BuildInfo() const {
    const GameEntity* cell = SelectedCell();
    const ViewModelEntity* entity = buildInfo_.Get();
    if (!cell || !entity || !entity->hasSelectedGridCellBuildInfo()) return nullptr;
    const SelectedGridCellBuildInfo& info = entity->selectedGridCellBuildInfo();
    const BuildingType present = GridEntityExt::GetBuildingType(cell);
    const bool isCurrent =
        info.Pos == GridEntityExt::GetCellPosition(*cell) && info.Type == present && info.ExistingType == present;
    return isCurrent ? &info : nullptr;
}

}  // namespace game
