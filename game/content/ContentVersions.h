#pragma once

/// Content versions that rules ask for, and where their data lies.
namespace game::ContentVersionManager {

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

}  // namespace game::ContentVersionManager
