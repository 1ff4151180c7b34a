#pragma once
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;

/// What land and buildings cost. Directions of bridges and tunnels cost what their base does.
namespace BalanceTools {

/// One more building of a kind when `existing` stand.
ResourceList CoreBuildCost(BuildingType type, int existing);
/// One more for this player; a settlement is the next tile.
ResourceList BuildCost(BuildingType type, Contexts& contexts);
/// A new building (level 1, once), or an upgrade by `count` levels up from the one below `nextLevel`.
ResourceList BuildCost(BuildingType type, int nextLevel, int count, Contexts& contexts);
/// The levels above `startLevel`, together. A list without entries of its own when there are none.
ResourceList UpgradeCost(BuildingType type, int startLevel, int count);

/// Empty when the next tile is free.
ResourceList NextSettlementCost(Contexts& contexts, TerrainType terrain);
/// Research gives a number of tiles of each terrain for free.
bool IsNextTerrainOfThisTypeFree(Contexts& contexts, TerrainType terrain);
int GetUsedFreeTilesFromTerrainTechs(Contexts& contexts);
/// How many tiles count in the price of the next.
int CostRelevantSettlementAmount(Contexts& contexts);
/// Lets the price of land grow as this map has it.
void SetSettlementCostScale(int mapId);

/// The player's buildings of a kind with those under construction.
int ExistingAmountOfBuilding(Contexts& contexts, BuildingType type);
/// A new realm can pay for its first settlement.
void SetStartResources(ResourceList& resources);

/// How many levels the player can pay for now.
int DetermineMaxupgradePossible(BuildingType type, int startLevel, Contexts& contexts);
/// The largest int when nothing limits it.
int GetMaxLevelForBuildingType(BuildingType type, Contexts& contexts);
/// How many of the wanted levels from `nextLevel` on can be had now: none beyond the highest, and one of a new
/// building.
int GetPurchasableLevels(BuildingType type, int nextLevel, int wanted, Contexts& contexts);
int MinPrestigeForCastleLevel7();
constexpr int MinPrestigeForCastleLevel10() { return 35; }

}  // namespace BalanceTools
}  // namespace game
