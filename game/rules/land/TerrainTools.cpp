/*
 * Answers whether the player's land still hangs together without a cell, and builds the two grids
 * that map a place to its terrain and to its entity. The questions about connection rest on
 * GetConnectedSet, which walks outwards ring by ring and does not pass the ignored cell. The grids
 * need a shape from CreateStorage first; then cells are made one at a time by CreateCellEntity, or
 * collected from existing entities by CreateTerrainGridsFromEntities.
 */
#include "game/rules/land/TerrainTools.h"

#include <stdexcept>

#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/lib/Logger.h"

namespace game {
namespace {

constexpr int kLargestRadius = 500;

// Hands the exception to the logger instead of throwing it, so that one stray cell does not keep
// the others out of the grid.
void Report(GameContext& game, const char* what, HexCoord place) {
    Logger::Exception(std::out_of_range(std::string("invalid position setting up ") + what +
                                        " grid: " + std::to_string(place.x) + ", " + std::to_string(place.y) +
                                        " - map id " + std::to_string(GameContextExt::GetCurrentMapId(game))));
}

bool CanBeCrossed(const GameEntity& cell) {
    const bool needsConnector = cell.hasTerrain() && (cell.terrain().Type == TerrainType::Mountain ||
                                                      cell.terrain().Type == TerrainType::Water);
    return !needsConnector || GridEntityExt::IsLandConnector(cell);
}

}  // namespace

OrderedSet<HexCoord> TerrainTools::GetConnectedSet(GameContext& game, HexCoord start, HexCoord ignore) {
    FloodfillState state;
    OrderedSet<HexCoord> connected;
    connected.insert(start);
    SeedFloodFill(game, start, state);
    while (!state.FloodFillCurrent.empty()) {
        for (size_t i = 0; i < state.FloodFillCurrent.size(); ++i) {
            // The ignored cell may enter a ring as an owned neighbour. It is neither expanded nor
            // added, so nothing is reached through it.
            if (state.FloodFillCurrent[i] == ignore) continue;
            ExpandFloodFill(game, i, state);
            connected.insert(state.FloodFillCurrent[i]);
        }
        SwapFloodFill(state);
    }
    return connected;
}

OrderedSet<HexCoord> TerrainTools::GetOrphanedTilesOnDestroy(GameContext& game, const GameEntity& cell) {
    const HexCoord without = GridEntityExt::GetCellPosition(cell);
    const OrderedSet<HexCoord> connected = GetConnectedSet(game, GridEntityExt::GetCastlePos(game), without);
    OrderedSet<HexCoord> orphaned;
    for (const GameEntity* land : GameContextExt::GetTotalLandGroup(game)->GetEntities()) {
        const HexCoord place = GridEntityExt::GetCellPosition(*land);
        if (place != without && !connected.contains(place)) orphaned.insert(place);
    }
    return orphaned;
}

bool TerrainTools::CheckConnectivity(GameContext& game, const GameEntity& cell) {
    const HexCoord centre = GridEntityExt::GetCellPosition(cell);
    std::optional<OrderedSet<HexCoord>> connected;  // to the first neighbour that can be crossed
    std::vector<HexCoord> pending;
    for (const HexCoord direction : GridExt::NEIGHBOURS) {
        const HexCoord place = centre + direction;
        const GameEntity* neighbour = GridEntityExt::GetGridEntitySafe(game, place);
        if (!neighbour || !(neighbour->isPlayerOwned() || neighbour->hasConstruction())) continue;
        // A fill from a cell that cannot be crossed would not show what hangs together, so such
        // cells wait for one that can. With mountain, grassland and swamp around the cell in that
        // order, the mountain waits, the grassland starts the fill, and then both the mountain and
        // the swamp must be in it.
        if (!connected && !CanBeCrossed(*neighbour)) {
            pending.push_back(place);
            continue;
        }
        if (!connected) {
            connected = GetConnectedSet(game, place, centre);
            for (const HexCoord waiting : pending)
                if (!connected->contains(waiting)) return false;
        }
        if (!connected->contains(place)) return false;
    }
    // Also reached when no neighbour can be crossed, since then there was no fill to compare with.
    return true;
}

bool TerrainTools::IsOnlyWay(GameContext& game, const GameEntity& cell) {
    return GridEntityExt::IsLandConnector(cell) && !CheckConnectivity(game, cell);
}

std::shared_ptr<const MyExplicitShape2> TerrainTools::CreateStorage(int radius) {
    if (radius < 1 || radius > kLargestRadius)
        throw std::invalid_argument("No map has the radius " + std::to_string(radius));
    // Spiral(radius) goes radius - 1 steps out, so radius 20 needs the coordinates -19 to 19,
    // which makes a side of 39.
    const int side = 2 * radius - 1;
    return std::make_shared<MyExplicitShape2>(MyHexShape{HexCoord::Zero, static_cast<float>(radius)},
                                              CoordRect{{1 - radius, 1 - radius}, {side, side}});
}

GameEntity& TerrainTools::CreateCellEntity(GameContext& game, HexCoord point, const Grid2<TerrainType>& terrain,
                                           EntityGrid& cells) {
    GameEntity* cell = game.CreateEntity();
    cell->AddPosition({static_cast<float>(point.x), static_cast<float>(point.y), 0});
    // The terrain grid must already hold the value for this point, so callers fill it first.
    cell->AddTerrain(terrain[point]);
    cell->AddLockState(LockStates::Locked, {});
    cell->isHidden(true);
    cells[point] = cell;
    return *cell;
}

void TerrainTools::CreateTerrainGridsFromEntities(GameContext& game) {
    const auto cells = game.GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Position))->GetEntities();
    if (!game.terrainData().Data.Shape()) {
        const int radius = game.terrainData().Radius;
        Grid2<TerrainType> terrain(CreateStorage(radius));
        // Set before the loop, so a cell entity at the castle's place still has the last word.
        terrain[GridEntityExt::GetCastlePos(game)] = TerrainType::Grassland;
        for (const GameEntity* cell : cells) {
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            if (terrain.Contains(place)) {
                terrain[place] = cell->terrain().Type;
            } else {
                Report(game, "terrain", place);
            }
        }
        game.ReplaceTerrainData(std::move(terrain), radius);
    }

    // Read only now, because the branch above may just have put a new shape there.
    const auto& shape = game.terrainData().Data.Shape();
    // A grid of the same shape is copied and updated, so its entries stay where no entity of the
    // group replaces them. Otherwise a new grid is started on the current shape.
    const bool isKept = game.hasTerrainEntityGrid() && game.terrainEntityGrid().Grid.Shape() == shape;
    EntityGrid grid = isKept ? game.terrainEntityGrid().Grid : EntityGrid(shape);
    for (GameEntity* cell : cells) {
        const HexCoord place = GridEntityExt::GetCellPosition(*cell);
        if (grid.Contains(place)) {
            grid[place] = cell;
        } else {
            Report(game, "entity", place);
        }
    }
    game.ReplaceTerrainEntityGrid(std::move(grid));
}

}  // namespace game
