#pragma once
#include "game/content/BuildingCosts.h"

namespace game {

class Contexts;

/// What land and buildings cost this player now, and how far they may be raised.
namespace BalanceTools {

/// Prepares a game's contexts, or the solver's copy of them, for the rules.
void InitForContext(Contexts& contexts);

/// One more; a settlement is the next tile.
ResourceList BuildCost(BuildingType type, Contexts& contexts);
/// A new building (level 1, once), or an upgrade by `count` levels up from the one below `nextLevel`.
ResourceList BuildCost(BuildingType type, int nextLevel, int count, Contexts& contexts);

/// Empty when the next tile is free.
ResourceList NextSettlementCost(Contexts& contexts, TerrainType terrain);
/// Research gives a number of tiles of each terrain for free.
bool IsNextTerrainOfThisTypeFree(Contexts& contexts, TerrainType terrain);
int GetUsedFreeTilesFromTerrainTechs(Contexts& contexts);
/// How many tiles count in the price of the next.
int CostRelevantSettlementAmount(Contexts& contexts);

/// The player's buildings of a kind with those under construction.
int ExistingAmountOfBuilding(Contexts& contexts, BuildingType type);

/// How many levels the player can pay for now.
int DetermineMaxupgradePossible(BuildingType type, int startLevel, Contexts& contexts);
/// The largest int when nothing limits it.
int GetMaxLevelForBuildingType(BuildingType type, Contexts& contexts);
constexpr int kMostLevelsAtOnce = 10000;
/// How many of the wanted levels from `nextLevel` on can be had now: none beyond the highest, and one of a new
/// building.
int GetPurchasableLevels(BuildingType type, int nextLevel, int wanted, Contexts& contexts);

}  // namespace BalanceTools
}  // namespace game
