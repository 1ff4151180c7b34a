#pragma once
#include <vector>

#include "game/lib/HexCoord.h"
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameContext;
class GameEntity;

/// What things cost, what the player can pay, and how goods come into and out of a building's stock. The player pays
/// from the castle and the stores, less what running constructions still need.
namespace EconomyUtils {

// Costs.

/// Of claiming the cell, of a new building on it, or of `upgradeAmount` levels from `nextLevel` on. An empty list is
/// free.
ResourceList BuildCost(const GameEntity& cell, BuildingType type, int nextLevel, int upgradeAmount, Contexts& contexts);
/// Of the bridge or tunnel that opens a cell in this state.
struct Connector {
    BuildingType type;
    ResourceList cost;
};
Connector ConnectorCost(LockStates state, Contexts& contexts);
/// The level that the cell reaches with its next upgrade; a running construction counts as done.
int DetermineNextLevel(const GameEntity& cell);
/// The same for a building of that type, which begins at level 1 where another one stands.
int DetermineNextLevel(const GameEntity& cell, BuildingType type);
bool IsBuildingAllowedYesNo(Contexts& contexts, const GameEntity& cell, BuildingType type);

// Paying. `available` holds only Food, Wood and Science: everything else in a cost cannot be paid.

bool CanPayCostWithRes(const ResourceList& cost, const ResourceList& available);
/// From 0 to 1.
float CanPayPercent(const ResourceList& cost, const ResourceList& available);
bool CanPayFromGlobal(GameContext& game, const ResourceList& cost);
// By what the screens show as available.
bool CanPayBuildingFromGlobalPlusSelf(Contexts& contexts, const GameEntity& cell, BuildingType type);
struct Payment {
    bool isPossible = false;
    float percent = 0;  // from 0 to 1
};
Payment CanPayUpgradeFromGlobalPlusSelf(Contexts& contexts, const GameEntity& cell);
/// All levels up to the next tier; false when there is none.
bool CanPayUpgradeTillNextBoostTier(Contexts& contexts, const GameEntity& cell);
/// How many further tiles the food pays for, one after the other.
int CanBuyLandAmount(Contexts& contexts);
struct LandPurchase {
    int amount = 0;
    double totalFood = 0;
};
LandPurchase CanBuyLandAmount(Contexts& contexts, double food);

// What the player has.

void GetTotalAvailableResources(GameContext& game, ResourceList& out);
void AggregateAvailableResourcesFromGlobal(GameContext& game, ResourceList& out);
void SubtractReservedConstructionResources(GameContext& game, ResourceList& out);
/// Pays what a category lacks with the refined goods of the same list.
void AlleviateVirtualWithConcreteResources(ResourceList& resources);
void AggregateAvailableStorageFromGlobal(GameContext& game, ResourceList& out);

// Stocks.

/// Takes goods of the type's category until their worth is reached, and answers the worth taken.
double SpendVirtualFromConcrete(double value, ResourceType type, ResourceList& stock);
/// Answers how much was taken: at most what is there.
double TrySpendFromCell(double amount, ResourceType type, GameEntity& cell);
double TrySpendFromCellAndSendEvents(Contexts& contexts, double amount, ResourceType type, GameEntity& cell,
                                     HexCoord destination);

struct StoreOptions {
    bool splitShow = false;  // the goods fly in pieces
    bool forceOverLimit = false;
    bool forceShow = false;
    bool dontTrackForPrestige = false;
};
/// Answers what did not fit. Only a building's own product has a limit here.
double TryStoreInCell(Contexts& contexts, GameEntity& target, ResourceType type, HexCoord source, HexCoord destination,
                      double amount, StoreOptions options = {});
double TryStoreInCastle(Contexts& contexts, double amount, ResourceType type, HexCoord source,
                        StoreOptions options = {});

/// No goods move yet: they are drawn while the construction runs.
void AddOrExtendConstruction(GameEntity& cell, const ResourceList& cost, BuildingType type, int newLevel,
                             bool turnOnAutomation, bool turnOnCollection);

/// What a tap on free land gives.
void GenerateTapResource(Contexts& contexts, HexCoord tile);
/// A tap on a working building: its cycle ends a tenth sooner. Answers whether it ended.
bool BoostProductionTime(Contexts& contexts, HexCoord tile);

// Look-ups.

/// Count without a building.
ResourceType GetProducedResource(const GameEntity& cell);
/// How full the product's store is, from 0 on; of a building without a product, the fullest of its stores.
float ComputeOutputStorageFullness(const GameEntity& cell);
/// What the training or delivery at the cell takes in; none when it takes nothing that stores collect.
std::vector<ResourceType> CollectedResourcesForGovernorQuest(const GameEntity& cell);
bool CanStoreProducedResourcesMatch(const GameEntity& storage, const GameEntity& producer);
/// All stores, the player's or not, the nearest first. Valid until the next call on this thread.
const std::vector<GameEntity*>& FindClosestGlobalResourceProvider(Contexts& contexts, HexCoord position);
bool IsDifferent(const ResourceList& a, const ResourceList& b);

/// Seconds until the player can pay, as far as goods arrive: -1 when nobody knows yet, NaN when never.
struct Estimate {
    double seconds = 0;
    ResourceType slowest = ResourceType::Count;  // Count when only one is missing
};
Estimate ProductionTimeEstimate(Contexts& contexts, const ResourceList& cost);
/// What the building keeps each second, in worth of the category. 0 as long as nobody knows.
double GetResourceSurplusPerSecond(const GameEntity& cell, Contexts& contexts, ResourceType category);
double GetResourcePayTimeleftSeconds(const ResourceList& cost, const ResourceList& paid, double gainPerSecond,
                                     ResourceType type);

}  // namespace EconomyUtils
}  // namespace game
