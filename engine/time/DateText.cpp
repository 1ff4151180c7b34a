#include "engine/time/DateText.h"

#include <charconv>
#include <chrono>
#include <cstdio>
#include <limits>

namespace engine {
namespace {

constexpr int64_t kTicksPerMinute = 60 * TimeSpan::kTicksPerSecond;
constexpr int64_t kTicksPerDay = 24 * 60 * kTicksPerMinute;
constexpr int64_t kDaysTo1970 = 719162;  // from 0001-01-01
constexpr int kMostHoursOfOffset = 14;

/// Takes a text apart from the front. Once a step has failed, all following ones fail too.
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    bool Take(char c) {
        if (!ok_ || !text_.starts_with(c)) return false;
        text_.remove_prefix(1);
        return true;
    }
    void Expect(char c) { ok_ = Take(c); }
    /// A number of so many digits, up to `most`.
    int64_t Number(size_t fewest, size_t most, int64_t limit) {
        int64_t number = 0;
        const std::string_view digits = text_.substr(0, text_.find_first_not_of("0123456789"));
        ok_ = ok_ && digits.size() >= fewest && digits.size() <= most;
        if (ok_) std::from_chars(digits.data(), digits.data() + digits.size(), number);
        ok_ = ok_ && number <= limit;
        text_.remove_prefix(digits.size());
        return ok_ ? number : 0;
    }
    /// ".25" as ticks; 0 when there is none. Digits below a tick are dropped.
    int64_t Fraction() {
        if (!Take('.')) return 0;
        int64_t ticks = 0, unit = TimeSpan::kTicksPerSecond;
        for (; !text_.empty() && text_[0] >= '0' && text_[0] <= '9'; text_.remove_prefix(1)) {
            unit /= 10;
            ticks += unit * (text_[0] - '0');
        }
        return ticks;
    }
    bool IsAtEnd() const { return text_.empty(); }
    bool IsDone() const { return ok_ && text_.empty(); }
    std::string_view Rest() const { return text_; }

private:
    std::string_view text_;
    bool ok_ = true;
};

}  // namespace

std::string ToText(DateTimeOffset time) {
    constexpr int64_t kEnd = (kDaysTo1970 + 2932897) * kTicksPerDay;  // of the year 9999
    const auto isInRange = [](int64_t ticks) { return ticks >= 0 && ticks < kEnd; };
    if (!isInRange(time.utcTicks)) time = {time.utcTicks < 0 ? 0 : kEnd - 1, 0};
    const bool isNowhere = std::abs(time.offsetMinutes / 60) > kMostHoursOfOffset;  // from a slip of the pen in TZ
    if (isNowhere || !isInRange(time.utcTicks + time.offsetMinutes * kTicksPerMinute)) time.offsetMinutes = 0;
    const DateTimeOffset::Fields local = time.Local();
    const int offset = std::abs(time.offsetMinutes);
    char text[64];
    std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d.%07d%c%02d:%02d", local.year, local.month,
                  local.day, local.hour, local.minute, local.second, local.ticks, time.offsetMinutes < 0 ? '-' : '+',
                  offset / 60, offset % 60);
    return text;
}

std::optional<DateTimeOffset> ParseDateTime(std::string_view text) {
    Reader reader(text);
    const auto year = static_cast<int>(reader.Number(4, 4, 9999));
    reader.Expect('-');
    const auto month = static_cast<unsigned>(reader.Number(1, 2, 12));
    reader.Expect('-');
    const auto day = static_cast<unsigned>(reader.Number(1, 2, 31));
    const std::chrono::year_month_day date{std::chrono::year{year}, std::chrono::month{month}, std::chrono::day{day}};
    if (year < 1 || !date.ok()) return std::nullopt;
    int64_t ticks = (std::chrono::sys_days{date}.time_since_epoch().count() + kDaysTo1970) * kTicksPerDay;

    if (!reader.IsAtEnd()) {
        if (!reader.Take('T')) reader.Expect(' ');
        ticks += reader.Number(1, 2, 23) * 60 * kTicksPerMinute;
        reader.Expect(':');
        ticks += reader.Number(2, 2, 59) * kTicksPerMinute;
        if (reader.Take(':')) ticks += reader.Number(2, 2, 59) * TimeSpan::kTicksPerSecond + reader.Fraction();
    }
    int64_t offset = 0;
    if (!reader.Take('Z') && !reader.IsAtEnd()) {
        const bool west = reader.Take('-');
        if (!west) reader.Expect('+');
        offset = reader.Number(2, 2, kMostHoursOfOffset) * 60;
        reader.Take(':');
        offset += reader.Number(2, 2, 59);
        if (west) offset = -offset;
    }
    const int64_t utcTicks = ticks - offset * kTicksPerMinute;
    if (!reader.IsDone() || utcTicks < 0) return std::nullopt;
    return DateTimeOffset{utcTicks, static_cast<int16_t>(offset)};
}

std::string ToText(TimeSpan span) {
    const uint64_t ticks = span.ticks < 0 ? 0 - static_cast<uint64_t>(span.ticks) : static_cast<uint64_t>(span.ticks);
    const uint64_t days = ticks / kTicksPerDay, seconds = ticks % kTicksPerDay / TimeSpan::kTicksPerSecond;
    const auto rest = static_cast<int>(ticks % TimeSpan::kTicksPerSecond);
    std::string text = span.ticks < 0 ? "-" : "";
    if (days > 0) text += std::to_string(days) + '.';
    char clock[32];
    const auto part = [&](uint64_t value) { return static_cast<int>(value); };
    std::snprintf(clock, sizeof clock, "%02d:%02d:%02d", part(seconds / 3600), part(seconds / 60 % 60),
                  part(seconds % 60));
    text += clock;
    if (rest > 0) {
        std::snprintf(clock, sizeof clock, ".%07d", rest);
        text += clock;
    }
    return text;
}

std::optional<TimeSpan> ParseTimeSpan(std::string_view text) {
    Reader reader(text);
    const bool negative = reader.Take('-');
    uint64_t ticks = 0;
    if (const size_t point = reader.Rest().find('.'); point < reader.Rest().find(':')) {
        ticks = reader.Number(1, 8, 10'675'199) * kTicksPerDay;
        reader.Expect('.');
    }
    ticks += reader.Number(1, 2, 23) * 60 * kTicksPerMinute;
    reader.Expect(':');
    ticks += reader.Number(2, 2, 59) * kTicksPerMinute;
    reader.Expect(':');
    ticks += reader.Number(2, 2, 59) * TimeSpan::kTicksPerSecond + reader.Fraction();
    const uint64_t most = static_cast<uint64_t>(std::numeric_limits<int64_t>::max()) + negative;
    if (!reader.IsDone() || ticks > most) return std::nullopt;
    return TimeSpan{static_cast<int64_t>(negative ? 0 - ticks : ticks)};
}

}  // namespace engine
