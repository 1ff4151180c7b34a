#include <unordered_set>

#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"

namespace game {

/// Ends events at the second tick after their creation, so that every system has seen them. Those that wait for an
/// answer are ended by whoever answers.
class GameEventsCleanupSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit GameEventsCleanupSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::TickEvent)),
          events_(*contexts.gameEvents) {}

private:
    bool Filter(GameEventsEntity&) override { return true; }
    void React(std::span<GameEventsEntity* const>) override {
        for (GameEventsEntity* event : events_.GetEntities()) {
            if (event->hasTimeLeapEvent() || event->hasFastforwardResultEvent() || event->isShowRewardedAdRequest()) {
                continue;
            }
            if (seen_.erase(event->creationIndex())) {
                events_.DestroyEntity(event);
            } else {
                seen_.insert(event->creationIndex());
            }
        }
    }

    GameEventsContext& events_;
    std::unordered_set<int> seen_;  // by creation index, at an earlier tick
};
SYSTEM(GameEventsCleanupSystem)

}  // namespace game
