#include "game/features/villages/VillageTools.h"

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Spiral.h"

namespace game {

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
    if (!map || data.DataVersion < 15) return 0;
    int converted = 0;
    for (const auto& [center, id] : map->VillageId) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, center);
        converted += GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter && cell->isPlayerOwned();
    }
    return converted;
}

VillageToolsCache& VillageToolsCacheExt::GetCache(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    if (cache.hasVillageToolsCache()) return cache.villageToolsCache();

    GameContext& game = *contexts.game;
    const auto observer = std::make_shared<CellStateChangeGroupObserver>(CellStates::AffectedByVillage);
    observer->TriggerChangeOnOtherComponents = true;
    observer->UpdateGroupObservation(
        game.GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::PlayerOwned, GameMatcher::CellState)));
    cache.SetVillageToolsCache(nullptr, {}, {}, {}, {}, {}, observer);
    cache.Keep(observer->OnChanged.Subscribe(
        [&cache](GameEntity&, const CellState*) { cache.villageToolsCache().VillageTilesUsed.clear(); }));

    // A replaced building is told as removed and added.
    const auto forget = [&cache](GameEntity&, int, void* building) {
        if (static_cast<const Building*>(building)->Data != BuildingType::VillageCenter) return;
        if (cache.hasVillageToolsCache()) cache.villageToolsCache().ClosestVillageCenter.clear();
    };
    Group<GameEntity>* const buildings = game.GetGroup(GameMatcher::Building);
    cache.Keep(buildings->OnEntityAdded.Subscribe(forget));
    cache.Keep(buildings->OnEntityRemoved.Subscribe(forget));
    return cache.villageToolsCache();
}

}  // namespace game
