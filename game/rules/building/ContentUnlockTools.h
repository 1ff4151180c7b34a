#pragma once
#include "game/lib/Enums.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;
class GameMetaStateContext;
struct ContentLockState;

/// Which buildings and terrains the player may use. Once unlocked, they stay so over all resets.
namespace ContentUnlockTools {

/// A building that is new to the player waits to be looked at in the build list.
void UnlockBuilding(Contexts& contexts, BuildingType type);
void UnlockTerrain(Contexts& contexts, TerrainType type);

// False as well in a game that keeps no such state.
bool IsUnlocked(GameMetaStateContext& meta, BuildingType type);
bool IsUnlocked(GameMetaStateContext& meta, TerrainType type);

}  // namespace ContentUnlockTools

/// What the player has heard of.
namespace ContentLockStateExt {

// A building without an entry is younger than the state. To ask for its lock is an error.
bool IsBuildingKnown(const ContentLockState& state, BuildingType type);
bool IsBuildingHidden(const ContentLockState& state, BuildingType type);
ContentLock GetState(const ContentLockState& state, BuildingType type);

}  // namespace ContentLockStateExt

/// Buildings that were unlocked and not yet looked at.
namespace ContentNotYetSeenStateExt {

/// A new one is not kept.
OrderedMap<BuildingType, bool> GetOrInitContentNotYetSeenState(GameMetaStateContext& meta);

bool IsBuildingUnlockAcknowledged(GameMetaStateContext& meta, BuildingType type);
void MarkBuildingUnlockForAcknowledge(GameMetaStateContext& meta, BuildingType type);

}  // namespace ContentNotYetSeenStateExt

namespace CastleUnlocks {

/// Lets the player use the buildings and terrains of all castle levels up to this one.
void ProcessCastleUnlocks(Contexts& contexts, int level);

}  // namespace CastleUnlocks
}  // namespace game
