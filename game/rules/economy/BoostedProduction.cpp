/*
 * Turns the per-second rates of a building's type and level into the figures that hold for one
 * cell. Two steps multiply a resource list in place, the realm-wide boosts and then those of the
 * cell, and production and consumption both pass through the same pair. Amounts per cycle and
 * storage capacity are derived from the boosted rates, so a change to either step shows up in them
 * too. Nothing is stored here; each call works the figures out again from the contexts.
 */
#include "game/rules/economy/BoostedProduction.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/boosts/CellBoosts.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;
using LevelTierBoosts::GetNumberOfLevelTierBoosts;

void BalanceTools::AdjustCellProductionWithGlobalBoosts(Contexts& contexts, BuildingType type,
                                                        ResourceList& production) {
    // Without aggregated boosts in the cache the rates stay as they are. The empty check must come
    // before the loop, which dereferences the list's storage.
    if (!contexts.cache->hasAggregatedGlobalProductionBoosts() || production.IsEmpty()) return;
    const AggregatedGlobalProductionBoosts& boosts = contexts.cache->aggregatedGlobalProductionBoosts();
    // The boosts are keyed by the remapped type, so a variant finds the entry of the type it maps
    // to. A building without an entry gets the neutral factor 1.
    const double ofBuilding = boosts.BuildingMultipliers.ValueOr(RemapBuildingVariants(type), 1);
    const auto ofResource = [&](ResourceType resource) {
        // The enum value is the index into the multipliers, and a resource beyond their end counts
        // as unboosted.
        const auto place = static_cast<size_t>(resource);
        return place < boosts.ResourceMultipliers.size() ? boosts.ResourceMultipliers[place] : 1;
    };
    for (auto& [resource, amount] : *production.R) {
        // Refined goods get their category's boosts as well as their own.
        if (!ResourceTools::IsCategory(resource)) amount *= ofResource(ResourceTools::GetCategory(resource));
        // A refined good at 10 per second, with 1.5 for its category, 2 for the building, 1.1 for
        // the realm and 1.2 of its own, ends at 39.6. A category skips the line above, or its
        // multiplier would count twice.
        amount *= ofBuilding * boosts.GlobalMultipliers * ofResource(resource);
    }
}

void BalanceTools::AdjustCellProductionWithRoyalEdictsAndGovs(Contexts& contexts, ResourceList& production,
                                                              HexCoord cell) {
    if (production.IsEmpty()) return;
    const double factor = CellBoosts::OfProduction(contexts, cell);
    for (ResourceList::Rse& entry : *production.R) entry.V *= factor;
}

ResourceList BalanceTools::BuildingProductionWithAllBoosts(Contexts& contexts, BuildingType type, int level,
                                                           HexCoord cell) {
    ResourceList production = BuildingProductionPerSecondWithLocalBoosts(type, level);
    AdjustCellProductionWithGlobalBoosts(contexts, type, production);
    AdjustCellProductionWithRoyalEdictsAndGovs(contexts, production, cell);
    return production;
}

ResourceList BalanceTools::BuildingProductionPerCycle(Contexts& contexts, BuildingType type, int level, HexCoord cell) {
    ResourceList production = BuildingProductionWithAllBoosts(contexts, type, level, cell);
    // Rates are per second and the production time is in seconds: 0.5 per second over a cycle of
    // 20 makes 10.
    production.Multiply(BuildingProductionTime(type, level));
    return production;
}

BalanceTools::Storage BalanceTools::BuildingStorage(Contexts& contexts, HexCoord cell, BuildingType type, int level) {
    using enum BuildingType;
    constexpr BuildingType kWithout[] = {Settlement, FoodStore, Stockpile, Library, UnlockShrine, PortalTower, Castle};
    // Remapped before both lookups below, so that a variant is judged like the type it maps to.
    type = RemapBuildingVariants(type);
    const bool produces = Data().BuildingProductionBaseTable.contains(type);
    if (level == 0 || !produces || std::ranges::find(kWithout, type) != std::end(kWithout)) return {};

    const ResourceList production = BuildingProductionWithAllBoosts(contexts, type, level, cell);
    if (production.IsEmpty()) return {};
    // The first entry alone decides which resource is stored and how fast the store fills.
    const auto [resource, perSecond] = *production.begin();
    const double cycle = BuildingProductionTime(type, level);
    // Room for the minimum time until full or for three cycles, whichever is more. At 2 per second
    // and a minimum of 100 seconds, a cycle of 10 gives max(200, 60) = 200, a cycle of 60 gives
    // 360. As the rate is already boosted, faster production gets a larger store, not a shorter
    // time to fill it.
    const double atLeast = std::max(MinimumProductionTimeUntilFull(type) * perSecond, perSecond * cycle * 3);
    // Every tier boost adds the base once more: 200 with two tiers becomes 600.
    return {atLeast + atLeast * GetNumberOfLevelTierBoosts(type, level), resource};
}

ResourceList BalanceTools::ConverterConsumptionWithAllBoosts(Contexts& contexts, BuildingType type, int level,
                                                             HexCoord cell) {
    // The global step looks up multipliers by the resources in the list, so intake grows with the
    // boosts of what is consumed, not of what is made.
    ResourceList consumption = ConverterConsumptionPerSecondWithLocalBoosts(type, level);
    AdjustCellProductionWithGlobalBoosts(contexts, type, consumption);
    AdjustCellProductionWithRoyalEdictsAndGovs(contexts, consumption, cell);
    return consumption;
}

ResourceList BalanceTools::ConverterResourcesRequiredPerCycle(Contexts& contexts, BuildingType type, int level,
                                                              HexCoord cell) {
    ResourceList required = ConverterConsumptionWithAllBoosts(contexts, type, level, cell);
    required.Multiply(BuildingProductionTime(type, level));
    return required;
}

}  // namespace game
