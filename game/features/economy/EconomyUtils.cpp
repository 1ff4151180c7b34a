#include "game/features/economy/EconomyUtils.h"

#include "game/entities/GameContext.h"

namespace game {

int EconomyUtils::DetermineNextLevel(const GameEntity& cell) {
    if (cell.hasConstruction()) return cell.construction().Level + 1;
    return cell.hasLevel() ? cell.level().Data + 1 : 1;
}

int EconomyUtils::DetermineNextLevel(const GameEntity& cell, BuildingType type) {
    return cell.hasBuilding() && cell.building().Data != type ? 1 : DetermineNextLevel(cell);
}

}  // namespace game
