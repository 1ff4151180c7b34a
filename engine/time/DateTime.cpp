#include "engine/time/DateTime.h"

#include <chrono>
#include <cmath>
#include <limits>

namespace engine {
namespace {

using Days = std::chrono::days;
constexpr int64_t kTicksPerMinute = 60 * TimeSpan::kTicksPerSecond;
constexpr int64_t kTicksPerDay = 24 * 60 * kTicksPerMinute;
constexpr std::chrono::sys_days kFirstDay = std::chrono::year{1} / 1 / 1;
constexpr int64_t kUnixStartSeconds = -int64_t{kFirstDay.time_since_epoch().count()} * 86400;

}  // namespace

/// What no span can hold, such as infinity, becomes the longest one.
TimeSpan TimeSpan::FromSeconds(double seconds) {
    const double ticks = seconds * kTicksPerSecond;
    if (std::isnan(ticks)) return {};
    constexpr double kBeyond = 0x1p63;
    if (std::abs(ticks) >= kBeyond) {
        return {ticks > 0 ? std::numeric_limits<int64_t>::max() : -std::numeric_limits<int64_t>::max()};
    }
    return {std::llround(ticks)};
}

DateTimeOffset DateTimeOffset::FromUnixSeconds(int64_t seconds) {
    return {(seconds + kUnixStartSeconds) * TimeSpan::kTicksPerSecond, 0};
}

int64_t DateTimeOffset::ToUnixSeconds() const { return utcTicks / TimeSpan::kTicksPerSecond - kUnixStartSeconds; }

DateTimeOffset::Fields DateTimeOffset::Local() const {
    const int64_t local = utcTicks + offsetMinutes * kTicksPerMinute;
    const std::chrono::sys_days day = kFirstDay + Days(local / kTicksPerDay);
    const std::chrono::year_month_day date = day;
    const int64_t ticks = local % kTicksPerDay;
    const int seconds = static_cast<int>(ticks / TimeSpan::kTicksPerSecond);
    return {.year = static_cast<int>(date.year()),
            .month = static_cast<int>(static_cast<unsigned>(date.month())),
            .day = static_cast<int>(static_cast<unsigned>(date.day())),
            .hour = seconds / 3600,
            .minute = seconds / 60 % 60,
            .second = seconds % 60,
            .ticks = static_cast<int>(ticks % TimeSpan::kTicksPerSecond),
            .dayOfWeek = static_cast<int>(std::chrono::weekday(day).c_encoding())};
}

}  // namespace engine
