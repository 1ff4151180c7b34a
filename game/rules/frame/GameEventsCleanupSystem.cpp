#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/frame/System.h"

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
        young_.clear();
        for (GameEventsEntity* event : events_.GetEntities()) {
            if (event->hasTimeLeapEvent() || event->hasFastforwardResultEvent() || event->isShowRewardedAdRequest()) {
                continue;
            }
            if (std::ranges::binary_search(seen_, event->creationIndex())) {
                events_.DestroyEntity(event);
            } else {
                young_.push_back(event->creationIndex());
            }
        }
        std::ranges::sort(young_);
        std::swap(seen_, young_);
    }

    GameEventsContext& events_;
    std::vector<int> seen_, young_;  // creation indices of those there at the last tick and at this one
};
SYSTEM(GameEventsCleanupSystem)

}  // namespace game
