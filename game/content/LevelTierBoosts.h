#pragma once
#include "game/lib/Enums.h"

namespace game {

/// At certain levels a building reaches a tier: it produces or carries twice as much. The castle's tiers are its
/// unlocks.
namespace LevelTierBoosts {

/// How many tiers have been reached at a level.
int GetNumberOfLevelTierBoosts(BuildingType type, int level);
/// Above the level, unless the last tier has been reached: then that one's. The largest int for what has no tiers.
int GetNextLevelTierBoostLevel(BuildingType type, int level);
/// The last tier that has been reached; 0 for none, -1 for the castle.
int GetLastLevelTierBoostLevel(BuildingType type, int level);
/// The level of a tier, counted from 0. 1 below the first, the last tier's above the last.
int GetLevelOfLevelTierBoost(BuildingType type, int tier);
/// How much more than the curve says the level costs that reaches a tier.
float GetBoostTierCostMultiplier(BuildingType type);

}  // namespace LevelTierBoosts
}  // namespace game
