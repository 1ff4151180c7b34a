#include "engine/time/Clock.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/lib/Logger.h"
#include "game/rules/economy/solver/RecomputeOptimalEconomyOrchestratorSystem.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/timeaway/FastForward.h"

namespace game {

/// Turns each time leap into a result that the player can collect, never while a save is being written. What is left of
/// a leap when the economy cannot be solved is tried again each second, and given up in the end, so that the game can
/// save again.
class ComputeFastForwardAmountSystem : public IInitializeSystem, public IExecuteSystem {
public:
    explicit ComputeFastForwardAmountSystem(const SystemPlace& place)
        : contexts_(place.contexts),
          simulation_(place.simulation),
          leaps_(contexts_.gameEvents->GetGroup(GameEventsMatcher::TimeLeapEvent)) {}

    void Initialize() override { economy_ = simulation_.Find<RecomputeOptimalEconomyOrchestratorSystem>(); }

    void Execute() override {
        if (leaps_->count() == 0) tries_ = 0;  // a load ends those that wait
        if (leaps_->count() == 0 || ContextsExt::IsFreezeSimForSaving(*contexts_.appState)) return;
        if (tries_ > 0 && engine::Clock::Main().Time() < nextTry_) return;
        for (GameEventsEntity* event : leaps_->GetEntities()) {
            double& owed = event->timeLeapEvent().LeapTimeSeconds;
            const double unsolved = PerformLeap(event->timeLeapEvent());
            if (unsolved < owed) tries_ = 0;
            owed = unsolved;
            if (unsolved > 0 && ++tries_ < kMostTries) {
                nextTry_ = engine::Clock::Main().Time() + 1;
                return;
            }
            if (tries_ == kMostTries) Logger::Error("A time leap is given up: the economy has no solution");
            tries_ = 0;
            contexts_.gameEvents->DestroyEntity(event);
        }
    }

private:
    static constexpr int kMostTries = 10;

    /// The game clock stays where it is.
    double PerformLeap(const TimeLeapEvent& leap) {
        const float clock = GameContextExt::GetGameTime(*contexts_.game);
        const double unsolved = FastForward(contexts_, simulation_, *economy_).Perform(leap);
        contexts_.game->ReplaceCurrentTime(clock);
        return unsolved;
    }

    Contexts& contexts_;
    FreezableFeature& simulation_;
    RecomputeOptimalEconomyOrchestratorSystem* economy_ = nullptr;
    Group<GameEventsEntity>* const leaps_;
    int tries_ = 0;
    float nextTry_ = 0;
};
SYSTEM(ComputeFastForwardAmountSystem)

}  // namespace game
