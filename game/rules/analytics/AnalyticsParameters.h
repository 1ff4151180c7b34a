#pragma once
#include <string>

#include "game/lib/Analytics.h"

namespace game {

class Contexts;

/// What many events tell of the state of the game.
namespace AnalyticsParameters {

/// How far the player has come, on which map and with which save.
Analytics::Parameters CreateStateParams(Contexts& contexts);

/// The backend's name for the save; empty without one.
std::string SaveId();

/// The multipliers that were bought for good: "D0|FP_1.1|MP_1|SP_1|FT_1|MT_1|ST_1".
std::string EncodePermaBoosts(Contexts& contexts);

/// A number with all its digits, since services keep too few of them.
std::string ToText(double value);

}  // namespace AnalyticsParameters
}  // namespace game
