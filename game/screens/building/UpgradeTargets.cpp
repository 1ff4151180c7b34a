#include "game/screens/building/UpgradeTargets.h"

#include <algorithm>
#include <limits>

#include "game/content/LevelTierBoosts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/MathTools.h"

namespace game {
namespace {

constexpr int kNever = std::numeric_limits<int>::max();

/// Levels to go to the next round one.
struct Interval {
    int step, rounding;
};
constexpr Interval kSmall[] = {{5, 5}, {5, 10}, {10, 10}, {25, 25}};
constexpr Interval kLarge[] = {{50, 50}, {100, 100}, {200, 100}, {300, 100}, {400, 100}};

/// The highest tier up to `reach`. It is the next one when that is out of reach, and when all are within it.
int HighestTier(BuildingType type, int next, int reach) {
    if (next == kNever) return next;
    int highest = next;
    for (int step = 0; step < 50; ++step) {
        const int tier = LevelTierBoosts::GetNextLevelTierBoostLevel(type, highest + 1);
        if (tier > reach) return highest;
        highest = tier;
    }
    return next;
}

/// Which of more than four is the least useful: first what lies beyond the next tier and cannot be paid, then the
/// smallest steps.
size_t LeastUseful(const std::vector<int>& steps, int level, int payable, int next, int highest) {
    const size_t last = steps.size() - 1;
    const int lastLevel = level + steps[last];
    if (steps[last] > payable) {
        if (lastLevel != next) return last;
        if (steps[last - 1] > payable) return last - 1;
    }
    return lastLevel > next && lastLevel != highest ? last : 0;
}

}  // namespace

bool UpgradeTargets::HasNextTier(const SelectedGridCellBuildInfo& info) {
    return info.NextBoostLevel > info.Level && info.NextBoostLevel != kNever;
}

bool UpgradeTargets::ReachesTier(const SelectedGridCellBuildInfo& info) {
    return HasNextTier(info) && info.NextLevel >= info.NextBoostLevel;
}

std::vector<int> UpgradeTargets::Choose(BuildingType type, int level, int payable, int maxLevel) {
    std::vector<int> steps;
    const auto add = [&](int target) {
        if (target > level && target <= maxLevel && target != kNever) steps.push_back(target - level);
    };
    const auto addRound = [&](const Interval& interval) {
        add(static_cast<int>(MathTools::Round(level + interval.step, interval.rounding)));
    };
    if (payable < 400) std::ranges::for_each(kSmall, addRound);
    std::ranges::for_each(kLarge, addRound);
    const int next = LevelTierBoosts::GetNextLevelTierBoostLevel(type, level);
    const int highest = HighestTier(type, next, std::min(level + payable, maxLevel));
    add(next);
    add(highest);

    std::ranges::sort(steps);
    steps.erase(std::ranges::unique(steps).begin(), steps.end());
    while (steps.size() > 4)
        steps.erase(steps.begin() + static_cast<std::ptrdiff_t>(LeastUseful(steps, level, payable, next, highest)));
    return steps;
}

}  // namespace game
