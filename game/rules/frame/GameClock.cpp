/*
 * Moves the game clock together with the timers that are measured against it, and tells how far a
 * timer has come. InitCurrentTimeSystem makes sure that there is a clock to measure by.
 */
#include "game/rules/frame/GameClock.h"

#include "engine/base/Math.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTime.h"

namespace game {

void GameClock::RewindTo0(Contexts& contexts) {
    // Read before anything moves, since each step below needs the old time; the clock itself is
    // set to 0 last.
    const float time = GameContextExt::GetGameTime(*contexts.game);
    ShiftAllTimers(*contexts.game, -time);
    GovernorTime::SafeAdvanceGovernorTimer(contexts, time, "Rewind");
    if (contexts.gameMetaState->hasCurrentTime()) {
        contexts.gameMetaState->ReplaceCurrentTime(contexts.gameMetaState->currentTime().Time - time);
    }
    contexts.game->ReplaceCurrentTime(0);
}

void GameClock::ShiftAllTimers(GameContext& game, float seconds) {
    for (GameEntity* entity : game.GetGroup(GameMatcher::Timestamp)->GetEntities()) {
        const Timestamp& timer = entity->timestamp();
        // Offset is a length, not a moment, so it stays. A timer due at 130 with offset 5 has 25
        // left at clock 100; rewound, it is due at 30 and still has 25 left at 0.
        entity->ReplaceTimestamp(timer.CreationTime + seconds, timer.Offset, timer.Time + seconds);
    }
}

float GameClock::TimeLeft(const Timestamp& timer, const CurrentTime& clock) {
    return timer.Time - (clock.Time + timer.Offset);
}

float GameClock::Progress(const Timestamp& timer, const CurrentTime& clock) {
    if (TimeLeft(timer, clock) <= 0) return 1;
    // Created at 100 and due at 140 without offset, a timer has 30 of 40 left at 110, which gives
    // 0.25. A negative offset can make more than the whole length left; the clamp then gives 0.
    return engine::Clamp01(1 - TimeLeft(timer, clock) / (timer.Time - timer.CreationTime));
}

/// A loaded game keeps its clock, a new one begins at 0.
class InitCurrentTimeSystem : public IInitializeSystem {
public:
    explicit InitCurrentTimeSystem(Contexts& contexts) : game_(*contexts.game) {}
    void Initialize() override {
        if (!game_.hasCurrentTime()) game_.SetCurrentTime(0);
    }

private:
    GameContext& game_;
};
SYSTEM(InitCurrentTimeSystem)

}  // namespace game
