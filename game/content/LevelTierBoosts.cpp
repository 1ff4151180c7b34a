/*
 * Answers questions about tiers by searching ascending lists of levels: the castle's unlocks, or
 * one of three fixed tables. The number of tiers reached at a level is also the index of the next
 * tier, and one less is the index of the last one reached; the other lookups build on that.
 */
#include "game/content/LevelTierBoosts.h"

#include <algorithm>
#include <limits>
#include <span>

#include "game/content/CastleUnlocks.h"

namespace game {

namespace {

// These tables must stay in ascending order, since they are searched by bisection.
constexpr int kTiers[] = {10,   25,   50,   100,  200,  300,  400,  500,  750,  1000, 1100,
                          1200, 1300, 1400, 1500, 1600, 1700, 1800, 1900, 2000, 8000, 10000};
constexpr int kUniversityTiers[] = {10, 20, 30, 40, 50, 60, 70, 80, 90, 100};
constexpr int kVillageCenterTiers[] = {5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70, 75, 80, 85, 90, 95, 100};

bool IsSchool(BuildingType type) { return type == BuildingType::University || type == BuildingType::Academy; }

std::span<const int> TiersOf(BuildingType type) {
    if (IsSchool(type)) return kUniversityTiers;
    if (type == BuildingType::VillageCenter) return kVillageCenterTiers;
    return kTiers;
}

}  // namespace

int LevelTierBoosts::GetNumberOfLevelTierBoosts(BuildingType type, int level) {
    if (type == BuildingType::Castle) {
        const auto& unlocks = CastleUnlocks::Unlocks();
        // Finds the first unlock above the level, so an unlock at exactly this level counts as
        // reached.
        const auto above = std::ranges::upper_bound(unlocks, level, {}, &CastleUnlocks::Unlock::Level);
        return static_cast<int>(above - unlocks.begin());
    }
    const auto tiers = TiersOf(type);
    // For a building with the general table, level 24 gives 1 and level 25 gives 2.
    return static_cast<int>(std::ranges::upper_bound(tiers, level) - tiers.begin());
}

// The negative check must precede the cast, which would turn -1 into a huge index. The list must
// not be empty, as `size() - 1` would wrap around.
int LevelTierBoosts::GetLevelOfLevelTierBoost(BuildingType type, int tier) {
    if (tier < 0) return 1;
    const auto place = static_cast<size_t>(tier);
    if (type == BuildingType::Castle) {
        const auto& unlocks = CastleUnlocks::Unlocks();
        return unlocks[std::min(place, unlocks.size() - 1)].Level;
    }
    const auto tiers = TiersOf(type);
    return tiers[std::min(place, tiers.size() - 1)];
}

// With the general table, level 30 has 2 tiers, and index 2 is level 50. At 10000 all 22 are
// reached, and the index is held at the last, so the answer is 10000 again.
int LevelTierBoosts::GetNextLevelTierBoostLevel(BuildingType type, int level) {
    const bool isComplete = type == BuildingType::Castle && level >= CastleUnlocks::LastUnlockLevel();
    if (isComplete || type == BuildingType::TradingPost) return std::numeric_limits<int>::max();
    return GetLevelOfLevelTierBoost(type, GetNumberOfLevelTierBoosts(type, level));
}

int LevelTierBoosts::GetLastLevelTierBoostLevel(BuildingType type, int level) {
    if (type == BuildingType::Castle) return CastleUnlocks::GetLastUnlockLevel(level);
    const int reached = GetNumberOfLevelTierBoosts(type, level);
    // Level 60 has 3 tiers in the general table, so index 2 gives 50; level 9 has none and gives
    // 0.
    return reached == 0 ? 0 : GetLevelOfLevelTierBoost(type, reached - 1);
}

float LevelTierBoosts::GetBoostTierCostMultiplier(BuildingType type) {
    if (type == BuildingType::Castle) return 1;
    return IsSchool(type) || type == BuildingType::VillageCenter ? 100 : 5.4f;
}

}  // namespace game
