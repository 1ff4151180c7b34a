#pragma once
#include <vector>

#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;

/// What may stand where on the map.
namespace GameRules {

/// Why a building cannot be placed or upgraded on a cell; Executable alone when it can. The price is not asked for.
IsBuildCommandExecutable_State IsBuildingAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type);

/// Count for what stands on any terrain.
TerrainType GetTerrainForBuilding(BuildingType type);
/// In the order in which buildings are offered; a terrain without any has the settlement.
std::vector<BuildingType> GetBuildingsForTerrain(TerrainType terrain);
/// What the building's cell must hold; Count for nothing.
ResourceType RareResourceForBuilding(BuildingType type);
BuildingType BuildingForRareResource(ResourceType resource);

/// Shrines, towers and the castle stay where the map has them.
bool IsPermanentMapBuilding(BuildingType type);
bool IsPermanentMapBuilding(const GameEntity& cell);
/// Bandits and lost chests go when the player takes their cell.
bool IsClaimableBuilding(BuildingType type);
bool IsUpgradableBuilding(BuildingType type);

// None is no village.
bool HasNeutralVillageBuilding(const GameEntity* cell);
bool IsNeutralVillageCenter(const GameEntity* cell);
bool IsBuildingOwnedByPlayerOrNeutralVillage(const GameEntity& cell);
/// Whether the player's village centre is so near that its land is not given away any more.
bool IsFreeTerrainBlockedByVillage(Contexts& contexts, const GameEntity& cell);

/// The player's land cannot grow across it.
constexpr bool IsBlockerTerrain(TerrainType terrain) {
    return terrain == TerrainType::Ocean || terrain == TerrainType::Desert;
}
bool IsBlockerTerrain(const GameEntity& cell);

// Taps on a cell. None allows nothing.
bool IsResourceTapAllowed(const GameEntity* cell);
bool IsProductionBoostTapAllowed(const GameEntity* cell);
bool IsProductionCollectTapAllowed(const GameEntity* cell);

/// What a new player may use and has heard of.
void CreateInitialContentLockState(GameMetaStateContext& meta);

}  // namespace GameRules
}  // namespace game
