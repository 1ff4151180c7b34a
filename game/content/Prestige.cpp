/*
 * Turns collected resources, owned tiles and prestige into multipliers, using threshold and factor
 * rows from the balance data. The tier functions find a position in a threshold row, and the
 * factor functions use it as an index into the factors beside it, with 1 as the neutral result
 * below the first threshold. The map bonus works differently: it derives evenly spaced steps from
 * the last land threshold and the map's buildable tiles. The current bonus and the next tile count
 * are both read from those same steps.
 */
#include "game/content/Prestige.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "game/content/BalanceTools.h"
#include "game/lib/MathTools.h"

namespace game {

namespace {

constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};

// Finds the first threshold above the amount and steps back by one, so thresholds must ascend.
// With 10, 20, 50 an amount of 20 gives 1, 5 gives -1, and 80 gives the last index, 2. An empty
// row also gives -1.
int TierOf(const std::vector<double>& thresholds, double amount) {
    const auto above = std::ranges::find_if(thresholds, [amount](double threshold) { return threshold > amount; });
    return static_cast<int>(above - thresholds.begin()) - 1;
}

const PrestigeResourceTiers* LandTiersOf(int mapId) {
    const auto& maps = BalanceTools::Data().PrestigeTileCountTiers;
    return mapId >= 0 && static_cast<size_t>(mapId) < maps.size() ? &maps[static_cast<size_t>(mapId)] : nullptr;
}

/// The tile counts at which a map's bonus rises by a hundredth.
struct BonusSteps {
    int first, width, last;
};

std::optional<BonusSteps> BonusStepsOf(int mapId) {
    const PrestigeResourceTiers* const tiers = LandTiersOf(mapId);
    const MapCampaign::Entry* const map = BalanceTools::Data().GetMap(mapId);
    if (!map || !tiers || tiers->Thresholds.empty()) return std::nullopt;
    const int first = static_cast<int>(MathTools::Round(tiers->Thresholds.back() + 20, 10));
    // About a hundredth of the land left after the first step: with 1240 buildable tiles and a
    // first step of 240, the width is 10. The lower limit of 1 in the next line matters, since the
    // loops over the steps would not end with a width of 0.
    const int width = static_cast<int>(MathTools::Round((map->BuildableTiles - first) / 100.0));
    return BonusSteps{first, std::max(1, width), map->BuildableTiles};
}

}  // namespace

int BalanceTools::ComputePrestigeResourceTier(ResourceType category, double amount) {
    const PrestigeResourceTiers* const tiers = Data().PrestigeResourceTiers.Find(category);
    return tiers ? TierOf(tiers->Thresholds, amount) : -1;
}

std::array<int, 3> BalanceTools::ComputePrestigeResourceTiers(const ResourceList& collected) {
    std::array<int, 3> tiers;
    for (size_t i = 0; i < tiers.size(); ++i)
        tiers[i] = ComputePrestigeResourceTier(kCategories[i], collected[kCategories[i]]);
    return tiers;
}

double BalanceTools::ComputeTotalPrestigeResourceFactor(const ResourceList& collected) {
    const std::array<int, 3> tiers = ComputePrestigeResourceTiers(collected);
    double factor = 1;
    for (size_t i = 0; i < tiers.size(); ++i) {
        // A tier of -1 has no factor and must not become an index. The lookup throws if a row has
        // fewer factors than thresholds reached.
        if (tiers[i] >= 0)
            factor *= Data().PrestigeResourceTiers.at(kCategories[i]).Factors.at(static_cast<size_t>(tiers[i]));
    }
    return factor;
}

int BalanceTools::ComputePrestigeLandTier(int mapId, double tiles) {
    const PrestigeResourceTiers* const tiers = LandTiersOf(mapId);
    return tiers ? TierOf(tiers->Thresholds, tiles) : -1;
}

double BalanceTools::ComputeTotalPrestigeLandFactor(int mapId, double tiles) {
    const int tier = ComputePrestigeLandTier(mapId, tiles);
    // A tier of 0 or more proves that the map has a row, so the pointer needs no second check.
    return tier >= 0 ? LandTiersOf(mapId)->Factors.at(static_cast<size_t>(tier)) : 1;
}

double BalanceTools::ComputePrestigeProductionBoost(double prestige) {
    return double{Data().PrestigeProductionBoost} * prestige + 1;
}

double BalanceTools::MapBonus(int mapId, int tiles) {
    const std::optional<BonusSteps> steps = BonusStepsOf(mapId);
    if (!steps || tiles < steps->first) return 1;
    // Owning all the land gives exactly 2, however the rounded width divides the range. Below
    // that, with steps from 240 every 10 tiles, 255 tiles pass 240 and 250 and give 1.02.
    if (tiles >= steps->last) return 2;
    double bonus = 1;
    for (int step = steps->first; step <= tiles; step += steps->width) bonus += 0.01;
    return bonus;
}

int BalanceTools::MapBonusTileCountNext(int mapId, int tiles) {
    const std::optional<BonusSteps> steps = BonusStepsOf(mapId);
    if (!steps) return 0;
    if (tiles < steps->first) return steps->first;
    int next = steps->first;
    while (next <= tiles && next < steps->last) next += steps->width;
    // The last step may overshoot the map, so it is cut to the buildable tiles. A player who owns
    // them all gets that same number back, not a higher one.
    return std::min(next, steps->last);
}

double BalanceTools::MapBonusNext(int mapId, int tiles) { return MapBonus(mapId, MapBonusTileCountNext(mapId, tiles)); }

double BalanceTools::GetMapEndPrestige(int mapId) {
    const MapCampaign::Entry* const next = Data().GetMap(mapId + 1);
    return next ? next->PrestigeGate : std::numeric_limits<double>::max();
}

}  // namespace game
