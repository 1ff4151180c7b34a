#include "game/rules/land/LandConnectors.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

using BuildingTypeTools::GetLandConnectorDirection;

namespace {

constexpr HexCoord Opposite(HexCoord direction) { return HexCoord::Zero - direction; }

/// How many pieces of the same kind, built or begun, follow each other from the cell on. Three are more than any
/// research allows.
int PiecesBehind(GameContext& game, BuildingType connector, HexCoord cell, HexCoord direction) {
    int pieces = 0;
    while (pieces < 3) {
        cell = cell + direction;
        const GameEntity* const next = GridEntityExt::GetGridEntitySafe(game, cell);
        const bool isBegun = next && next->hasConstruction() && next->construction().Type == connector;
        if (!isBegun && GridEntityExt::GetBuildingType(next) != connector) break;
        ++pieces;
    }
    return pieces;
}

}  // namespace

LandConnectors::Answer LandConnectors::CanPlaceLandConnector(Contexts& contexts, BuildingType connector,
                                                             HexCoord cell) {
    GameContext& game = *contexts.game;
    const HexCoord forward = GetLandConnectorDirection(connector), back = Opposite(forward);
    if (!IsValidLandConnectorAnchor(game, cell, forward, false) &&
        !IsValidLandConnectorAnchor(game, cell, back, false)) {
        return Answer::NoAnchor;
    }
    const int length = 1 + PiecesBehind(game, connector, cell, forward) + PiecesBehind(game, connector, cell, back);
    return length < 2 || length <= TechStateTools::GetMaxConnectorLength(contexts, connector) ? Answer::Yes
                                                                                              : Answer::TooLong;
}

bool LandConnectors::IsValidLandConnectorAnchor(GameContext& game, HexCoord connector, HexCoord direction,
                                                bool isOpposite) {
    const GameEntity* const anchor = GridEntityExt::GetGridEntitySafe(game, connector + direction);
    if (!anchor || (!isOpposite && !anchor->isPlayerOwned())) return false;
    const TerrainType terrain = anchor->hasTerrain() ? anchor->terrain().Type : TerrainType::Count;
    if (terrain == TerrainType::Grassland || terrain == TerrainType::Forest || terrain == TerrainType::Swamp)
        return true;
    if (!GridEntityExt::IsLandConnector(*anchor)) return false;
    const HexCoord runs = GridEntityExt::GetLandConnectorDirection(*anchor);
    return runs == direction || runs == Opposite(direction);
}

BuildingType LandConnectors::GetConnectorFromTo(TerrainType startTerrain, HexCoord start, HexCoord end) {
    if (startTerrain != TerrainType::Water && startTerrain != TerrainType::Mountain) return BuildingType::Count;
    for (const BuildingType type :
         startTerrain == TerrainType::Water ? BuildingTypeTools::BRIDGES : BuildingTypeTools::TUNNELS) {
        const HexCoord runs = GetLandConnectorDirection(type);
        if (runs == end - start || runs == start - end) return type;
    }
    return BuildingType::Count;
}

}  // namespace game
