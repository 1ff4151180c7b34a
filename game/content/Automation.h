#pragma once
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;

/// Buildings can start their production, and have their output fetched, by themselves: what that costs and when it is
/// offered.
namespace BalanceTools {

constexpr bool BuildingProductionAutomationVisible(int level) { return level > 0; }
ResourceList BuildingProductionAutomationPrice(BuildingType type);

constexpr bool BuildingCollectionAutomationVisible(int level) { return level > 9; }
/// The player must own a store for the building's product. `missingStore` tells which; Count when there is none for it.
bool BuildingCollectionAutomationAvailable(Contexts& contexts, BuildingType type, BuildingType& missingStore);
/// `automated` buildings of that kind have it already.
ResourceList BuildingCollectionAutomationCost(BuildingType type, int automated);
ResourceList BuildingCollectionAutomationCost(Contexts& contexts, BuildingType type);

}  // namespace BalanceTools
}  // namespace game
