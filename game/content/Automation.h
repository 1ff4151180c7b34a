#pragma once
#include "game/lib/ResourceList.h"

namespace game {

/// Buildings can start their production, and have their output fetched, by themselves: what that costs and when it is
/// offered.
namespace BalanceTools {

constexpr bool BuildingProductionAutomationVisible(int level) { return level > 0; }
ResourceList BuildingProductionAutomationPrice(BuildingType type);

constexpr bool BuildingCollectionAutomationVisible(int level) { return level > 9; }
/// `automated` buildings of that kind have it already.
ResourceList BuildingCollectionAutomationCost(BuildingType type, int automated);

}  // namespace BalanceTools
}  // namespace game
