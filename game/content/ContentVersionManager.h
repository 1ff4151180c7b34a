#pragma once

namespace game {

class Contexts;

/// Which version of the content a game plays with. A save keeps its version until the next prestige reset, so that its
/// rules do not change within a run. A negative version is an experiment's.
namespace ContentVersionManager {

inline constexpr int LATEST_CONTENT_VERSION = 25;
inline constexpr int LATEST_CONTENT_VERSION_DATA = 25;
inline constexpr int LATEST_SHOP_ITEM_VERSION = 18;
inline constexpr int FIRST_CONTENT_VERSION_STRICTER_DAILY_REWARD_CHECK = 22;
inline constexpr int CONTENT_VERSION_WHERE_MAP6_AND_ASSORTED_BUILDINGS_ADDED = 22;
inline constexpr int CONTENT_VERSION_DAILY_REWARD_SEED_BASED_ON_DAILY_REWARD_AMOUNT = 24;
inline constexpr int CONTENT_VERSION_ALLOW_GOVERNOR_USERTIME_SHIFT = 25;
inline constexpr int BALANCE_B_VERSION = -9;

/// The version whose file holds a version's data.
constexpr int MapBdataVersionToDifferentContentVersionFile(int version) {
    if (version >= 19 && version <= 21) return 18;
    if (version == 23 || version == 24) return 22;
    return version;
}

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
