#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/time/DateTime.h"

namespace engine {

/// "2025-03-01T17:05:00.0000000+01:00"
std::string ToText(DateTimeOffset time);
/// Seconds, their fraction and the offset may be missing; "Z" is an offset too. Without one the time is UTC.
std::optional<DateTimeOffset> ParseDateTime(std::string_view text);

/// "[-][d.]hh:mm:ss[.fffffff]"
std::string ToText(TimeSpan span);
std::optional<TimeSpan> ParseTimeSpan(std::string_view text);

}  // namespace engine
