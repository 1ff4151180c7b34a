#pragma once
#include "game/content/MapRecords.h"

namespace game {

class Contexts;

/// Makes a new world. Afterwards all land is locked and under the fog but the castle's, and the event that builds the
/// castle is on its way.
namespace WorldBuilder {

/// The cell of a map file that lies at this point of the world, counted from 0 row by row; -1 outside the map.
int GetMapIndex(const MapResourceFileDataCompact& map, HexCoord point);

/// Throws when the map that was chosen for the next run cannot be played.
void CheckNextMap(Contexts& contexts);
/// From the file of the map that was chosen for this run. A map that cannot be played is an error that names file and
/// cell, and the old world stays.
void CreateTerrainDataNew(Contexts& contexts);
/// The old built-in map.
void CreateTerrainData(Contexts& contexts);

}  // namespace WorldBuilder
}  // namespace game
