#pragma once
#include "game/content/Transport.h"

namespace game {

class Contexts;
class GameEntity;

/// What carts, bridges and tunnels can carry. `contexts` and `building` may be none: then no boosts count.
namespace BalanceTools {

double ResourceCollectorCountWithEdictsWithLevelTierBoostsWithoutGlobal(Contexts* contexts, const GameEntity* building,
                                                                        BuildingType type, int level);
/// What the boosts on the building's cell multiply its carts by.
double GetAutoCartBoostMultiplierForBuilding(Contexts* contexts, const GameEntity* building);
double GlobalBoostMultiplierForResourceCollector(Contexts* contexts, BuildingType type);
/// Universities and academies do not count in carts: an error.
double TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(BuildingType type, int level);

/// Of one cart.
double ResourceCollectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(Contexts* contexts, BuildingType type,
                                                                              int level);
/// Of all carts of the building; 0 for what neither collects nor converts.
double ResourceCollectorCapacity(const GameEntity* building, BuildingType type, int level, Contexts* contexts);

/// Bridges and tunnels. Anything else is an error, but for the last, where it is 0.
double LandConnectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(Contexts* contexts, BuildingType type,
                                                                          int level);
double LandConnectorCapacityMultiplierFromLevelTierBoosts(BuildingType type, int level);
double LandConnectorCapacity(const GameEntity* building, BuildingType type, int level, Contexts* contexts);

float ResourceCollectorSpeed(Contexts& contexts);
/// Seconds.
float ResourceCollectorLoadTime(Contexts& contexts);

}  // namespace BalanceTools
}  // namespace game
