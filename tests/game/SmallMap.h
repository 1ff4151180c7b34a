#pragma once
#include "game/entities/GridEntityExt.h"
#include "game/rules/land/TerrainTools.h"
#include "tests/game/Rules.h"

namespace game {

/// A map of radius 4, all grassland that can be seen and that nobody owns. The rules are active.
class SmallMap : public Rules {
protected:
    SmallMap() {
        const auto shape = TerrainTools::CreateStorage(4);
        const Grid2<TerrainType> terrain(shape);
        TerrainTools::EntityGrid cells(shape);
        for (const HexCoord place : shape->Points())
            TerrainTools::CreateCellEntity(game, place, terrain, cells).isHidden(false);
        game.SetTerrainData(terrain, 4);
        game.SetTerrainEntityGrid(cells);
        for (const HexCoord place : shape->Points()) SetTerrain(place, TerrainType::Grassland);
        Activate();
    }
    GameEntity& At(HexCoord place) { return *GridEntityExt::GetGridEntity(game, place); }
    void SetTerrain(HexCoord place, TerrainType type) {
        At(place).ReplaceTerrain(type);
        game.terrainData().Data[place] = type;
    }
    void Own(std::initializer_list<HexCoord> places) {
        for (const HexCoord place : places) At(place).isPlayerOwned(true);
    }

    GameContext& game = *contexts.game;
};

}  // namespace game
