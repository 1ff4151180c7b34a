/*
 * Computes what buildings make and take in by scaling rows of the balance tables. A rate grows
 * with the level and, in the variants with local boosts, doubles with each tier reached, while the
 * cycle time halves with each tier. Rate and converter lookups first map building variants to the
 * building that holds the table row.
 */
#include "game/content/Production.h"

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/lib/BuildingTypeTools.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;
using LevelTierBoosts::GetNumberOfLevelTierBoosts;

namespace {

ResourceList Scaled(const ResourceList& row, double factor, double tierFactor = 1) {
    ResourceList scaled = row.Copy();
    // The factors go into the copy, so the shared table row keeps its base values for the next
    // call. An entry of 3 at level 10 with a tier factor of 4 becomes 120.
    for (ResourceList::Rse& entry : *scaled.R) entry.V = factor * entry.V * tierFactor;
    return scaled;
}

}  // namespace

double BalanceTools::GetLocalBoostMultiplier(BuildingType type, int level) {
    // Two to the power of the number of tiers: none gives 1, three give 8.
    return std::ldexp(1, GetNumberOfLevelTierBoosts(RemapBuildingVariants(type), level));
}

ResourceList BalanceTools::BuildingProductionPerSecondBase(BuildingType type, int level) {
    return Scaled(Data().BuildingProductionBaseTable.at(RemapBuildingVariants(type)), level);
}

ResourceList BalanceTools::BuildingProductionPerSecondWithLocalBoosts(BuildingType type, int level) {
    return Scaled(Data().BuildingProductionBaseTable.at(RemapBuildingVariants(type)), level,
                  GetLocalBoostMultiplier(type, level));
}

float BalanceTools::BuildingProductionTime(BuildingType type, int level) {
    // The negative exponent halves the time once per tier: 8 seconds with two tiers become 2. A
    // type without a timer starts from 0 and stays there.
    return std::ldexp(Data().ProductionTimerTable.ValueOr(type, 0), -GetNumberOfLevelTierBoosts(type, level));
}

double BalanceTools::MinimumProductionTimeUntilFull(BuildingType type) {
    switch (type) {
        case BuildingType::Foodgatherer:
            return 5;
        case BuildingType::Hunter:
            return 30;
        case BuildingType::Shaman:
            return 120;
        default:
            return 15;
    }
}

bool BalanceTools::IsConverter(BuildingType type) {
    // Uses the same mapped key as the consumption functions, which throw for a type that is no
    // converter, so this is the check to make before calling them.
    return Data().ResourceConverterTable.contains(RemapBuildingVariants(type));
}

ResourceList BalanceTools::ConverterConsumptionPerSecondBase(BuildingType type, int level) {
    return Scaled(Data().ResourceConverterTable.at(RemapBuildingVariants(type)).ConsumptionPerSecond, level);
}

ResourceList BalanceTools::ConverterConsumptionPerSecondWithLocalBoosts(BuildingType type, int level) {
    return Scaled(Data().ResourceConverterTable.at(RemapBuildingVariants(type)).ConsumptionPerSecond, level,
                  GetLocalBoostMultiplier(type, level));
}

ResourceType BalanceTools::ProducedResource(BuildingType type) {
    return Data().ProducedResourceCache.ValueOr(type, ResourceType::Count);
}

double BalanceTools::ResourceValue(ResourceType type) { return ResourceTools::Categories().ValueOf(type); }

bool BalanceTools::IsGlobalResourceProvider(BuildingType type) {
    return type == BuildingType::FoodStore || type == BuildingType::Stockpile || type == BuildingType::Library;
}

ResourceType BalanceTools::TapResourceTypeForTerrain(TerrainType terrain) {
    if (terrain == TerrainType::Grassland) return ResourceType::Food;
    // Count stands for terrain that yields nothing when tapped.
    return terrain == TerrainType::Forest ? ResourceType::Wood : ResourceType::Count;
}

}  // namespace game
