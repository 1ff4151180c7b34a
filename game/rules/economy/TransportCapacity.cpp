/*
 * Works out how much buildings, bridges and tunnels can carry from their type, level and boosts.
 * For most collectors this is the load of one cart times the number of carts times a factor that
 * doubles with each level tier. Converters get instead what they consume during one trip, and
 * academies and universities can read their intake from a table. Global boosts come from the cache
 * context and local ones from the building's cell. The global factor is already part of the load
 * of one cart or connector, so a caller must not multiply by it again.
 */
#include "game/rules/economy/TransportCapacity.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/boosts/CellBoosts.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;
using LevelTierBoosts::GetNumberOfLevelTierBoosts;

using enum BuildingType;

namespace {

/// The row of a table that begins with level 1. Higher levels have the last one.
double AtLevel(const std::vector<double>& rows, int level) {
    // Rows of 3, 5 and 9 give 5 for level 2 and 9 for level 7. The level must be at least 1,
    // because the index is one less and unsigned.
    return rows.empty() ? 0 : rows[std::min(static_cast<size_t>(level), rows.size()) - 1];
}

double TierFactor(BuildingType type, int level, int levelsThatCount) {
    // Two to the power of the number of tier boosts, so 3 of them give 8. Levels above the last
    // that counts bring no more.
    return std::ldexp(1, GetNumberOfLevelTierBoosts(type, std::min(level, levelsThatCount)));
}

}  // namespace

double BalanceTools::GetAutoCartBoostMultiplierForBuilding(Contexts* contexts, const GameEntity* building) {
    // A factor of 1 leaves the product of the caller as it is.
    if (!contexts || !building) return 1;
    return CellBoosts::OfCarts(*contexts, GridEntityExt::GetCellPosition(*building));
}

double BalanceTools::ResourceCollectorCountWithEdictsWithLevelTierBoostsWithoutGlobal(Contexts* contexts,
                                                                                      const GameEntity* building,
                                                                                      BuildingType type, int level) {
    if (type == Castle) return 0;
    // Asked before the type, so a running converter has exactly one cart and no boost changes
    // that.
    if (building && building->hasResourceConverter()) return 1;
    if (!IsCollectorBuilding(type)) return 0;
    return ResourceCollectorCountWithLevelTierBoosts(type, level) *
           GetAutoCartBoostMultiplierForBuilding(contexts, building);
}

double BalanceTools::TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(BuildingType type, int level) {
    if (type == University || type == Academy) throw std::invalid_argument("Wrong type");
    return ResourceCollectorCountWithLevelTierBoosts(type, level) * TierFactor(type, level, 99);
}

double BalanceTools::GlobalBoostMultiplierForResourceCollector(Contexts* contexts, BuildingType type) {
    if (!contexts) return 1;
    // The boosts are looked up by the remapped type, so that variants of a building share them.
    type = RemapBuildingVariants(type);
    CacheContext& cache = *contexts->cache;
    double factor = 1;
    if (cache.hasAggregatedGlobalCartCapacityBoosts()) {
        const AggregatedGlobalCartCapacityBoosts& boosts = cache.aggregatedGlobalCartCapacityBoosts();
        const ResourceType category = CollectedResourceCategoryForBuildingType(type);
        // Types and categories without an entry count as 1. A global 1.5, a building boost of 2,
        // no resource boost and a speed of 1.2 give 3.6.
        factor = boosts.GlobalMultipliers * boosts.BuildingMultipliers.ValueOr(type, 1) *
                 boosts.ResourceMultipliers.ValueOr(category, 1);
    }
    return cache.hasAggregatedResourceCollectorSpeed() ? factor * cache.aggregatedResourceCollectorSpeed().Multiplier
                                                       : factor;
}

double BalanceTools::ResourceCollectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(Contexts* contexts,
                                                                                            BuildingType type,
                                                                                            int level) {
    // The load grows in proportion to the level. At level 10 without boosts the default is
    // 11.0625, a FoodStore has three quarters of that, about 8.3, and a Stockpile has 13.875.
    const double boost = GlobalBoostMultiplierForResourceCollector(contexts, type);
    switch (type) {
        case FoodStore:
            return level * 0.07375 * 15 * 0.75 * boost;
        case Stockpile:
            return level * 0.185 * 15 * boost * 0.5;
        case Library: {
            // Computed in float and only then widened; in double the result would differ slightly.
            const float base = static_cast<float>(level) * 0.01f * 15;
            return base * 1.5 * 1.25 * 1.25 * boost * 0.25;
        }
        default:
            return level * 0.07375 * 15 * boost;
    }
}

double BalanceTools::ResourceCollectorCapacity(const GameEntity* building, BuildingType type, int level,
                                               Contexts* contexts) {
    // Also keeps level 0 away from the tables, which begin with level 1.
    if (level == 0) return 0;
    const BalanceData& data = Data();
    if (IsConverter(type)) {
        const bool isRunning = building && building->hasResourceConverter();
        // A running converter tells its real consumption; otherwise it is derived from type and
        // level.
        const ResourceList perSecond = isRunning ? building->resourceConverter().ConsumptionPerSecond
                                                 : ConverterConsumptionPerSecondWithLocalBoosts(type, level);
        // The length of one trip. With 2 seconds each for loading and unloading it is 10, so a
        // converter that uses 3 a second needs room for 30.
        const float seconds = data.ResourceCollectorLoadTime + data.ResourceCollectorUnloadTime + 6;
        return GlobalBoostMultiplierForResourceCollector(contexts, type) * (perSecond.Sum() * seconds);
    }
    if (!IsCollectorBuilding(type)) return 0;

    const bool hasIntake = data.HasVillages();
    if (type == Academy && !hasIntake) return 0;
    // Without villages a university goes on to the cart formula below, while an academy has
    // already left with 0.
    if (type == Academy || (type == University && hasIntake)) {
        return GlobalBoostMultiplierForResourceCollector(contexts, type) *
               GetAutoCartBoostMultiplierForBuilding(contexts, building) *
               AtLevel(type == Academy ? data.AcaIntake : data.UniIntake, level);
    }
    const double ofACart =
        ResourceCollectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(contexts, type, level);
    // The count brings in the boost of the cell and the load of a cart the global one, so each is
    // applied once.
    return ResourceCollectorCountWithEdictsWithLevelTierBoostsWithoutGlobal(contexts, building, type, level) *
           (ofACart * TierFactor(type, level, 99));
}

double BalanceTools::LandConnectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(Contexts* contexts,
                                                                                        BuildingType type, int level) {
    // This is 221.25 for each level before boosts: a bridge of level 2 has 442.5. A tunnel has
    // 18560 times as much as a bridge of its level.
    const double ofABridge = level * 14.75 * 15 * GlobalBoostMultiplierForResourceCollector(contexts, type);
    if (type == Bridge) return ofABridge;
    if (type == Tunnel) return ofABridge * 64000 * 29 * 0.01;
    throw std::invalid_argument("Invalid path");
}

double BalanceTools::LandConnectorCapacityMultiplierFromLevelTierBoosts(BuildingType type, int level) {
    // Tiers count up to level 1000 here, but only up to 99 for carts.
    return TierFactor(type, level, 1000);
}

double BalanceTools::LandConnectorCapacity(const GameEntity* building, BuildingType type, int level,
                                           Contexts* contexts) {
    if (!BuildingTypeTools::IsLandConnector(type)) return 0;
    // Variants must be remapped first, as the next function throws for all but Bridge and Tunnel.
    type = RemapBuildingVariants(type);
    return LandConnectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(contexts, type, level) *
           LandConnectorCapacityMultiplierFromLevelTierBoosts(type, level) *
           GetAutoCartBoostMultiplierForBuilding(contexts, building);
}

float BalanceTools::ResourceCollectorSpeed(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    return cache.hasAggregatedResourceCollectorSpeed() ? cache.aggregatedResourceCollectorSpeed().Multiplier : 1;
}

float BalanceTools::ResourceCollectorLoadTime(Contexts& contexts) {
    // Faster collectors also load faster: 3 seconds at speed 1.5 become 2.
    return Data().ResourceCollectorLoadTime / ResourceCollectorSpeed(contexts);
}

}  // namespace game
