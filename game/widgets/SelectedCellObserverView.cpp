#include "game/widgets/SelectedCellObserverView.h"

#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"

namespace game {

SelectedCellObserverView::SelectedCellObserverView() = default;
SelectedCellObserverView::~SelectedCellObserverView() = default;

void SelectedCellObserverView::OnEnabled() {
    isActive_ = true;
    if (!changes_) {
        changes_ = observer_.OnChanged.Subscribe(
            [this](GameEntity& cell, int index, void* component) { HandleChange(&cell, index, component); });
    }
    if (!selection_) {
        selection_ = Contexts::sharedInstance()
                         .input->GetGroup(InputMatcher::SelectedGridCell)
                         ->Listen(GroupEvent::AddedOrRemoved, [this](auto&&...) { Follow(); });
    }
    GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
    selected_ = cell;
    observer_.SetObservationTarget(cell);
    Replay(cell);
}

void SelectedCellObserverView::OnDisabled() {
    isActive_ = false;
    observer_.SetObservationTarget(nullptr);
    if (!alwaysObserveSelection) selection_.End();
    selected_ = nullptr;
}

/// A replaced selection is told of as removed and as added.
void SelectedCellObserverView::Follow() {
    GameEntity* previous = selected_.Get();
    GameEntity* current = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
    selected_ = current;
    if (previous == current) return;
    observer_.SetObservationTarget(isActive_ ? current : nullptr);
    Replay(current);
    OnSelectionChanged(previous, current);
}

void SelectedCellObserverView::Replay(GameEntity* cell) {
    if (cell) {
        const ComponentMask components = cell->GetComponentIndices();
        for (const int index : components) {
            // What was told before may have changed the cell.
            if (cell->HasComponent(index)) HandleChange(cell, index, cell->GetComponent(index));
        }
    } else {
        HandleChange(nullptr, -1, nullptr);
    }
    OnSelectionChanged(cell, cell);
}

}  // namespace game
