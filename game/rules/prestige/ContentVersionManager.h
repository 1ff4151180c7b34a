#pragma once
#include "game/content/ContentVersions.h"

namespace game {

class Contexts;

/// Which version of the content a game plays with. A save keeps its version until the next prestige reset, so that its
/// rules do not change within a run. A negative version is an experiment's.
namespace ContentVersionManager {

// The save's version changes only when the data could be loaded.
/// For a reset.
void SwitchToLatestContentVersion(Contexts& contexts);
/// After a save is loaded: to a version that changes no rule.
void SwitchToLatestUncriticalContentVersion(Contexts& contexts);
/// Before a save is applied. When its version cannot be had, the save moves to the latest one.
void SwitchToPersistedContentVersion(Contexts& contexts);
void SwitchToBalanceBVersion(Contexts& contexts);
/// For a new world.
void PersistCurrentlyLoadedContentVersion(Contexts& contexts);

/// Before a reset leaves an old version: takes back research that was once too cheap.
void ApplyRebalanceIfApplicable(Contexts& contexts);

}  // namespace ContentVersionManager

namespace MapUnlockInfoData {

/// Whether the active version of the content is too old for the map, so that the player must reset first.
bool DoesMapRequireResetToBecomeAvailable(Contexts& contexts, int mapId);

}  // namespace MapUnlockInfoData
}  // namespace game
