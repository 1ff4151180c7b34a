#include "game/rules/devtools/KingdomLevels.h"

#include <algorithm>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

constexpr int kLeastCastleLevel = 21;  // all of the castle's buildings and edicts
constexpr int kReach = 4;              // farther ways count as detours

bool Uses(BuildingType kind, ResourceType input) {
    return BalanceTools::IsConverter(kind) && BalanceTools::ConverterConsumptionPerSecondBase(kind, 1)[input] > 0;
}

}  // namespace

KingdomLevels::KingdomLevels(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings)
    : contexts_(contexts), buildings_(buildings) {
    std::vector<std::pair<HexCoord, BuildingType>> converters;
    for (const auto& [place, kind] : buildings) {
        levels_[place] = ByAge(kind, place);
        if (BalanceTools::IsConverter(kind)) converters.emplace_back(place, kind);
    }
    // Who makes inputs of others comes before them.
    std::ranges::stable_sort(converters, {},
                             [](const auto& building) { return TechStateTools::GetBuildingTechTier(building.second); });
    for (const auto& [place, kind] : converters) levels_[place] = CarriedLevel(kind, place, levels_[place]);
}

int KingdomLevels::ByAge(BuildingType kind, HexCoord place) const {
    const int tiles = static_cast<int>(buildings_.size());
    const HexCoord castle = GridEntityExt::GetCastlePos(*contexts_.game);
    int level = tiles / (1 + GridExt::DistanceToPoint(castle, place) / 4);
    if (kind == BuildingType::Settlement || GameRules::IsPermanentMapBuilding(kind)) level = 1;
    if (kind == BuildingType::Castle) level = std::max(kLeastCastleLevel, tiles / 5);
    return std::clamp(level, 1, std::max(1, BalanceTools::GetMaxLevelForBuildingType(kind, contexts_)));
}

int KingdomLevels::CarriedLevel(BuildingType kind, HexCoord place, int wanted) const {
    int level = wanted;
    for (const auto& [input, rate] : BalanceTools::ConverterConsumptionPerSecondBase(kind, 1)) {
        const double supply = SupplyFor(place, input) / TechBoost(kind);
        while (level > 1 && BalanceTools::ConverterConsumptionPerSecondWithLocalBoosts(kind, level)[input] > supply)
            --level;
    }
    return level;
}

double KingdomLevels::SupplyFor(HexCoord place, ResourceType input) const {
    double supply = 0;
    for (const auto& [source, kind] : buildings_) {
        if (BalanceTools::ProducedResource(kind) != input || GridExt::DistanceToPoint(source, place) > kReach) continue;
        const auto shares = std::ranges::count_if(buildings_, [&, source = source](const auto& other) {
            return GridExt::DistanceToPoint(source, other.first) <= kReach && Uses(other.second, input);
        });
        supply += BalanceTools::BuildingProductionPerSecondWithLocalBoosts(kind, levels_.at(source))[input] *
                  TechBoost(kind) / static_cast<double>(shares);
    }
    return supply;
}

double KingdomLevels::TechBoost(BuildingType kind) const {
    const int level = TechStateTools::GetCurrentLevel(contexts_, TechStateTools::FindTechIdForBuilding(kind));
    return level > 1 ? BalanceTools::GetTechBoostMultiplier(level) : 1;
}

}  // namespace game
