#pragma once
#include "engine/base/Math.h"
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameContext;
class GameEntity;

/// The cells of the map as entities.
namespace GridEntityExt {

/// None for an empty cell. A place outside the grid's storage is an error, and so is a game without a map.
GameEntity* GetGridEntity(GameContext& game, HexCoord p);
/// None also outside the map and without one.
GameEntity* GetGridEntitySafe(GameContext& game, HexCoord p);
/// Makes the cell when there is none.
GameEntity& EnsureGridEntity(GameContext& game, HexCoord p);

HexCoord GetCastlePos(GameContext& game);
GameEntity* GetCastleCell(GameContext& game);
GameEntity* GetSelectedCellEntity(Contexts& contexts);

HexCoord GetCellPosition(const GameEntity& cell);
/// For what moves: the cell that is nearest.
HexCoord GetCellPositionRounded(const GameEntity& entity);

/// Count for a cell without a building and for none.
BuildingType GetBuildingType(const GameEntity* cell);
bool IsCastle(const GameEntity* cell);
bool IsTradingPost(const GameEntity& cell);
bool IsLandConnector(const GameEntity& cell);
HexCoord GetLandConnectorDirection(const GameEntity& cell);

// Land that the player could own. All but the first are false for land that is open to build on.
bool IsUnlocked(const GameEntity& cell);
bool IsLocked(const GameEntity& cell);
bool IsUnlockable(const GameEntity& cell);
bool IsUnlockableWithConnector(const GameEntity& cell);
bool IsUnlockableWithoutConnector(const GameEntity& cell);

/// The village whose boost reaches the building from afar; Invalid when there is none.
HexCoord GetRemoteVillageBoostSourcePosition(const GameEntity& cell);
void RemoveRemoteVillageBoost(GameEntity& cell);

/// Lets the entity wait from now on. `offset` is what the wait before took too long.
void AddWaitWithTimestamp(GameEntity& entity, GameContext& game, float waitTime, float offset = 0);
/// Takes the offset that the last wait left on the entity.
void AddWaitWithTimestampHandleOvershoot(GameEntity& entity, GameContext& game, float waitTime);

}  // namespace GridEntityExt

namespace GridExt {
/// The middle of a cell, as the running game shows it.
engine::Vector3 GetWorldPosition(HexCoord p, Contexts& contexts);
}  // namespace GridExt

/// Sorts entities by x² + y² from a cell, which ranks some cells otherwise than counting steps does.
struct DistanceComparer {
    HexCoord ReferencePoint;

    bool operator()(const GameEntity* first, const GameEntity* second) const;
};

}  // namespace game
