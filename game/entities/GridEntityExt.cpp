#include "game/entities/GridEntityExt.h"

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/lib/MyGridMap.h"

namespace game {

namespace {
bool HasLockBetween(const GameEntity& cell, LockStates first, LockStates last) {
    return cell.hasLockState() && cell.lockState().Value >= first && cell.lockState().Value <= last;
}
}  // namespace

GameEntity* GridEntityExt::GetGridEntity(GameContext& game, HexCoord p) {
    return game.terrainEntityGrid().Grid[p].Get();
}

GameEntity* GridEntityExt::GetGridEntitySafe(GameContext& game, HexCoord p) {
    return game.hasTerrainEntityGrid() ? GridExt::SafeGet(game.terrainEntityGrid().Grid, p).Get() : nullptr;
}

GameEntity& GridEntityExt::EnsureGridEntity(GameContext& game, HexCoord p) {
    if (GameEntity* cell = GetGridEntity(game, p)) return *cell;
    GameEntity* cell = game.CreateEntity();
    cell->AddPosition({static_cast<float>(p.x), static_cast<float>(p.y), 0});
    TerrainEntityGrid& grid = game.terrainEntityGrid();
    grid.Grid[p] = cell;
    game.ReplaceTerrainEntityGrid(grid);
    return *cell;
}

HexCoord GridEntityExt::GetCastlePos(GameContext& game) {
    const bool isOffCentre = game.hasMapVersion() && game.mapVersion().MapId == 4;
    return isOffCentre ? HexCoord{-2, 4} : HexCoord::Zero;
}

GameEntity* GridEntityExt::GetCastleCell(GameContext& game) { return GetGridEntity(game, GetCastlePos(game)); }

GameEntity* GridEntityExt::GetSelectedCellEntity(Contexts& contexts) {
    if (!contexts.input->hasSelectedGridCell()) return nullptr;
    return GridExt::SafeGet(contexts.game->terrainEntityGrid().Grid, contexts.input->selectedGridCell().CellPos).Get();
}

HexCoord GridEntityExt::GetCellPosition(const GameEntity& cell) {
    const engine::Vector3 place = cell.position().Pos;
    return HexMath::Truncate(place.x, place.y);
}

HexCoord GridEntityExt::GetCellPositionRounded(const GameEntity& entity) {
    const engine::Vector3 place = entity.position().Pos;
    return HexMath::Round(place.x, place.y);
}

BuildingType GridEntityExt::GetBuildingType(const GameEntity* cell) {
    return cell && cell->hasBuilding() ? cell->building().Data : BuildingType::Count;
}

bool GridEntityExt::IsCastle(const GameEntity* cell) { return GetBuildingType(cell) == BuildingType::Castle; }
bool GridEntityExt::IsTradingPost(const GameEntity& cell) {
    return GetBuildingType(&cell) == BuildingType::TradingPost;
}
bool GridEntityExt::IsLandConnector(const GameEntity& cell) {
    return BuildingTypeTools::IsLandConnector(GetBuildingType(&cell));
}
HexCoord GridEntityExt::GetLandConnectorDirection(const GameEntity& cell) {
    return BuildingTypeTools::GetLandConnectorDirection(cell.building().Data);
}

bool GridEntityExt::IsUnlocked(const GameEntity& cell) { return !cell.hasLockState(); }
bool GridEntityExt::IsLocked(const GameEntity& cell) {
    return HasLockBetween(cell, LockStates::Locked, LockStates::LockedTunnelCouldReach);
}
bool GridEntityExt::IsUnlockable(const GameEntity& cell) {
    return HasLockBetween(cell, LockStates::Unlockable, LockStates::UnlockableWithTunnel);
}
bool GridEntityExt::IsUnlockableWithConnector(const GameEntity& cell) {
    return HasLockBetween(cell, LockStates::UnlockableWithBridge, LockStates::UnlockableWithTunnel);
}
bool GridEntityExt::IsUnlockableWithoutConnector(const GameEntity& cell) {
    return HasLockBetween(cell, LockStates::Unlockable, LockStates::Unlockable);
}

HexCoord GridEntityExt::GetRemoteVillageBoostSourcePosition(const GameEntity& cell) {
    const bool isReached = cell.hasGridPosition() && cell.isPlayerOwned() && cell.hasBuilding() &&
                           !CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
    return isReached ? cell.gridPosition().Data : HexCoord::Invalid;
}

void GridEntityExt::RemoveRemoteVillageBoost(GameEntity& cell) {
    if (cell.hasGridPosition()) cell.RemoveGridPosition();
}

void GridEntityExt::AddWaitWithTimestamp(GameEntity& entity, GameContext& game, float waitTime, float offset) {
    const float now = game.currentTime().Time;
    entity.isWaiting(true);
    entity.AddTimestamp(now, offset, now + waitTime);
}

void GridEntityExt::AddWaitWithTimestampHandleOvershoot(GameEntity& entity, GameContext& game, float waitTime) {
    float offset = 0;
    if (entity.hasWaitTimeOvershoot()) {
        offset = entity.waitTimeOvershoot().Amount;
        entity.RemoveWaitTimeOvershoot();
    }
    AddWaitWithTimestamp(entity, game, waitTime, offset);
}

engine::Vector3 GridExt::GetWorldPosition(HexCoord p, Contexts& contexts) {
    return contexts.render->terrainMap().Map->GridToWorld(p);
}

bool DistanceComparer::operator()(const GameEntity* first, const GameEntity* second) const {
    const auto rank = [this](const GameEntity* entity) {
        return GridExt::SqrMagnitude(GridEntityExt::GetCellPosition(*entity) - ReferencePoint);
    };
    return rank(first) < rank(second);
}

}  // namespace game
