/*
 * Turns the cost curves of the active balance set into prices for new buildings and upgrades, and
 * into the number of levels that given amounts can pay. Each resource has its own curve, with the
 * resource's number as index. UpgradeCost and AffordableLevels walk the levels through the same
 * LevelPrices, so a price and a count agree. The growth of land prices comes from the map and is
 * put in place by swapping in an altered set.
 */
#include "game/content/BuildingCosts.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/MathTools.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;

namespace {

constexpr int kUnlimited = std::numeric_limits<int>::max();
constexpr float kPriceScaleWithoutMap = 1.7f;

/// Walks the price of a building's levels for one resource. The level that reaches a tier costs more.
class LevelPrices {
public:
    LevelPrices(BuildingType type, const BuildCostInfo& cost, int startLevel)
        : type_(type),
          walk_(cost, startLevel),
          nextTier_(LevelTierBoosts::GetNextLevelTierBoostLevel(type, startLevel)) {}

    // Levels must come one by one in ascending order, because both the next tier and the curve
    // walk only move forward. The castle is exempt from the tier multiplier.
    double Of(int level) {
        float multiplier = 1;
        if (type_ != BuildingType::Castle && level == nextTier_) {
            nextTier_ = LevelTierBoosts::GetNextLevelTierBoostLevel(type_, nextTier_ + 1);
            multiplier = LevelTierBoosts::GetBoostTierCostMultiplier(type_);
        }
        return walk_.CostOf(level) * double{multiplier};
    }
    bool AreFreeFromHere() const { return walk_.IsFreeFromHere(); }

private:
    BuildingType type_;
    CostCurveWalk walk_;
    int nextTier_;
};

}  // namespace

ResourceList BalanceTools::CoreBuildCost(BuildingType type, int existing) {
    type = RemapBuildingVariants(type);
    const CostStepTable* steps = Data().BuildamountCostSteptable.Find(type);
    // The table goes first and the curve takes over past its end: with 3 rows, `existing` = 2
    // takes the last row and 3 falls through to the curve.
    if (steps && static_cast<size_t>(existing) < steps->Cost.size()) {
        return steps->Cost[static_cast<size_t>(existing)].Copy();
    }

    ResourceList cost = ResourceTools::CreateResourceList();
    const std::vector<BuildCostInfo>* curves = Data().BuildCostBaseTable.Find(type);
    if (!curves) return cost;
    for (size_t resource = 0; resource < curves->size(); ++resource) {
        const BuildCostInfo& curve = (*curves)[resource];
        // Only a curve that begins at level 1 or below counts for a new building. An empty one
        // begins at kNever and is skipped too, which keeps front() valid.
        if (curve.AbsoluteStartLevel() > 1) continue;
        const BuildCostInfoEntry& first = curve.LevelEntries.front();
        // With BaseCost 10, AmountPower 2, AmountFactor 0.5 and 3 existing, the price is 10 * 2^3
        // * (0.5 * 3 + 1) = 200.
        const float surcharge = first.AmountFactor * static_cast<float>(existing) + 1;
        cost.SetResource(static_cast<ResourceType>(resource),
                         first.BaseCost * MathTools::Pow(first.AmountPower, existing) * double{surcharge});
    }
    return cost;
}

ResourceList BalanceTools::UpgradeCost(BuildingType type, int startLevel, int count) {
    type = RemapBuildingVariants(type);
    if (count <= 0) return {};
    // With the largest int as count, the condition `i <= count` below could never turn false.
    if (count == kUnlimited) throw std::invalid_argument("This shouldn't happen: Upgr max int");

    ResourceList total = ResourceTools::CreateResourceList();
    const std::vector<BuildCostInfo>& curves = Data().BuildCostBaseTable.at(type);
    for (size_t resource = 0; resource < curves.size(); ++resource) {
        if (curves[resource].LevelEntries.empty()) continue;
        LevelPrices prices(type, curves[resource], startLevel);
        double sum = 0;
        // `startLevel` itself is already paid: from level 4 with a count of 3, this adds up levels
        // 5, 6 and 7.
        for (int i = 1; i <= count; ++i) sum += prices.Of(startLevel + i);
        total.SetResource(static_cast<ResourceType>(resource), sum);
    }
    return total;
}

void BalanceTools::SetSettlementCostScale(int mapId) {
    const MapCampaign::Entry* map = Data().GetMap(mapId);
    const float scale = map ? map->PriceScale : kPriceScaleWithoutMap;
    // The scale is captured by value, as `map` points into the set that is being replaced.
    // CoreBuildCost later raises it to the number of existing settlements.
    ChangeActive([scale](BalanceData& data) {
        std::vector<BuildCostInfo>* land = data.BuildCostBaseTable.Find(BuildingType::Settlement);
        if (land && !land->empty() && !land->front().LevelEntries.empty()) {
            land->front().LevelEntries.front().AmountPower = scale;
        }
    });
}

void BalanceTools::SetStartResources(ResourceList& resources) {
    resources.Clear();
    resources.AddResources(CoreBuildCost(BuildingType::Settlement, 0));
}

int BalanceTools::AffordableLevels(BuildingType type, int startLevel, int most, const ResourceList& available) {
    type = RemapBuildingVariants(type);
    const std::vector<BuildCostInfo>& curves = Data().BuildCostBaseTable.at(type);
    for (size_t resource = 0; resource < curves.size(); ++resource) {
        if (curves[resource].LevelEntries.empty()) continue;
        LevelPrices prices(type, curves[resource], startLevel);
        const double affordable = available[static_cast<ResourceType>(resource)];
        double sum = 0;
        // `most` carries over from one resource to the next, so the scarcest one decides. A curve
        // that is free from here on cannot lower it and ends the loop early.
        for (int i = 0; i < most && !prices.AreFreeFromHere(); ++i) {
            sum += prices.Of(startLevel + 1 + i);
            // Lowering `most` to i also ends the loop. With 100 available and prices of 40, 50 and
            // 60, the sum reaches 150 at i = 2, so two levels remain.
            if (sum > affordable) most = i;
        }
    }
    return most;
}

int BalanceTools::MinPrestigeForCastleLevel7() { return Data().MinPrestigeForCastleLevel7; }

}  // namespace game
