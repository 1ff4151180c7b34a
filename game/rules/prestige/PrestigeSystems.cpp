// What a reset would bring, kept up to date while the player plays.
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/RunPrestige.h"

namespace game {

class CreatePrestigeSystem : public IInitializeSystem {
public:
    explicit CreatePrestigeSystem(Contexts& contexts) : contexts_(contexts) {}
    void Initialize() override {
        if (!contexts_.gameMetaState->hasPrestige()) contexts_.gameMetaState->SetPrestige(0);
        if (!contexts_.viewModel->hasPrestigeGainedOnReset())
            contexts_.viewModel->SetPrestigeGainedOnReset(0, 0, 0, 0, 0, 0, 0);
    }

private:
    Contexts& contexts_;
};
SYSTEM(CreatePrestigeSystem)

class UpdatePrestigeGainedOnResetLandBuySystem : public ReactiveSystem<GameEntity> {
public:
    explicit UpdatePrestigeGainedOnResetLandBuySystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::PlayerOwned, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override { BalanceTools::ShowPrestigeGainedOnReset(contexts_); }

    Contexts& contexts_;
};
SYSTEM(UpdatePrestigeGainedOnResetLandBuySystem)

/// Goods that arrive count too: every few seconds of game time.
class UpdatePrestigeGainedOnResetTimeBasedSystem : public IExecuteSystem {
public:
    explicit UpdatePrestigeGainedOnResetTimeBasedSystem(Contexts& contexts) : contexts_(contexts) {}
    void Execute() override {
        const float now = GameContextExt::GetGameTime(*contexts_.game);
        if (now < last_) last_ = now - kInterval;  // the clock began anew
        if (now - last_ < kInterval) return;
        BalanceTools::ShowPrestigeGainedOnReset(contexts_);
        last_ = now;
    }

private:
    static constexpr float kInterval = 5;
    Contexts& contexts_;
    float last_ = 0;
};
SYSTEM(UpdatePrestigeGainedOnResetTimeBasedSystem)

/// The reset screen counts up from what the player saw there last. A loaded game has been seen as it is, and a new run
/// begins at nothing.
class InitializeLastDisplayedTotalResourceAmountSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit InitializeLastDisplayedTotalResourceAmountSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        GameEventsContext& events = *contexts_.gameEvents;
        listening_[0] =
            events.GetGroup(GameEventsMatcher::GameLoadedEvent)->Listen(GroupEvent::Added, [this] { Update(); });
        listening_[1] = events.GetGroup(GameEventsMatcher::ResetGameEvent)->Listen(GroupEvent::Added, [this] {
            contexts_.viewModel->ReplaceLastSeenTotalResourcesCollectedInRun(ResourceList().Copy(), 0);
        });
        Update();
    }
    void TearDown() override { listening_ = {}; }

private:
    void Update() {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        const bool isKnown = meta.hasTotalResourcesCollectedInRun();
        contexts_.viewModel->ReplaceLastSeenTotalResourcesCollectedInRun(
            isKnown ? meta.totalResourcesCollectedInRun().Amount.Copy() : ResourceList{},
            isKnown ? GameContextExt::GetTotalLandAmount(*contexts_.game) : 0);
    }

    Contexts& contexts_;
    std::array<engine::Subscription, 2> listening_;
};
SYSTEM(InitializeLastDisplayedTotalResourceAmountSystem)

}  // namespace game
