#pragma once
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameContext;

/// Bridges and tunnels: each runs along one axis and joins the land at its two ends.
namespace LandConnectors {

/// Land that can only be crossed on a bridge or through a tunnel.
constexpr bool IsNeededOn(TerrainType terrain) {
    return terrain == TerrainType::Water || terrain == TerrainType::Mountain;
}

enum class Answer { Yes, NoAnchor, TooLong };

/// Whether a piece of that kind can stand on the cell: it needs the player's land at one end or a piece to go on from,
/// and research allows only so many pieces in line.
Answer CanPlaceLandConnector(Contexts& contexts, BuildingType connector, HexCoord cell);

/// Whether a connector can end at the neighbour in that direction. The far end need not be the player's.
bool IsValidLandConnectorAnchor(GameContext& game, HexCoord connector, HexCoord direction, bool isOpposite);

/// The kind that joins two neighbours, the first on water or in the mountains; Count for none.
BuildingType GetConnectorFromTo(TerrainType startTerrain, HexCoord start, HexCoord end);

}  // namespace LandConnectors
}  // namespace game
