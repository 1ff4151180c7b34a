#include "game/widgets/DateText.h"

#include "engine/time/Clock.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

namespace game {

std::string DateText(engine::DateTimeOffset time) { return DayText(time) + " " + ClockText(time); }

std::string DayText(engine::DateTimeOffset time) {
    const auto at = time.Local();
    return Format(Localisation::Main().CurrentGrammar().date, at.day, at.month, at.year);
}

std::string ClockText(engine::DateTimeOffset time) {
    const auto at = time.Local();
    if (!Localisation::Main().CurrentGrammar().hasTwelveHours) return Format("{0}:{1:00}", at.hour, at.minute);
    return Format("{0}:{1:00} {2}", (at.hour + 11) % 12 + 1, at.minute, at.hour < 12 ? "AM" : "PM");
}

engine::DateTimeOffset AtDevice(engine::DateTimeOffset time) {
    time.offsetMinutes = engine::Clock::Main().Now().offsetMinutes;
    return time;
}

std::string LocalDateText(engine::DateTimeOffset time) { return DateText(AtDevice(time)); }

}  // namespace game
