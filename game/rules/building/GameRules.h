#pragma once
#include "game/content/BuildingPlaces.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;

/// What may stand where on the map.
namespace GameRules {

/// Why a building cannot be placed or upgraded on a cell; Executable alone when it can. The price is not asked for.
IsBuildCommandExecutable_State IsBuildingAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type);

bool IsPermanentMapBuilding(const GameEntity& cell);

// None is no village.
bool HasNeutralVillageBuilding(const GameEntity* cell);
bool IsNeutralVillageCenter(const GameEntity* cell);
bool IsBuildingOwnedByPlayerOrNeutralVillage(const GameEntity& cell);
/// Whether the player's village centre is so near that its land is not given away any more.
bool IsFreeTerrainBlockedByVillage(Contexts& contexts, const GameEntity& cell);

bool IsBlockerTerrain(const GameEntity& cell);

// Taps on a cell. None allows nothing.
bool IsResourceTapAllowed(const GameEntity* cell);
bool IsProductionBoostTapAllowed(const GameEntity* cell);
bool IsProductionCollectTapAllowed(const GameEntity* cell);
/// The same, and there is something to collect.
bool CanCollectProduct(const GameEntity* cell);

/// A building could send goods to any but itself.
bool CanSendResourcesFromTo(const GameEntity& source, const GameEntity& target);

/// What a new player may use and has heard of.
void CreateInitialContentLockState(GameMetaStateContext& meta);

}  // namespace GameRules
}  // namespace game
