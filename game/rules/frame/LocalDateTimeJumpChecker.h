#pragma once
#include "engine/time/DateTime.h"

namespace game {

/// Notices that the game stood still while the device's clock went on: the window was minimised, the machine slept, or
/// somebody set the clock. Moments are compared, so the end of summer time hides no absence.
class LocalDateTimeJumpChecker {
public:
    /// Whether more than 9 seconds have passed since the last look; false before the first Reset.
    bool DidHaveTimeJump();
    /// A known stall is no jump.
    void IgnoreTimeJumpSeconds(float seconds);
    void Reset();

private:
    engine::DateTimeOffset lastDatetimeValue_;  // unset before the first Reset
};

}  // namespace game
