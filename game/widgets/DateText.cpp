#include "game/widgets/DateText.h"

#include "engine/time/Clock.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

namespace game {

std::string DateText(engine::DateTimeOffset time) {
    const auto at = time.Local();
    if (Localisation::Main().Current().code != "en") {
        return Format("{0}.{1}.{2} {3}:{4:00}", at.day, at.month, at.year, at.hour, at.minute);
    }
    return Format("{0}/{1}/{2} {3}:{4:00} {5}", at.month, at.day, at.year, (at.hour + 11) % 12 + 1, at.minute,
                  at.hour < 12 ? "AM" : "PM");
}

std::string LocalDateText(engine::DateTimeOffset time) {
    time.offsetMinutes = engine::Clock::Main().Now().offsetMinutes;
    return DateText(time);
}

}  // namespace game
