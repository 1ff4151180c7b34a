#pragma once
#include <compare>
#include <cstdint>
#include <string>

namespace engine {

/// A duration in ticks of 100 nanoseconds.
struct TimeSpan {
    static constexpr int64_t kTicksPerSecond = 10'000'000;
    int64_t ticks = 0;

    static TimeSpan FromSeconds(double seconds);
    double TotalSeconds() const { return static_cast<double>(ticks) / kTicksPerSecond; }
    friend auto operator<=>(const TimeSpan&, const TimeSpan&) = default;
    friend TimeSpan operator+(TimeSpan a, TimeSpan b) { return {a.ticks + b.ticks}; }
    friend TimeSpan operator-(TimeSpan a, TimeSpan b) { return {a.ticks - b.ticks}; }
};

/// A moment with the offset of the place where it was taken. Compared as moments; the default value, 0001-01-01,
/// means "unset" everywhere.
struct DateTimeOffset {
    int64_t utcTicks = 0;  // since 0001-01-01 00:00 UTC
    int16_t offsetMinutes = 0;

    static DateTimeOffset FromUnixSeconds(int64_t seconds);
    int64_t ToUnixSeconds() const;

    struct Fields {
        int year, month, day, hour, minute, second, ticks;  // ticks: the part below a second
        int dayOfWeek;                                      // 0 is Sunday
    };
    /// Date and clock at the place's own offset.
    Fields Local() const;

    friend bool operator==(DateTimeOffset a, DateTimeOffset b) { return a.utcTicks == b.utcTicks; }
    friend auto operator<=>(DateTimeOffset a, DateTimeOffset b) { return a.utcTicks <=> b.utcTicks; }
    friend TimeSpan operator-(DateTimeOffset a, DateTimeOffset b) { return {a.utcTicks - b.utcTicks}; }
    friend DateTimeOffset operator+(DateTimeOffset a, TimeSpan b) { return {a.utcTicks + b.ticks, a.offsetMinutes}; }
    friend DateTimeOffset operator-(DateTimeOffset a, TimeSpan b) { return {a.utcTicks - b.ticks, a.offsetMinutes}; }
};

}  // namespace engine
