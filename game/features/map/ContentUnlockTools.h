#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameMetaStateContext;

/// Which buildings and terrains the player may use. Once unlocked, they stay so over all resets.
namespace ContentUnlockTools {

/// A building that is new to the player waits to be looked at in the build list.
void UnlockBuilding(Contexts& contexts, BuildingType type);
void UnlockTerrain(Contexts& contexts, TerrainType type);

// False as well in a game that keeps no such state.
bool IsUnlocked(GameMetaStateContext& meta, BuildingType type);
bool IsUnlocked(GameMetaStateContext& meta, TerrainType type);

}  // namespace ContentUnlockTools

/// Buildings that were unlocked and not yet looked at.
namespace ContentNotYetSeenStateExt {

bool IsBuildingUnlockAcknowledged(GameMetaStateContext& meta, BuildingType type);
void MarkBuildingUnlockForAcknowledge(GameMetaStateContext& meta, BuildingType type);

}  // namespace ContentNotYetSeenStateExt
}  // namespace game
