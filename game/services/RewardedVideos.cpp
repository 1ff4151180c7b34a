#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/rules/frame/System.h"

namespace game {

/// No films are shown: what they would be the price of is given at once, all the time.
class IronSourceSystem : public IInitializeSystem {
public:
    explicit IronSourceSystem(Contexts& contexts) : appState_(*contexts.appState) {}
    void Initialize() override { appState_.isRewardedVideoAvailable(true); }

private:
    AppStateContext& appState_;
};
SYSTEM(IronSourceSystem)

/// Buttons do not wait for ever for the end of a film.
class IronSourceResetWaitingForAdResultSystem : public IInitializeSystem,
                                                public IExecuteSystem,
                                                public ITearDownSystem {
public:
    explicit IronSourceResetWaitingForAdResultSystem(Contexts& contexts) : appState_(*contexts.appState) {}

    void Initialize() override {
        started_ = appState_.GetGroup(AppStateMatcher::WaitingForAdResult)->Listen(GroupEvent::Added, [this] {
            waitStartTime_ = engine::Clock::Main().Now();
        });
    }
    void Execute() override {
        constexpr double kLongestWait = 10;
        if (!appState_.isWaitingForAdResult()) return;
        if ((engine::Clock::Main().Now() - waitStartTime_).TotalSeconds() > kLongestWait)
            appState_.isWaitingForAdResult(false);
    }
    void TearDown() override { started_.End(); }

private:
    AppStateContext& appState_;
    engine::Subscription started_;
    engine::DateTimeOffset waitStartTime_;
};
SYSTEM(IronSourceResetWaitingForAdResultSystem)

}  // namespace game
