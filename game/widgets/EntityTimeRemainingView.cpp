/*
 * Redraws an entity's timer when the current time is added anew, the target changes or the view is
 * enabled. Tick passes the progress to the bar and the time left to ShowTime, which rewrites the
 * text only when its value has changed. Without an entity, a timestamp or a current time, or while
 * inactive, what was last drawn stays.
 */
#include "game/widgets/EntityTimeRemainingView.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/frame/GameClock.h"

namespace game {

void EntityTimeRemainingView::SetObservationTarget(GameEntity* entity) {
    if (entity_ == entity) return;
    entity_ = entity;
    // ShowTime gives -2 or less with seconds and 60 or more without, so -1 matches neither and the
    // next call writes the text.
    shown_ = -1;
    Tick();
}

void EntityTimeRemainingView::OnStarted() {
    Listen(Contexts::sharedInstance().game->GetGroup(GameMatcher::CurrentTime)->OnEntityAdded,
           [this](auto&&...) { Tick(); });
    Tick();
}

void EntityTimeRemainingView::Tick() {
    GameContext& game = *Contexts::sharedInstance().game;
    const GameEntity* const entity = entity_.Get();
    if (!entity || !entity->hasTimestamp() || !game.hasCurrentTime() || !Object().IsActive()) return;
    const Timestamp& timer = entity->timestamp();
    if (fillImage_) {
        const float progress = GameClock::Progress(timer, game.currentTime());
        fillImage_->SetSize(invertedProgress ? 1 - progress : progress);
    }
    if (text_) ShowTime(std::max(GameClock::TimeLeft(timer, game.currentTime()), 0.0f));
}

void EntityTimeRemainingView::ShowTime(float timeLeft) {
    constexpr int kMinute = 60, kHour = 60 * kMinute;
    const auto seconds = static_cast<int>(timeLeft);
    const bool withSeconds = showSeconds || seconds < kHour;
    // Seconds are counted below 0, so that no minute is taken for them.
    const int value = withSeconds ? -2 - seconds : seconds / kMinute;
    // With showSeconds off, 3725 seconds give 62, which changes once a minute; 59 seconds give
    // -61, which changes each second.
    if (std::exchange(shown_, value) == value) return;
    text_->SetText(withSeconds
                       ? Format("{0:00}:{1:00}:{2:00}", seconds / kHour, seconds / kMinute % 60, seconds % kMinute)
                       : TimeSpanExtension::ToNiceShortTimeString(engine::TimeSpan::FromSeconds(timeLeft)));
}

const engine::Registered<EntityTimeRemainingView> kEntityTimeRemainingView{
    "EntityTimeRemainingView",
    {{"inverted", &EntityTimeRemainingView::invertedProgress}, {"seconds", &EntityTimeRemainingView::showSeconds}}};

}  // namespace game
