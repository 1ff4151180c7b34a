#pragma once
#include <vector>

#include "game/lib/Enums.h"

namespace game {

/// Where each kind of building stands.
namespace GameRules {

/// Count for what stands on any terrain.
TerrainType GetTerrainForBuilding(BuildingType type);
/// In the order in which buildings are offered; a terrain without any has the settlement.
std::vector<BuildingType> GetBuildingsForTerrain(TerrainType terrain);
/// What the building's cell must hold; Count for nothing.
ResourceType RareResourceForBuilding(BuildingType type);
BuildingType BuildingForRareResource(ResourceType resource);

/// Shrines, towers and the castle stay where the map has them.
bool IsPermanentMapBuilding(BuildingType type);
/// Bandits and lost chests go when the player takes their cell.
bool IsClaimableBuilding(BuildingType type);
bool IsUpgradableBuilding(BuildingType type);

/// The player's land cannot grow across it.
constexpr bool IsBlockerTerrain(TerrainType terrain) {
    return terrain == TerrainType::Ocean || terrain == TerrainType::Desert;
}

}  // namespace GameRules
}  // namespace game
