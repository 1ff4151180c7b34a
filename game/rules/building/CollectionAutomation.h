#pragma once
#include "game/content/Automation.h"

namespace game {

class Contexts;

namespace BalanceTools {

/// The player must own a store for the building's product. `missingStore` tells which; Count when there is none for it.
bool BuildingCollectionAutomationAvailable(Contexts& contexts, BuildingType type, BuildingType& missingStore);
ResourceList BuildingCollectionAutomationCost(Contexts& contexts, BuildingType type);

}  // namespace BalanceTools
}  // namespace game
