#pragma once
#include "game/content/TimedBoosts.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateEntity;

/// The boosts of this game: running ones, and boosters in the stash.
namespace TimedBoosts {

// One of an unknown kind lasts no time.
float BoostActiveTime(const GameEntity& boost);
float BoostCooldownTime(const GameEntity& boost);

/// How many edicts can run or cool down at a time.
int MaxAllowedBoostsExcludingAds(Contexts& contexts);

/// None when the item is no booster, or none any more.
const TimedBoostInfo* GetBoostInfoFromItem(const GameMetaStateEntity& item);

}  // namespace TimedBoosts
}  // namespace game
