#pragma once
#include "game/content/Advancement.h"

namespace game {

class GameMetaStateEntity;
struct GovernorTraits;

/// Where between its bounds a governor's trait was rolled, from 0 to 1; 0 for a trait that he does not have.
float GetTraitRollPercent(const GovernorTraits& traits, const std::string& traitId);

namespace BalanceTools {

/// Of his next level.
ResourceList GovernorLevelupCost(const GameMetaStateEntity& governor);

}  // namespace BalanceTools
}  // namespace game
