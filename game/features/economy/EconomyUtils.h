#pragma once
#include "game/lib/Enums.h"

namespace game {

class GameEntity;

namespace EconomyUtils {

/// The level that the cell reaches with its next upgrade; a running construction counts as done.
int DetermineNextLevel(const GameEntity& cell);
/// The same for a building of that type, which begins at level 1 where another one stands.
int DetermineNextLevel(const GameEntity& cell, BuildingType type);

}  // namespace EconomyUtils
}  // namespace game
