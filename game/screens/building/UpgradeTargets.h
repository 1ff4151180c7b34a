#pragma once
#include <vector>

#include "game/lib/Enums.h"

namespace game {

struct SelectedGridCellBuildInfo;

/// To which levels a building may be raised at once.
namespace UpgradeTargets {

/// False once the last tier is behind, and for what has none.
bool HasNextTier(const SelectedGridCellBuildInfo& info);
/// Whether the upgrade on offer brings the next tier.
bool ReachesTier(const SelectedGridCellBuildInfo& info);

/// At most four numbers of levels, ascending: round levels, the next tier and the highest one that can be paid.
/// `payable` levels can be paid now.
std::vector<int> Choose(BuildingType type, int level, int payable, int maxLevel);

}  // namespace UpgradeTargets
}  // namespace game
