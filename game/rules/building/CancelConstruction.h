#pragma once

namespace game {

class GameEntity;

/// Whether the cell's construction can be stopped. What was paid is lost. An upgrade cannot: its level is there
/// already.
bool CanCancelConstruction(const GameEntity& cell);

}  // namespace game
