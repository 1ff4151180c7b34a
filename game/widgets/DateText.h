#pragma once
#include <string>

#include "engine/time/DateTime.h"

namespace game {

/// "12/22/2026 6:12 PM", as the player's language writes it, at the time's own offset.
std::string DateText(engine::DateTimeOffset time);
std::string DayText(engine::DateTimeOffset time);
std::string ClockText(engine::DateTimeOffset time);
/// At the place where the device is.
engine::DateTimeOffset AtDevice(engine::DateTimeOffset time);
std::string LocalDateText(engine::DateTimeOffset time);

}  // namespace game
