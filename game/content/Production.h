#pragma once
#include "game/lib/ResourceList.h"

namespace game {

/// What buildings make and take in. Each rate comes in steps: the table's value times the level, then doubled with each
/// tier ("local boosts"); the realm's boosts follow in BoostedProduction.h.
namespace BalanceTools {

/// A building without a production row is an error here and in the next.
ResourceList BuildingProductionPerSecondBase(BuildingType type, int level);
ResourceList BuildingProductionPerSecondWithLocalBoosts(BuildingType type, int level);
double GetLocalBoostMultiplier(BuildingType type, int level);
/// Seconds of a cycle; 0 for what has none.
float BuildingProductionTime(BuildingType type, int level);

bool IsConverter(BuildingType type);
ResourceList ConverterConsumptionPerSecondBase(BuildingType type, int level);
ResourceList ConverterConsumptionPerSecondWithLocalBoosts(BuildingType type, int level);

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
