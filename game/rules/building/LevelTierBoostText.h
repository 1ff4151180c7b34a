#pragma once
#include <string>

#include "game/lib/Enums.h"

namespace game::LevelTierBoosts {

/// What the tier that is reached at this level brings, in a few words.
std::string GetLevelTierBoostText(BuildingType type, int level);

}  // namespace game::LevelTierBoosts
