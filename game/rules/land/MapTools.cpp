#include "game/rules/land/MapTools.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/prestige/PrestigeExtension.h"

namespace game {

namespace {

constexpr bool IsOpenLand(TerrainType terrain) {
    return terrain == TerrainType::Grassland || terrain == TerrainType::Forest || terrain == TerrainType::Swamp;
}

bool IsBuildable(GameContext& game, const GameEntity& cell) {
    const TerrainType terrain = cell.terrain().Type;
    if (terrain != TerrainType::Water && terrain != TerrainType::Mountain) return IsOpenLand(terrain);
    const Grid2<TerrainType>& terrains = game.terrainData().Data;
    const HexCoord position = GridEntityExt::GetCellPosition(cell);
    return std::ranges::any_of(GridExt::NEIGHBOURS, [&](HexCoord step) {
        return terrains.Contains(position + step) && IsOpenLand(terrains[position + step]);
    });
}

/// The cells that hold a village centre.
std::vector<GameEntity*> VillageCenters(GameContext& game) {
    std::vector<GameEntity*> centers;
    for (GameEntity* cell : game.GetGroup(GameMatcher::Building)->GetEntities()) {
        if (cell->building().Data == BuildingType::VillageCenter) centers.push_back(cell);
    }
    return centers;
}

}  // namespace

OrderedMap<TerrainType, int> MapTools::CountBuildableTerrain(GameContext& game) {
    OrderedMap<TerrainType, int> count;
    for (const GameEntity* cell : game.GetGroup(GameMatcher::Terrain)->GetEntities()) {
        if (IsBuildable(game, *cell)) ++count[cell->terrain().Type];
    }
    return count;
}

MapTools::VillageTiles MapTools::CountVillageTiles(GameContext& game) {
    VillageTiles tiles;
    if (!game.hasTerrainEntityGrid()) return tiles;
    for (const GameEntity* center : VillageCenters(game)) {
        const HexCoord position = GridEntityExt::GetCellPosition(*center);
        tiles.TileCount[position] = 1;
        for (const HexCoord step : GridExt::Spiral(3).subspan(1)) {
            const GameEntity* const cell = GridEntityExt::GetGridEntitySafe(game, position + step);
            if (!GameRules::HasNeutralVillageBuilding(cell)) continue;
            ++tiles.TileCount[position];
            ++tiles.BuildingTypeCount[position][cell->building().Data];
        }
    }
    return tiles;
}

OrderedMap<HexCoord, int> MapTools::GetVillageIds(GameContext& game) {
    OrderedMap<HexCoord, int> ids;
    for (const GameEntity* center : VillageCenters(game)) {
        if (center->hasQuestTag())
            ids[GridEntityExt::GetCellPosition(*center)] = center->questTag().Value.at(2) - '0';  // "VC3"
    }
    return ids;
}

bool MapTools::IsOnMostOptimalMap(Contexts& contexts) {
    constexpr size_t kPlayableMaps = 6;
    const std::vector<MapCampaign::Entry>& maps = BalanceTools::Data().MapCampaign.Maps;
    const int current = GameContextExt::GetCurrentMapId(*contexts.game);
    if (current < 0 || maps.empty()) return false;
    const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState);
    int best = 0;
    for (size_t map = 0; map < std::min(maps.size(), kPlayableMaps); ++map) {
        if (maps[map].PrestigeGate <= prestige) best = static_cast<int>(map);
    }
    return current == best;
}

}  // namespace game
