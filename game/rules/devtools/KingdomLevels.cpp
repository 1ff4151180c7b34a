#include "game/rules/devtools/KingdomLevels.h"

#include <algorithm>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

constexpr int kLeastCastleLevel = 21;  // all of the castle's buildings and edicts
constexpr int kLeastTiles = 10;   // smaller kingdoms stand as high, with the first tier: carts come too seldom before
constexpr double kPlanned = 0.7;  // edicts and governors boost some buildings and not their neighbours

}  // namespace

KingdomLevels::KingdomLevels(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings)
    : contexts_(contexts), buildings_(buildings) {
    std::vector<HexCoord> converters;
    for (const auto& [place, kind] : buildings) {
        levels_[place] = ByAge(kind, place);
        if (BalanceTools::IsConverter(kind)) converters.push_back(place);
    }
    for (const auto& [place, kind] : buildings) {
        if (BalanceTools::IsGlobalResourceProvider(kind)) AskForStore(place);
    }
    // Who makes inputs of others comes before them.
    std::ranges::stable_sort(converters, {},
                             [&](HexCoord place) { return TechStateTools::GetBuildingTechTier(buildings.at(place)); });
    for (size_t i = converters.size(); i-- > 0;) AskForInputs(converters[i]);
    for (const auto& [place, kind] : buildings) {
        if (BalanceTools::ProducedResource(kind) != ResourceType::Count) levels_[place] = LevelToMake(place);
    }
    for (const HexCoord place : converters) levels_[place] = CarriedLevel(place);
}

int KingdomLevels::ByAge(BuildingType kind, HexCoord place) const {
    const int tiles = static_cast<int>(buildings_.size());
    const HexCoord castle = GridEntityExt::GetCastlePos(*contexts_.game);
    int level = std::max(tiles, kLeastTiles) / (1 + GridExt::DistanceToPoint(castle, place) / 4);
    if (kind == BuildingType::Settlement || GameRules::IsPermanentMapBuilding(kind)) level = 1;
    if (kind == BuildingType::Castle) level = std::max(kLeastCastleLevel, tiles / 5);
    return std::clamp(level, 1, std::max(1, BalanceTools::GetMaxLevelForBuildingType(kind, contexts_)));
}

std::vector<HexCoord> KingdomLevels::Around(HexCoord place, int reach) const {
    std::vector<HexCoord> found{place};
    size_t ring = 0;
    for (int step = 0; step < reach; ++step) {
        for (const size_t end = found.size(); ring < end; ++ring) {
            const HexCoord from = found[ring];
            const bool isCrossed =
                BuildingTypeTools::IsLandConnector(buildings_.at(from)) ||
                !LandConnectors::IsNeededOn(GridEntityExt::GetGridEntity(*contexts_.game, from)->terrain().Type);
            if (!isCrossed) continue;
            for (const HexCoord direction : GridExt::NEIGHBOURS) {
                const HexCoord next = from + direction;
                if (buildings_.contains(next) && std::ranges::find(found, next) == found.end()) found.push_back(next);
            }
        }
    }
    return found;
}

std::vector<HexCoord> KingdomLevels::SourcesOf(HexCoord place, ResourceType wanted) const {
    const BuildingType kind = buildings_.at(place);
    const auto& collected = BalanceTools::CollectedResourceTypesForBuildingType(kind);
    std::vector<HexCoord> sources = Around(place, BalanceTools::BuildingCollectionDistance(kind));
    std::erase_if(sources, [&](HexCoord source) {
        const ResourceType product = BalanceTools::ProducedResource(buildings_.at(source));
        return source == place || product == ResourceType::Count ||
               (wanted == ResourceType::Count ? std::ranges::find(collected, product) == collected.end()
                                              : product != wanted);
    });
    return sources;
}

void KingdomLevels::AskForStore(HexCoord store) {
    const BuildingType kind = buildings_.at(store);
    const std::vector<HexCoord> sources = SourcesOf(store, ResourceType::Count);
    const double capacity =
        BalanceTools::ResourceCollectorCapacity(nullptr, kind, levels_.at(store), nullptr) * TechBoost(kind);
    for (const HexCoord source : sources) asked_[source] += kPlanned * capacity / static_cast<double>(sources.size());
}

void KingdomLevels::AskForInputs(HexCoord converter) {
    const int level = LevelToMake(converter);
    for (const auto& [input, rate] : BalanceTools::ConverterConsumptionPerSecondBase(buildings_.at(converter), 1)) {
        const std::vector<HexCoord> sources = SourcesOf(converter, input);
        for (const HexCoord source : sources)
            askedByConverters_[source] += Consumption(converter, level, input) / static_cast<double>(sources.size());
    }
}

int KingdomLevels::LevelToMake(HexCoord place) const {
    const double forConverters = askedByConverters_.ValueOr(place, 0), asked = asked_.ValueOr(place, 0) + forConverters;
    if (asked == 0) return 0;
    int level = 1;
    while (level < levels_.at(place) && Production(place, level + 1) <= asked) ++level;
    while (level < 2 * static_cast<int>(buildings_.size()) && Production(place, level) < forConverters) ++level;
    return level;
}

int KingdomLevels::CarriedLevel(HexCoord converter) const {
    int level = levels_.at(converter);
    if (level == 0) return 0;
    for (const auto& [input, rate] : BalanceTools::ConverterConsumptionPerSecondBase(buildings_.at(converter), 1)) {
        double supply = 0;
        const std::vector<HexCoord> sources = SourcesOf(converter, input);
        for (const HexCoord source : sources) {
            const double part =
                Consumption(converter, levels_.at(converter), input) / static_cast<double>(sources.size());
            const double share = std::min(1.0, part / askedByConverters_.at(source));
            supply += levels_.at(source) > 0 ? Production(source, levels_.at(source)) * share : 0;
        }
        while (level > 0 && Consumption(converter, level, input) > supply) --level;
    }
    return level;
}

double KingdomLevels::Production(HexCoord place, int level) const {
    const BuildingType kind = buildings_.at(place);
    return BalanceTools::BuildingProductionPerSecondWithLocalBoosts(kind, level)[BalanceTools::ProducedResource(kind)] *
           TechBoost(kind);
}

double KingdomLevels::Consumption(HexCoord place, int level, ResourceType input) const {
    const BuildingType kind = buildings_.at(place);
    return BalanceTools::ConverterConsumptionPerSecondWithLocalBoosts(kind, level)[input] * TechBoost(kind);
}

double KingdomLevels::TechBoost(BuildingType kind) const {
    const int level = TechStateTools::GetCurrentLevel(contexts_, TechStateTools::FindTechIdForBuilding(kind));
    return level > 1 ? BalanceTools::GetTechBoostMultiplier(level) : 1;
}

}  // namespace game
