#pragma once
#include <cstdint>
#include <string>

#include "engine/time/DateTime.h"

/// Durations in the player's language; none of them negative. Main thread only.
namespace game::TimeSpanExtension {

inline constexpr int64_t AYearInSeconds = 31'536'000;

/// The two greatest units that count: "3d 04h 05m", "04h 05m", "01m 05s".
std::string ToNiceTimeString(engine::TimeSpan duration);
/// With seconds below a day: "04h 05m 09s".
std::string ToNiceTimeStringHms(engine::TimeSpan duration);
/// "1.1y", "3d 04h", "04h 05m", "01m 05s"
std::string ToNiceShortTimeString(engine::TimeSpan duration);
/// The same, with "1y+" for a year and more.
std::string ToNiceShortTimeStringClampedToYear(double seconds);
/// A little over a year for everything above one: a duration has no room for "never".
engine::TimeSpan ToSafeTimeSpanClampedToAYear(double seconds);

/// From how many days on a single unit is days: "28.8h" or "1.2d".
enum class DaysFrom { OneAndAHalf, One };
/// "2.5m"
std::string ToSingleUnitTimeString(engine::TimeSpan duration, DaysFrom daysFrom = DaysFrom::OneAndAHalf);
/// "2.5 minutes"
std::string ToSingleUnitTimeStringLong(engine::TimeSpan duration);

/// "ETA: 04h 05m", or "ETA: >1 year"
void AppendEtaString(std::string& text, double seconds, bool withPrefix,
                     std::string (*timeText)(engine::TimeSpan) = ToNiceTimeString);

}  // namespace game::TimeSpanExtension
