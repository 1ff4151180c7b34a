#include "game/screens/land/LandRemoval.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/DestroyBuilding.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

void LandRemoval::OrderDestruction(Contexts& contexts, const GameEntity& cell, bool payForVillage) {
    const HexCoord place = GridEntityExt::GetCellPosition(cell);
    InputEntity* command = contexts.input->CreateEntity();
    command->AddPosition({static_cast<float>(place.x), static_cast<float>(place.y), 0});
    command->AddDestroyBuildingInputCommand(payForVillage);
}

LandRemoval::Tiles LandRemoval::TilesLostWith(Contexts& contexts, const GameEntity& cell) {
    struct Tile {
        size_t steps;
        GameEntity* cell;
    };
    std::vector<Tile> tiles;
    const HexCoord castle = GridEntityExt::GetCastlePos(*contexts.game);
    for (const HexCoord place : TerrainTools::GetOrphanedTilesOnDestroy(*contexts.game, cell)) {
        const HexPath way = PathCacheExt::GetPath(contexts, place, castle, {{}, PfOptions::UnlimitedPathLength});
        GameEntity* tile = GridEntityExt::GetGridEntitySafe(*contexts.game, place);
        if (tile) tiles.push_back({way ? way->size() : 0, tile});
    }
    std::ranges::stable_sort(tiles, std::greater(), &Tile::steps);
    Tiles lost;
    for (const Tile& tile : tiles) lost.emplace_back(tile.cell);
    return lost;
}

bool LandRemoval::CanFinish(Contexts& contexts, const GameEntity& cell, const Tiles& lost) {
    const auto canGo = [&](const GameEntity& land) {
        if (!CanDestroyBuilding(contexts, land)) return false;
        if (land.building().Data != BuildingType::VillageCenter) return true;
        const auto price = VillageTools::PriceToRepayVillage(contexts, land);
        return !price || !(price->Sum() > 0);
    };
    int grassland = IsOpenGrassland(cell);
    for (const auto& tile : lost) {
        if (!tile.Get() || !canGo(*tile.Get())) return false;
        grassland += IsOpenGrassland(*tile.Get());
    }
    int owned = 0;
    for (const GameEntity* land : contexts.game->GetGroup(GameMatcher::PlayerOwned)->GetEntities())
        owned += IsOpenGrassland(*land);
    return canGo(cell) && (grassland == 0 || grassland < owned);
}

engine::Routine LandRemoval::Remove(Contexts& contexts, EntityRef<GameEntity> cell, Tiles lost) {
    constexpr float kBetweenTiles = 0.1f;
    bool isOver = false;
    const auto end = [&isOver](auto&&...) { isOver = true; };
    const engine::Subscription reset =
        contexts.gameEvents->GetGroup(GameEventsMatcher::ResetGameEvent)->Listen(GroupEvent::Added, end);
    const engine::Subscription loaded =
        contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->Listen(GroupEvent::Added, end);
    Group<GameEntity>* land = GameContextExt::GetTotalLandGroup(*contexts.game);

    // A tile that still holds others together stays for the next round.
    for (size_t round = 0; round < lost.size(); ++round) {
        const int before = land->count();
        for (const EntityRef<GameEntity>& tile : lost) {
            if (!tile.Get() || !tile.Get()->isPlayerOwned() || GameRules::IsPermanentMapBuilding(*tile.Get())) continue;
            if (GridEntityExt::GetBuildingType(tile.Get()) != BuildingType::Settlement)
                OrderDestruction(contexts, *tile.Get(), false);
            OrderDestruction(contexts, *tile.Get(), false);
            co_await engine::Seconds(kBetweenTiles);
            if (isOver) co_return;
        }
        if (land->count() == before) break;
    }
    if (!cell.Get() || !cell.Get()->isPlayerOwned()) co_return;
    const bool isConnector = GridEntityExt::IsLandConnector(*cell.Get());
    OrderDestruction(contexts, *cell.Get(), false);
    const bool isBare = GridEntityExt::GetBuildingType(cell.Get()) == BuildingType::Settlement;
    if (!isConnector && !isBare) OrderDestruction(contexts, *cell.Get(), false);
}

}  // namespace game
