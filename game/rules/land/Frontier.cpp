#include "game/rules/land/Frontier.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

using enum LockStates;

/// The way is open, or needs a bridge or tunnel on the tile from which it leads.
LockStates StateFrom(Contexts& contexts, const GameEntity& tile, HexCoord place, HexCoord land) {
    const TerrainType terrain = tile.terrain().Type;
    const bool isWater = terrain == TerrainType::Water;
    if (!LandConnectors::IsNeededOn(terrain)) return GameRules::IsBlockerTerrain(tile) ? Locked : Unlockable;
    if (GridEntityExt::IsLandConnector(tile))
        return TerrainTools::CheckDestConnectorDirectionValid(tile, land - place) ? Unlockable : Locked;

    if (tile.building().Data != BuildingType::Settlement) return Locked;
    const BuildingType connector = LandConnectors::GetConnectorFromTo(terrain, place, land);
    if (LandConnectors::CanPlaceLandConnector(contexts, connector, place) != LandConnectors::Answer::Yes) return Locked;
    const bool isResearched = TechStateTools::GetMaxConnectorLength(contexts, connector) > 0;
    if (isWater) return isResearched ? UnlockableWithBridge : LockedBridgeCouldReach;
    return isResearched ? UnlockableWithTunnel : LockedTunnelCouldReach;
}

/// An open way before one that can be built, and that before one for which the research is missing.
constexpr int Rank(LockStates state) {
    return state == Unlockable ? 3 : state > Unlockable ? 2 : state == Locked ? 0 : 1;
}

}  // namespace

Access FindAccess(Contexts& contexts, HexCoord land) {
    GameContext& game = *contexts.game;
    const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game, land);
    Access best;
    if (!cell || !cell->hasTerrain() || cell->isHidden() || GameRules::IsBlockerTerrain(*cell)) return best;
    for (const HexCoord direction : GridExt::NEIGHBOURS) {
        const HexCoord place = land - direction;
        const GameEntity* tile = GridEntityExt::GetGridEntitySafe(game, place);
        const bool isPlayers = tile && GridEntityExt::IsUnlocked(*tile) && tile->hasBuilding() && tile->hasTerrain();
        if (!isPlayers || !TerrainTools::CheckDestConnectorDirectionValid(*cell, direction)) continue;
        const LockStates state = StateFrom(contexts, *tile, place, land);
        if (Rank(state) > Rank(best.state)) best = {state, place};
    }
    return best;
}

}  // namespace game
