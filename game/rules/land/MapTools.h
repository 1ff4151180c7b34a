#pragma once
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;
class GameContext;

/// What a world holds once it is set up. The map files keep these numbers, see MapRecords.h.
namespace MapTools {

/// The cells of each terrain on which the player can build: water and mountains only beside other land.
OrderedMap<TerrainType, int> CountBuildableTerrain(GameContext& game);

/// By the position of the village's centre.
struct VillageTiles {
    OrderedMap<HexCoord, int> TileCount;  // with the centre
    OrderedMap<HexCoord, OrderedMap<BuildingType, int>> BuildingTypeCount;
};
VillageTiles CountVillageTiles(GameContext& game);
OrderedMap<HexCoord, int> GetVillageIds(GameContext& game);

/// Whether no other map of the campaign suits the player's prestige better.
bool IsOnMostOptimalMap(Contexts& contexts);

}  // namespace MapTools
}  // namespace game
