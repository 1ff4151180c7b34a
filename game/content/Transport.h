#pragma once
#include "game/lib/Enums.h"

namespace game {

/// Which buildings collect goods, what and from where.
namespace BalanceTools {

/// Buildings with carts.
bool IsCollectorBuilding(BuildingType type);
/// The store for a category; Count for everything else.
BuildingType CollectorForCategory(ResourceType category);
/// How many tiles away a building collects.
int BuildingCollectionDistance(BuildingType type);
/// Whole carts and fractions of them.
double ResourceCollectorCountWithLevelTierBoosts(BuildingType type, int level);

bool IsBandit(BuildingType type);

}  // namespace BalanceTools
}  // namespace game
