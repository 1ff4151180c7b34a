#include "game/lib/TimeSpanExt.h"

#include <optional>
#include <stdexcept>

#include "game/lib/Localisation.h"
#include "game/lib/NumberFormat.h"
#include "game/lib/StringExt.h"
#include "game/lib/Text.h"

namespace game {

using engine::TimeSpan;

namespace {

constexpr double kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour, kYear = 365 * kDay;

/// The names of year, day, hour, minute and second in the current language.
struct UnitNames {
    std::string year, day, hour, minute, second;

    explicit UnitNames(std::string_view term) {
        const Localisation& texts = Localisation::Main();
        const std::string* names = texts.Translation(term);
        if (!names) names = texts.Source(term);
        const auto parts = StringExt::Split(names ? std::string_view(*names) : "", ",");
        if (parts.size() != 5) throw std::runtime_error(std::string(term) + " needs five units");
        size_t i = 0;
        for (std::string* name : {&year, &day, &hour, &minute, &second}) *name = StringExt::Trim(parts[i++]);
    }
};

struct Units {
    UnitNames brief{"Label/TimeUnitsShort"}, full{"Label/TimeUnits"};
};

const Units& CurrentUnits() {
    static std::optional<Units> units;
    static const engine::Subscription languageChanges =
        Localisation::Main().onLanguageChanged.Subscribe([] { units.reset(); });
    if (!units) units.emplace();
    return *units;
}

struct Clock {
    int64_t days;
    std::string hour, minute, second;

    explicit Clock(TimeSpan duration) {
        const int64_t seconds = duration.ticks / TimeSpan::kTicksPerSecond;
        const auto twoDigits = [](int64_t value) { return Format("{0:00}", value); };
        const UnitNames& unit = CurrentUnits().brief;
        days = seconds / 86400;
        hour = twoDigits(seconds / 3600 % 24) + unit.hour;
        minute = twoDigits(seconds / 60 % 60) + unit.minute;
        second = twoDigits(seconds % 60) + unit.second;
    }
};

std::string DaysText(const Clock& clock) { return std::to_string(clock.days) + CurrentUnits().brief.day; }

std::string SingleUnit(double seconds, double daysFrom, const UnitNames& unit, std::string_view gap,
                       std::string_view below100, std::string_view from100) {
    const auto text = [&](double value, std::string_view pattern, const std::string& name) {
        return FormatNumber(value, pattern).append(gap).append(name);
    };
    if (seconds >= kYear) return text(seconds / kYear, "0.0", unit.year);
    if (seconds >= daysFrom * kDay) return text(seconds / kDay, ".#", unit.day);
    if (seconds >= 1.5 * kHour) return text(seconds / kHour, ".#", unit.hour);
    if (seconds >= 2 * kMinute) return text(seconds / kMinute, ".#", unit.minute);
    return text(seconds, seconds < 100 ? below100 : from100, unit.second);
}

}  // namespace

std::string TimeSpanExtension::ToNiceTimeString(TimeSpan duration) {
    const Clock clock(duration);
    if (clock.days >= 1) return DaysText(clock) + " " + clock.hour + " " + clock.minute;
    if (duration.TotalSeconds() >= kHour) return clock.hour + " " + clock.minute;
    return clock.minute + " " + clock.second;
}

std::string TimeSpanExtension::ToNiceTimeStringHms(TimeSpan duration) {
    const Clock clock(duration);
    const bool showsSeconds = clock.days < 1 && duration.TotalSeconds() >= kHour;
    return ToNiceTimeString(duration) + (showsSeconds ? " " + clock.second : "");
}

std::string TimeSpanExtension::ToNiceShortTimeString(TimeSpan duration) {
    const double seconds = duration.TotalSeconds();
    if (seconds >= kYear) return FormatNumber(seconds / kYear, "0.0") + CurrentUnits().brief.year;
    if (seconds < kDay) return ToNiceTimeString(duration);
    const Clock clock(duration);
    return DaysText(clock) + " " + clock.hour;
}

TimeSpan TimeSpanExtension::ToSafeTimeSpanClampedToAYear(double seconds) {
    return TimeSpan::FromSeconds(seconds <= AYearInSeconds ? seconds : AYearInSeconds + 100);
}

std::string TimeSpanExtension::ToNiceShortTimeStringClampedToYear(double seconds) {
    const TimeSpan duration = ToSafeTimeSpanClampedToAYear(seconds);
    if (duration.TotalSeconds() >= kYear) return "1" + CurrentUnits().brief.year + "+";
    return ToNiceShortTimeString(duration);
}

std::string TimeSpanExtension::ToSingleUnitTimeString(TimeSpan duration, DaysFrom daysFrom) {
    return SingleUnit(duration.TotalSeconds(), daysFrom == DaysFrom::One ? 1 : 1.5, CurrentUnits().brief, "", ".#",
                      "#");
}

std::string TimeSpanExtension::ToSingleUnitTimeStringLong(TimeSpan duration) {
    // Whole seconds while there are few of them, decimals from 100 on: the other way round than in the short form.
    return SingleUnit(duration.TotalSeconds(), 1.5, CurrentUnits().full, " ", "#", ".#");
}

void TimeSpanExtension::AppendEtaString(std::string& text, double seconds, bool withPrefix,
                                        std::string (*timeText)(TimeSpan)) {
    if (withPrefix) text += T("Label/ETA") + ": ";
    text += seconds <= AYearInSeconds ? timeText(TimeSpan::FromSeconds(seconds)) : ">1 " + T("Label/Year");
}

}  // namespace game
