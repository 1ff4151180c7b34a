#pragma once
#include "game/lib/HexCoord.h"
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;

/// What buildings make, take in and hold. Each rate comes in steps: the table's value times the level, then doubled
/// with each tier ("local boosts"), then the boosts of the whole realm, then those on the building's own cell.
namespace BalanceTools {

/// A building without a production row is an error here and in the next.
ResourceList BuildingProductionPerSecondBase(BuildingType type, int level);
ResourceList BuildingProductionPerSecondWithLocalBoosts(BuildingType type, int level);
ResourceList BuildingProductionWithAllBoosts(Contexts& contexts, BuildingType type, int level, HexCoord cell);
ResourceList BuildingProductionPerCycle(Contexts& contexts, BuildingType type, int level, HexCoord cell);
double GetLocalBoostMultiplier(BuildingType type, int level);
void AdjustCellProductionWithGlobalBoosts(Contexts& contexts, BuildingType type, ResourceList& production);
void AdjustCellProductionWithRoyalEdictsAndGovs(Contexts& contexts, ResourceList& production, HexCoord cell);
/// Seconds of a cycle; 0 for what has none.
float BuildingProductionTime(BuildingType type, int level);

bool IsConverter(BuildingType type);
ResourceList ConverterConsumptionPerSecondBase(BuildingType type, int level);
ResourceList ConverterConsumptionPerSecondWithLocalBoosts(BuildingType type, int level);
ResourceList ConverterConsumptionWithAllBoosts(Contexts& contexts, BuildingType type, int level, HexCoord cell);
ResourceList ConverterResourcesRequiredPerCycle(Contexts& contexts, BuildingType type, int level, HexCoord cell);

/// How much of its product a building can hold. Count and 0 for those that hold nothing of their own.
struct Storage {
    double Capacity = 0;
    ResourceType Resource = ResourceType::Count;
};
Storage BuildingStorage(Contexts& contexts, HexCoord cell, BuildingType type, int level);
double MinimumProductionTimeUntilFull(BuildingType type);

/// The main product; Count for none.
ResourceType ProducedResource(BuildingType type);
/// What one unit is worth in its category.
double ResourceValue(ResourceType type);
/// Stores, whose content pays for everything.
bool IsGlobalResourceProvider(BuildingType type);
/// What the player gets for tapping on land, and how much.
ResourceType TapResourceTypeForTerrain(TerrainType terrain);
constexpr double GetTapAmount() { return 1; }

}  // namespace BalanceTools
}  // namespace game
