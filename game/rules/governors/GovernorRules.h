#pragma once
#include "game/content/Advancement.h"
#include "game/lib/OrderedMap.h"

namespace game {

class GameMetaStateEntity;
struct GovernorTraits;

/// What a trait is worth after a roll: between its bounds, in hundredths.
float ToTraitRoll(double roll, float min, float max);
/// Where between its bounds a governor's trait was rolled, from 0 to 1; 0 for a trait that he does not have.
float GetTraitRollPercent(const GovernorTraits& traits, const std::string& traitId);

/// What a list has for a level, which begins at 1. Levels come from saves: those beyond it count as the last.
float AtLevel(const std::vector<float>& byLevel, int level);

namespace GovernorTraitsExt {

/// The same traits, and each roll as good as the same.
bool RollCompare(const OrderedMap<std::string, float>& rolls, const OrderedMap<std::string, float>& others);
/// With their degrees.
bool Equals(const GovernorTraits& traits, const GovernorTraits& other);

}  // namespace GovernorTraitsExt

namespace BalanceTools {

/// Of his next level.
ResourceList GovernorLevelupCost(const GameMetaStateEntity& governor);

}  // namespace BalanceTools
}  // namespace game
