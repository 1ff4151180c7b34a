#pragma once
#include <array>
#include <unordered_set>

#include "game/entities/GameContext.h"

namespace game {

/// Watches the cells of one group for flags, and tells when a cell begins or ceases to be of interest: in the group,
/// with at least one of the flags.
class CellStateChangeGroupObserver {
public:
    explicit CellStateChangeGroupObserver(CellStates filter) : filter_(filter) {}

    /// The cell's state after the change, or none.
    engine::Event<GameEntity&, const CellState*> OnChanged;
    /// Also tell when another component that the group asks for is replaced on a cell of interest.
    bool TriggerChangeOnOtherComponents = false;

    /// Cells that are of interest from the start are not told of. None ends the watching.
    void UpdateGroupObservation(Group<GameEntity>* group);

private:
    void HandleAdded(GameEntity& cell, int index);
    void HandleUpdated(GameEntity& cell, int index);
    void HandleRemoved(GameEntity& cell);
    void Tell(GameEntity& cell) { OnChanged.Raise(cell, cell.hasCellState() ? &cell.cellState() : nullptr); }

    const CellStates filter_;
    Group<GameEntity>* group_ = nullptr;
    std::array<engine::Subscription, 3> listening_;
    std::unordered_set<const GameEntity*> watched_;
};

}  // namespace game
