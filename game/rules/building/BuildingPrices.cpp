#include "game/rules/building/BuildingPrices.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Logger.h"
#include "game/rules/land/UsedLandCache.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

using BuildingTypeTools::RemapBuildingVariants;

void BalanceTools::InitForContext(Contexts& contexts) {
    GameContext& game = *contexts.game;
    CacheContext& cache = *contexts.cache;
    Group<GameEntity>* priced = game.GetGroup(GameMatcher::AnyOf(GameMatcher::PlayerOwned, GameMatcher::Construction));
    Group<GameEntity>* built = game.GetGroup(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building));
    cache.ReplaceGroupCache(
        game.GetGroup(GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::ResourceCollectorTarget,
                                         GameMatcher::Building)),
        priced);

    const auto countAgain = [&cache] {
        if (cache.hasBalanceToolsCache()) cache.balanceToolsCache().AmountOfBuildingsExisting.clear();
    };
    for (Group<GameEntity>* group : {priced, built}) game.Keep(group->Listen(GroupEvent::AddedOrRemoved, countAgain));
}

ResourceList BalanceTools::BuildCost(BuildingType type, Contexts& contexts) {
    type = RemapBuildingVariants(type);
    const bool isLand = type == BuildingType::Settlement;
    return CoreBuildCost(type,
                         isLand ? CostRelevantSettlementAmount(contexts) : ExistingAmountOfBuilding(contexts, type));
}

ResourceList BalanceTools::BuildCost(BuildingType type, int nextLevel, int count, Contexts& contexts) {
    if (nextLevel == 1 && count == 1) return BuildCost(type, contexts);
    return UpgradeCost(type, nextLevel - 1, count);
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

int BalanceTools::DetermineMaxupgradePossible(BuildingType type, int startLevel, Contexts& contexts) {
    const int possible = std::min(GetMaxLevelForBuildingType(type, contexts) - startLevel, kMostLevelsAtOnce);
    if (possible < 1) return 0;
    return AffordableLevels(type, startLevel, possible, contexts.viewModel->totalAvailableResources().NormalizedAmount);
}

int BalanceTools::GetMaxLevelForBuildingType(BuildingType type, Contexts& contexts) {
    if (type == BuildingType::Castle) {
        const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState);
        if (prestige < MinPrestigeForCastleLevel7()) return 6;
        if (prestige < MinPrestigeForCastleLevel10()) return 9;
        if (!Data().HasVillages()) return CastleUnlocks::LastUnlockLevel();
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

}  // namespace game
