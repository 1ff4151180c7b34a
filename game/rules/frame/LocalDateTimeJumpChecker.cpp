#include "game/rules/frame/LocalDateTimeJumpChecker.h"

#include <utility>

#include "engine/time/Clock.h"

namespace game {
namespace {
constexpr float MIN_TIME_JUMP_THRESHOLD_FOR_TRIGGERING_IDLE_REWARD_CALCULATION_SECONDS = 9;
constexpr engine::DateTimeOffset kUnset;
}  // namespace

bool LocalDateTimeJumpChecker::DidHaveTimeJump() {
    if (lastDatetimeValue_ == kUnset) return false;
    const engine::DateTimeOffset now = engine::Clock::Main().Now();
    const auto passed = static_cast<float>((now - std::exchange(lastDatetimeValue_, now)).TotalSeconds());
    return passed > MIN_TIME_JUMP_THRESHOLD_FOR_TRIGGERING_IDLE_REWARD_CALCULATION_SECONDS;
}

void LocalDateTimeJumpChecker::IgnoreTimeJumpSeconds(float seconds) {
    if (lastDatetimeValue_ == kUnset) return;
    lastDatetimeValue_ = lastDatetimeValue_ + engine::TimeSpan::FromSeconds(seconds);
}

void LocalDateTimeJumpChecker::Reset() { lastDatetimeValue_ = engine::Clock::Main().Now(); }

}  // namespace game
