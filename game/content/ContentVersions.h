#pragma once

/// The versions of the content: the newest ones, what began with which, and where their data lie. A save plays by the
/// rules of its own version until the next reset.
namespace game::ContentVersionManager {

inline constexpr int LATEST_CONTENT_VERSION = 25;
inline constexpr int LATEST_CONTENT_VERSION_DATA = 25;
inline constexpr int BALANCE_B_VERSION = -9;  // an experiment's

/// With governors, who live there. `BalanceData::HasVillages` asks for it.
inline constexpr int FIRST_CONTENT_VERSION_WITH_VILLAGES = 15;
/// Villages ask for goods.
inline constexpr int FIRST_CONTENT_VERSION_WITH_VILLAGE_DEMANDS = 16;
/// A chest keeps the version that it is opened with, and no seed follows from its place in the log any more.
inline constexpr int FIRST_CONTENT_VERSION_WITH_TAGGED_CHESTS = 17;
/// Chests hold tools for governors, and are counted until one must hold an upgrade.
inline constexpr int LATEST_SHOP_ITEM_VERSION = 18;
/// It is also the oldest version whose data the game still has.
inline constexpr int FIRST_CONTENT_VERSION_WITH_CHECKSUM = 18;
/// Research that opened a terrain goes on, for free tiles.
inline constexpr int FIRST_CONTENT_VERSION_WITH_FREE_TILES = 18;
inline constexpr int FIRST_CONTENT_VERSION_WITH_TAGGED_DAILY_CHESTS = 19;
inline constexpr int FIRST_CONTENT_VERSION_WITH_SEEDS_FROM_SAVE_START = 19;
inline constexpr int FIRST_CONTENT_VERSION_WITH_EXPERIMENTS = 20;
inline constexpr int FIRST_CONTENT_VERSION_WITH_REBALANCED_BOOKBINDER = 20;
inline constexpr int FIRST_CONTENT_VERSION_WITH_ADJACENCY_RESEARCH = 21;
/// A tool for all traits of a governor rolls them in the order of their ids.
inline constexpr int FIRST_CONTENT_VERSION_WITH_SORTED_REROLLS = 21;
inline constexpr int LAST_CONTENT_VERSION_WITH_CASTLE_COST_EXPERIMENT = 21;
inline constexpr int FIRST_CONTENT_VERSION_STRICTER_DAILY_REWARD_CHECK = 22;
inline constexpr int CONTENT_VERSION_WHERE_MAP6_AND_ASSORTED_BUILDINGS_ADDED = 22;
inline constexpr int CONTENT_VERSION_DAILY_REWARD_SEED_BASED_ON_DAILY_REWARD_AMOUNT = 24;
inline constexpr int CONTENT_VERSION_ALLOW_GOVERNOR_USERTIME_SHIFT = 25;

/// The version whose file holds a version's data.
constexpr int MapBdataVersionToDifferentContentVersionFile(int version) {
    if (version >= 19 && version <= 21) return 18;
    if (version == 23 || version == 24) return 22;
    return version;
}
constexpr bool HasOwnFile(int version) { return MapBdataVersionToDifferentContentVersionFile(version) == version; }

}  // namespace game::ContentVersionManager
