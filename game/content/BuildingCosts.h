#pragma once
#include "game/lib/ResourceList.h"

namespace game {

/// What land and buildings cost. Directions of bridges and tunnels cost what their base does.
namespace BalanceTools {

/// One more building of a kind when `existing` stand.
ResourceList CoreBuildCost(BuildingType type, int existing);
/// The levels above `startLevel`, together. A list without entries of its own when there are none.
ResourceList UpgradeCost(BuildingType type, int startLevel, int count);
/// How many of the next `most` levels the amounts pay for.
int AffordableLevels(BuildingType type, int startLevel, int most, const ResourceList& available);

/// Lets the price of land grow as this map has it.
void SetSettlementCostScale(int mapId);
/// A new realm can pay for its first settlement.
void SetStartResources(ResourceList& resources);

int MinPrestigeForCastleLevel7();
constexpr int MinPrestigeForCastleLevel10() { return 35; }

}  // namespace BalanceTools
}  // namespace game
