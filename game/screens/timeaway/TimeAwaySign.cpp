#include "game/screens/timeaway/TimeAwaySign.h"

#include "engine/Frame.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/lib/Text.h"

namespace game {

void TimeAwaySign::ShowIfItTakesLong(double share) {
    constexpr double kPatience = 0.5;
    if (engine::Clock::Main().SecondsSinceFrameBegan() < kPatience) return;
    TimeAwaySign* const sign = Instance();
    if (!sign || !sign->screen_) return;
    sign->screen_->SetActive(true);
    sign->text_->SetText(T("WelcomeBack/Counting"));
    sign->progress_->SetSize(static_cast<float>(share));
    engine::DrawInBetween();
}

const engine::Registered<TimeAwaySign> kTimeAwaySign{"TimeAwaySign"};

}  // namespace game
