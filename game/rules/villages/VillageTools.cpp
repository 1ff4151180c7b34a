#include "game/rules/villages/VillageTools.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageRules.h"

namespace game {
namespace {

constexpr int kVillageRings = 2;

/// Whether the cell lies beside its village's centre, or beside a tile that the village has taken in.
bool IsReachedOverVillageTiles(Contexts& contexts, const GameEntity& center, const GameEntity& cell) {
    const HexCoord start = GridEntityExt::GetCellPosition(center), goal = GridEntityExt::GetCellPosition(cell);
    const int distance = GridExt::DistanceToPoint(start, goal);
    if (distance > kVillageRings) return false;
    const int steps = distance == 1 && GridEntityExt::IsLandConnector(cell) ? 3 : distance;

    GameContext& game = *contexts.game;
    FloodfillState& fill = *VillageToolsCacheExt::GetCache(contexts).FloodfillState;
    fill.Reset();
    fill.IgnorePlayerOwnership = true;
    TerrainTools::SeedFloodFill(game, start, fill);
    for (int step = 1; step <= steps; ++step) {
        const std::vector<HexCoord>& ring = fill.FloodFillCurrent;
        if (std::ranges::find(ring, goal) != ring.end()) return true;
        for (size_t i = 0; i < ring.size(); ++i) {
            const GameEntity& tile = *GridEntityExt::GetGridEntity(game, ring[i]);
            if (VillageTools::IsVillageTile(tile) && VillageTools::FindNearestVillageCenter(contexts, tile) == &center)
                TerrainTools::FloodFillMarkExpandFrom(i, fill);
        }
        TerrainTools::ExpandFloodFillFromMarked(game, fill);
        TerrainTools::SwapFloodFill(fill);
    }
    return false;
}

}  // namespace

GameEntity* VillageTools::FindNearestVillageCenter(Contexts& contexts, const GameEntity& cell) {
    const HexCoord position = GridEntityExt::GetCellPosition(cell);
    OrderedMap<HexCoord, EntityRef<GameEntity>>& known = VillageToolsCacheExt::GetCache(contexts).ClosestVillageCenter;
    if (const EntityRef<GameEntity>* center = known.Find(position)) return center->Get();
    GameEntity* const center = FindNearestVillageCenter(*contexts.game, position);
    known[position] = center;
    return center;
}

GameEntity* VillageTools::FindNearestVillageCenter(GameContext& game, HexCoord position) {
    constexpr int kRings = 6;
    for (const HexCoord step : GridExt::Spiral(kRings).subspan(1)) {
        GameEntity* const cell = GridEntityExt::GetGridEntitySafe(game, position + step);
        if (GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter) return cell;
    }
    return nullptr;
}

int VillageTools::NumberOfConvertedNeutralVillages(Contexts& contexts) {
    const BalanceData& data = BalanceTools::Data();
    const MapCampaign::Entry* map = data.GetMap(GameContextExt::GetCurrentMapId(*contexts.game));
    if (!map || !data.HasVillages()) return 0;
    int converted = 0;
    for (const auto& [center, id] : map->VillageId) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, center);
        converted += GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter && cell->isPlayerOwned();
    }
    return converted;
}

bool VillageTools::IsVillageTile(const GameEntity& cell) {
    return CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
}

std::vector<HexCoord> VillageTools::GetVillageTiles(Contexts& contexts, const GameEntity& center) {
    std::vector<HexCoord> tiles;
    for (const HexCoord step : GridExt::Spiral(kVillageRings + 1).subspan(1)) {
        const HexCoord place = GridEntityExt::GetCellPosition(center) + step;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, place);
        if (cell && cell->isPlayerOwned() && IsVillageTile(*cell)) tiles.push_back(place);
    }
    return tiles;
}

int VillageTools::VillageTilesUsed(Contexts& contexts, const GameEntity& center) {
    OrderedMap<HexCoord, int>& known = VillageToolsCacheExt::GetCache(contexts).VillageTilesUsed;
    const HexCoord place = GridEntityExt::GetCellPosition(center);
    if (const int* used = known.Find(place)) return *used;
    return known[place] = static_cast<int>(GetVillageTiles(contexts, center).size());
}

int VillageTools::VillageCenterFreeTiles(Contexts& contexts, const GameEntity* center) {
    if (!center) return 0;
    int given = center->hasLevel() ? BalanceTools::VillageCenterMaxFreeTiles(*center) : 0;
    if (GameRules::IsNeutralVillageCenter(center)) {
        const int tiles =
            BalanceTools::NeutralVillageCenterTileCount(GameContextExt::GetCurrentMapId(*contexts.game), *center);
        given =
            static_cast<int>(NeutralVillageQuestTools::QuestPercentDone(contexts, *center) * static_cast<float>(tiles));
    }
    return given > 0 ? std::max(given - VillageTilesUsed(contexts, *center), 0) : 0;
}

bool VillageTools::IsFreelyClaimableVillageTile(Contexts& contexts, const GameEntity* cell, bool ignoreTileCount) {
    if (!cell || !BalanceTools::Data().HasVillages() || !contexts.game->hasTerrainEntityGrid()) return false;
    if (cell->isHidden() || (cell->isPlayerOwned() && IsVillageTile(*cell))) return false;
    if (cell->hasBuilding() &&
        (GameRules::IsPermanentMapBuilding(*cell) || GameRules::IsClaimableBuilding(cell->building().Data) ||
         GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell) != HexCoord::Invalid))
        return false;
    if (GameRules::IsNeutralVillageCenter(cell)) return NeutralVillageQuestTools::IsQuestComplete(contexts, *cell);

    const GameEntity* center = FindNearestVillageCenter(contexts, *cell);
    if (!center) return false;
    const bool isNeutral = GameRules::IsNeutralVillageCenter(center);
    if (isNeutral && !GameRules::HasNeutralVillageBuilding(cell)) return false;
    if (!ignoreTileCount && VillageCenterFreeTiles(contexts, center) == 0) return false;
    if (GridEntityExt::IsUnlockableWithoutConnector(*cell) && (isNeutral || IsVillageTile(*cell))) return true;
    return IsReachedOverVillageTiles(contexts, *center, *cell);
}

bool VillageTools::IsPartOfPartiallyCapturedNeutralVillage(Contexts& contexts, const GameEntity& cell) {
    if (!IsVillageTile(cell)) return false;
    const GameEntity* center = FindNearestVillageCenter(contexts, cell);
    return center && !center->isPlayerOwned();
}

std::optional<ResourceList> VillageTools::PriceToRepayVillage(Contexts& contexts, const GameEntity& center) {
    const int count = static_cast<int>(GetVillageTiles(contexts, center).size());
    if (count == 0) return {};
    const int bought = BalanceTools::CostRelevantSettlementAmount(contexts);
    ResourceList price = ResourceList{}.Copy();
    for (int i = 0; i < count; ++i)
        price.AddResources(BalanceTools::CoreBuildCost(BuildingType::Settlement, bought + i));
    return price;
}

void VillageTools::RepayVillage(Contexts& contexts, const GameEntity& center) {
    const int bought = BalanceTools::CostRelevantSettlementAmount(contexts);
    std::vector<HexCoord> tiles = GetVillageTiles(contexts, center);
    auto left = static_cast<int>(tiles.size());
    for (const HexCoord place : tiles) {
        GameEntity& cell = *GridEntityExt::GetGridEntity(*contexts.game, place);
        const ResourceList cost = BalanceTools::CoreBuildCost(BuildingType::Settlement, bought + --left);
        CellStateTools::RemoveCellStateFlags(cell, CellStates::AffectedByVillage);
        BuildingType type = cell.hasBuilding() ? cell.building().Data : BuildingType::Settlement;
        int level = cell.hasBuilding() && cell.hasLevel() ? cell.level().Data : 1;
        if (cell.hasConstruction()) {
            type = cell.construction().Type;
            level = cell.construction().Level;
        }
        EconomyUtils::AddOrExtendConstruction(cell, cost, type, level, false, false);
    }
    const HexCoord middle = GridEntityExt::GetCellPosition(center);
    for (const HexCoord step : GridExt::Spiral(kVillageRings + 1)) {
        GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, middle + step);
        if (cell && step != HexCoord::Zero) CellStateTools::RemoveCellStateFlags(*cell, CellStates::AffectedByVillage);
    }
}

VillageToolsCache& VillageToolsCacheExt::GetCache(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    if (cache.hasVillageToolsCache()) return cache.villageToolsCache();

    GameContext& game = *contexts.game;
    const auto observer = std::make_shared<CellStateChangeGroupObserver>(CellStates::AffectedByVillage);
    observer->TriggerChangeOnOtherComponents = true;
    observer->UpdateGroupObservation(
        game.GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::PlayerOwned, GameMatcher::CellState)));
    cache.SetVillageToolsCache(std::make_shared<FloodfillState>(), {}, {}, {}, {}, {}, observer);
    cache.Keep(observer->OnChanged.Subscribe(
        [&cache](GameEntity&, const CellState*) { cache.villageToolsCache().VillageTilesUsed.clear(); }));

    // A replaced building is told as removed and added.
    const auto forget = [&cache](GameEntity&, int, void* building) {
        if (static_cast<const Building*>(building)->Data != BuildingType::VillageCenter) return;
        if (cache.hasVillageToolsCache()) cache.villageToolsCache().ClosestVillageCenter.clear();
    };
    cache.Keep(game.GetGroup(GameMatcher::Building)->Listen(GroupEvent::AddedOrRemoved, forget));
    return cache.villageToolsCache();
}

}  // namespace game
