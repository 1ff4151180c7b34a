#include "game/content/BuildingCosts.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/features/map/UsedLandCache.h"
#include "game/features/meta/PrestigeExtension.h"
#include "game/features/research/TechStateTools.h"
#include "game/features/villages/VillageTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Logger.h"
#include "game/lib/MathTools.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;

namespace {

constexpr int kUnlimited = std::numeric_limits<int>::max(), kMostLevelsAtOnce = 10000;
constexpr float kPriceScaleWithoutMap = 1.7f;

/// Walks the price of a building's levels for one resource. The level that reaches a tier costs more.
class LevelPrices {
public:
    LevelPrices(BuildingType type, const BuildCostInfo& cost, int startLevel)
        : type_(type),
          walk_(cost, startLevel),
          nextTier_(LevelTierBoosts::GetNextLevelTierBoostLevel(type, startLevel)) {}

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
    if (steps && static_cast<size_t>(existing) < steps->Cost.size()) {
        return steps->Cost[static_cast<size_t>(existing)].Copy();
    }

    ResourceList cost = ResourceTools::CreateResourceList();
    const std::vector<BuildCostInfo>* curves = Data().BuildCostBaseTable.Find(type);
    if (!curves) return cost;
    for (size_t resource = 0; resource < curves->size(); ++resource) {
        const BuildCostInfo& curve = (*curves)[resource];
        if (curve.AbsoluteStartLevel() > 1) continue;
        const BuildCostInfoEntry& first = curve.LevelEntries.front();
        const float surcharge = first.AmountFactor * static_cast<float>(existing) + 1;
        cost.SetResource(static_cast<ResourceType>(resource),
                         first.BaseCost * MathTools::Pow(first.AmountPower, existing) * double{surcharge});
    }
    return cost;
}

ResourceList BalanceTools::BuildCost(BuildingType type, Contexts& contexts) {
    type = RemapBuildingVariants(type);
    const bool isLand = type == BuildingType::Settlement;
    return CoreBuildCost(type,
                         isLand ? CostRelevantSettlementAmount(contexts) : ExistingAmountOfBuilding(contexts, type));
}

ResourceList BalanceTools::BuildCost(BuildingType type, int nextLevel, int count, Contexts& contexts) {
    type = RemapBuildingVariants(type);
    if (nextLevel == 1 && count == 1) return BuildCost(type, contexts);
    return UpgradeCost(type, nextLevel - 1, count);
}

ResourceList BalanceTools::UpgradeCost(BuildingType type, int startLevel, int count) {
    type = RemapBuildingVariants(type);
    if (count <= 0) return {};
    if (count == kUnlimited) throw std::invalid_argument("This shouldn't happen: Upgr max int");

    ResourceList total = ResourceTools::CreateResourceList();
    const std::vector<BuildCostInfo>& curves = Data().BuildCostBaseTable.at(type);
    for (size_t resource = 0; resource < curves.size(); ++resource) {
        if (curves[resource].LevelEntries.empty()) continue;
        LevelPrices prices(type, curves[resource], startLevel);
        double sum = 0;
        for (int i = 1; i <= count; ++i) sum += prices.Of(startLevel + i);
        total.SetResource(static_cast<ResourceType>(resource), sum);
    }
    return total;
}

ResourceList BalanceTools::NextSettlementCost(Contexts& contexts, TerrainType terrain) {
    if (IsNextTerrainOfThisTypeFree(contexts, terrain)) return ResourceTools::CreateResourceList();
    return CoreBuildCost(BuildingType::Settlement, CostRelevantSettlementAmount(contexts));
}

bool BalanceTools::IsNextTerrainOfThisTypeFree(Contexts& contexts, TerrainType terrain) {
    if (!contexts.cache->hasFreelandCache() || contexts.cache->freelandCache().Data.empty()) return false;
    const int free = contexts.cache->freelandCache().Data.at(terrain);
    return free > UsedLandCacheExt::GetUsedLandExceptVillage(contexts, terrain);
}

int BalanceTools::GetUsedFreeTilesFromTerrainTechs(Contexts& contexts) {
    if (!contexts.cache->hasFreelandCache() || contexts.cache->freelandCache().Data.empty()) return 0;
    const auto& free = contexts.cache->freelandCache().Data;
    int tiles = 0;
    using enum TerrainType;
    for (const TerrainType terrain : {Grassland, Forest, Mountain, Swamp, Water}) {
        tiles += std::min(free.at(terrain), UsedLandCacheExt::GetUsedLandExceptVillage(contexts, terrain));
    }
    return tiles;
}

int BalanceTools::CostRelevantSettlementAmount(Contexts& contexts) {
    int tiles = -GetUsedFreeTilesFromTerrainTechs(contexts);
    for (const auto& [terrain, used] : UsedLandCacheExt::GetUsedLandCacheWithData(contexts)) tiles += used;
    const MapCampaign::Entry* map = Data().GetMap(GameContextExt::GetCurrentMapId(*contexts.game));
    return map ? tiles + map->Start : tiles;
}

void BalanceTools::SetSettlementCostScale(int mapId) {
    const MapCampaign::Entry* map = Data().GetMap(mapId);
    const float scale = map ? map->PriceScale : kPriceScaleWithoutMap;
    ChangeActive([scale](BalanceData& data) {
        std::vector<BuildCostInfo>* land = data.BuildCostBaseTable.Find(BuildingType::Settlement);
        if (land && !land->empty() && !land->front().LevelEntries.empty()) {
            land->front().LevelEntries.front().AmountPower = scale;
        }
    });
}

int BalanceTools::ExistingAmountOfBuilding(Contexts& contexts, BuildingType type) {
    type = RemapBuildingVariants(type);
    CacheContext& cache = *contexts.cache;
    if (!cache.hasBalanceToolsCache()) cache.SetBalanceToolsCache({});
    auto& amounts = cache.balanceToolsCache().AmountOfBuildingsExisting;
    if (amounts.empty()) {
        for (const GameEntity* cell : cache.groupCache().BuildCostGroup->GetEntities()) {
            if (!cell->isPlayerOwned()) continue;
            BuildingType standing = BuildingType::Count;
            if (cell->hasConstruction()) {
                standing = cell->construction().Type;
            } else if (cell->hasBuilding()) {
                standing = cell->building().Data;
            }
            if (standing != BuildingType::Count) ++amounts[RemapBuildingVariants(standing)];
        }
        amounts[type] += 0;
    }
    const int amount = amounts.ValueOr(type, 0);
    if (type != BuildingType::VillageCenter) return amount;

    const int own = amount - VillageTools::NumberOfConvertedNeutralVillages(contexts);
    // A converted village that is about to be replaced counts as what replaces it.
    if (own < 0) Logger::Error("Negative amount if villagecenters");
    return std::max(own, 0);
}

void BalanceTools::SetStartResources(ResourceList& resources) {
    resources.Clear();
    resources.AddResources(CoreBuildCost(BuildingType::Settlement, 0));
}

int BalanceTools::DetermineMaxupgradePossible(BuildingType type, int startLevel, Contexts& contexts) {
    type = RemapBuildingVariants(type);
    const std::vector<BuildCostInfo>& curves = Data().BuildCostBaseTable.at(type);
    const ResourceList& available = contexts.viewModel->totalAvailableResources().NormalizedAmount;
    int possible = std::min(GetMaxLevelForBuildingType(type, contexts) - startLevel, kMostLevelsAtOnce);
    if (possible < 1) return 0;

    for (size_t resource = 0; resource < curves.size(); ++resource) {
        if (curves[resource].LevelEntries.empty()) continue;
        LevelPrices prices(type, curves[resource], startLevel);
        const double affordable = available[static_cast<ResourceType>(resource)];
        double sum = 0;
        for (int i = 0; i < possible && !prices.AreFreeFromHere(); ++i) {
            sum += prices.Of(startLevel + 1 + i);
            if (sum > affordable) possible = i;
        }
    }
    return possible;
}

int BalanceTools::GetMaxLevelForBuildingType(BuildingType type, Contexts& contexts) {
    if (type == BuildingType::Castle) {
        const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState);
        if (prestige < MinPrestigeForCastleLevel7()) return 6;
        if (prestige < MinPrestigeForCastleLevel10()) return 9;
        if (Data().DataVersion < 15) return CastleUnlocks::LastUnlockLevel();
    }
    type = RemapBuildingVariants(type);
    if (type == BuildingType::TradingPost) return 1;
    return std::max(TechStateTools::GetCurrentBuildingMaxLevel(contexts, type), 0);
}

int BalanceTools::GetPurchasableLevels(BuildingType type, int nextLevel, int wanted, Contexts& contexts) {
    return nextLevel < 2
               ? 1
               : std::min({wanted, kMostLevelsAtOnce, GetMaxLevelForBuildingType(type, contexts) - nextLevel + 1});
}

int BalanceTools::MinPrestigeForCastleLevel7() { return Data().MinPrestigeForCastleLevel7; }

}  // namespace game
