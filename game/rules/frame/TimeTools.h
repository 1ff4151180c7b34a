#pragma once
#include <optional>

#include "engine/time/DateTime.h"

namespace game {

class Contexts;
class GameMetaStateContext;

// The trusted clock, as most ask for it.

namespace ContextsExt {

/// None while the game has no trusted clock.
std::optional<engine::DateTimeOffset> GetCheckedTime(Contexts& contexts);
std::optional<engine::DateTimeOffset> GetCheckedTimeClamped(Contexts& contexts);
/// With what the developers' time skip has added; zero for a game that has not been saved.
engine::TimeSpan GetTotalTimeSinceSavegameStart(Contexts& contexts);

}  // namespace ContextsExt

namespace TimeTools {

bool TimeSystemAvailable(Contexts& contexts);
/// Asked only while the time system is available.
engine::DateTimeOffset CurrentTimeClampedIncludingDebugSkip(Contexts& contexts);

// What the developers' time skip has added since then.
engine::TimeSpan GetSkipTimeSinceReset(GameMetaStateContext& meta);
engine::TimeSpan GetSkipTimeSinceGameStart(GameMetaStateContext& meta);

}  // namespace TimeTools
}  // namespace game
