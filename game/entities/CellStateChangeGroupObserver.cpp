#include "game/entities/CellStateChangeGroupObserver.h"

#include "game/entities/CellStateTools.h"

namespace game {

using CellStateTools::HasOneOfCellStateFlags;

void CellStateChangeGroupObserver::UpdateGroupObservation(Group<GameEntity>* group) {
    if (group == group_) return;
    group_ = group;
    listening_ = {};
    if (!group) return;
    listening_[0] = group->OnEntityUpdated.Subscribe(
        [this](GameEntity& cell, int index, void*, void*) { HandleUpdated(cell, index); });
    listening_[1] =
        group->OnEntityAdded.Subscribe([this](GameEntity& cell, int index, void*) { HandleAdded(cell, index); });
    listening_[2] = group->OnEntityRemoved.Subscribe([this](GameEntity& cell, int, void*) { HandleRemoved(cell); });
    for (const GameEntity* cell : group->GetEntities()) {
        if (HasOneOfCellStateFlags(*cell, filter_)) watched_.insert(cell);
    }
}

void CellStateChangeGroupObserver::HandleAdded(GameEntity& cell, int index) {
    if (!HasOneOfCellStateFlags(cell, filter_)) return;
    const bool isNew = watched_.insert(&cell).second;
    const bool isOther = TriggerChangeOnOtherComponents && index != GameComponentsLookup::CellState;
    if (isNew || isOther) Tell(cell);
}

void CellStateChangeGroupObserver::HandleUpdated(GameEntity& cell, int index) {
    if (index != GameComponentsLookup::CellState) return;
    const bool changed =
        HasOneOfCellStateFlags(cell, filter_) ? watched_.insert(&cell).second : watched_.erase(&cell) > 0;
    if (changed) Tell(cell);
}

void CellStateChangeGroupObserver::HandleRemoved(GameEntity& cell) {
    // A replaced component is told as removed, too; the cell is still a member then.
    if (group_->matcher().Matches(cell.GetComponentIndices())) return;
    if (watched_.erase(&cell) > 0) Tell(cell);
}

}  // namespace game
