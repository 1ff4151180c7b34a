#pragma once
#include <memory>
#include <span>

#include "game/entities/framework/Entity.h"
#include "game/lib/Enums.h"
#include "game/lib/Grid2.h"
#include "game/rules/land/FloodfillState.h"

namespace game {

class Contexts;
class GameContext;
class GameEntity;

/// How the land hangs together. Ocean and desert are never entered; water and mountains are entered, but only crossed
/// over a bridge or through a tunnel, along its axis; and walks stay on the player's land unless they say otherwise.
namespace TerrainTools {

using EntityGrid = Grid2<EntityRef<GameEntity>>;

// Walks. After the seed the ring holds what is one step away from the start:
//
//     fill.Reset();
//     SeedFloodFill(game, start, fill);
//     for (int ring = 1; ring <= distance; ++ring) {
//         for (size_t i = 0; i < fill.FloodFillCurrent.size(); ++i) FloodFillMarkExpandFrom(i, fill);
//         ExpandFloodFillFromMarked(game, fill);
//         SwapFloodFill(fill);
//     }
void SeedFloodFill(GameContext& game, HexCoord start, FloodfillState& state,
                   std::span<const HexCoord> extraBlackList = {});
/// Adds what can be reached from one cell of the ring to the next ring.
void ExpandFloodFill(GameContext& game, size_t index, FloodfillState& state);
void FloodFillMarkExpandFrom(size_t index, FloodfillState& state);
void ExpandFloodFillFromMarked(GameContext& game, FloodfillState& state);
/// The next ring becomes the ring.
void SwapFloodFill(FloodfillState& state);

/// Whether the cell can be entered or left in that direction, as far as a connector on it is concerned.
bool CheckDestConnectorDirectionValid(const GameEntity& cell, HexCoord direction);

/// The start, and all of the player's land that is connected to it without the ignored cell.
OrderedSet<HexCoord> GetConnectedSet(GameContext& game, HexCoord start, HexCoord ignore);
/// The player's land that would be cut off from the castle without the cell.
OrderedSet<HexCoord> GetOrphanedTilesOnDestroy(GameContext& game, const GameEntity& cell);
/// Whether the land around the cell stays connected without it.
bool CheckConnectivity(GameContext& game, const GameEntity& cell);
/// Whether a bridge or tunnel stands there that land of the player depends on.
bool IsOnlyWay(GameContext& game, const GameEntity& cell);

// The grids. A radius that no map can have is an error, before anything is made.
std::shared_ptr<const MyExplicitShape2> CreateStorage(int radius);
/// A hidden, locked cell with the terrain that the grid has there.
GameEntity& CreateCellEntity(GameContext& game, HexCoord point, const Grid2<TerrainType>& terrain, EntityGrid& cells);
/// Makes the grids anew from the cells, as far as they are missing. Cells outside the map are reported and left out.
void CreateTerrainGridsFromEntities(GameContext& game);

}  // namespace TerrainTools
}  // namespace game
