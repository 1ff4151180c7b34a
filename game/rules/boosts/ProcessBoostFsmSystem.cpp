#include <algorithm>

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/boosts/RunningBoosts.h"
#include "game/rules/frame/ReactiveFsmTransitionSystem.h"
#include "game/rules/frame/System.h"

namespace game {

/// The boosts that run for a while: royal edicts, film boosts and booster items. One counts, and carries `BoostActive`,
/// exactly while its state is `Active`.
///
/// An edict is `Blocked` while another of its group runs or rests on the same cell, and `AtLimit` while as many edicts
/// run or rest on the whole map as the castle allows. Whatever changes that asks the others to settle anew, inside the
/// same change.
class ProcessBoostFsmSystem : public ReactiveFsmTransitionSystem, public IInitializeSystem, public ITearDownSystem {
public:
    explicit ProcessBoostFsmSystem(Contexts& allContexts)
        : ReactiveFsmTransitionSystem(allContexts, Type::Boost,
                                      GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::BoostId)),
          buildingBoostGroup_(contexts.game->GetGroup(
              GameMatcher::AllOf(GameMatcher::BoostId, GameMatcher::FsmData, GameMatcher::GridPosition))) {}

    void Initialize() override {
        maximumChanged_ =
            contexts.cache->GetGroup(CacheMatcher::MaximumBuildingBoosts)->OnEntityAdded.Subscribe([this](auto&&...) {
                SettleEdicts(nullptr);
            });
    }
    void TearDown() override { maximumChanged_.End(); }

private:
    enum class Event { Init, WaitFinished, Reset };

    void RegisterEnty(GameEntity& boost) override {
        ReactiveFsmTransitionSystem::RegisterEnty(boost);
        ProcessEvent(boost, Event::Init);
    }
    void ComponentAdded(GameEntity& boost, int index) override {
        if (!boost.hasFsmData()) return;
        if (index == GameComponentsLookup::FsmTransition) ProcessFsmTransitionRequest(boost);
        if (index == GameComponentsLookup::Destroy) StateSwitched(boost, boost.fsmData().State, State::Reset);
    }
    void ComponentRemoved(GameEntity& boost, int index, void*) override {
        if (index == GameComponentsLookup::Waiting) ProcessEvent(boost, Event::WaitFinished);
    }

    void ProcessFsmTransitionRequest(GameEntity& boost) {
        const State next = boost.fsmTransition().NextState;
        boost.RemoveFsmTransition();
        if (next == State::Reset) ProcessEvent(boost, Event::Reset);
        if (next == State::Active) Activate(boost);
    }

    void Activate(GameEntity& boost) {
        if (boost.fsmData().State != State::Ready || boost.isDestroy()) return;
        if (boost.hasWaitTimeOvershoot()) boost.RemoveWaitTimeOvershoot();
        GridEntityExt::AddWaitWithTimestamp(boost, *contexts.game, TimedBoosts::BoostActiveTime(boost));
        SwitchState(boost, State::Active);
    }

    void ProcessEvent(GameEntity& boost, Event event) {
        const bool isListening = boost.isEnabled() && boost.hasBoostId() && boost.hasFsmData() && !boost.isDestroy();
        if (!isListening || AreEventsSuppressed()) return;

        const State state = boost.fsmData().State;
        if (event == Event::Init) StateSwitched(boost, state, state);
        switch (state) {
            case State::Init:
                SwitchToReadyOrBlocked(boost);
                break;
            case State::Blocked:
            case State::AtLimit:
            case State::Ready:
                if (event != Event::WaitFinished) SwitchToReadyOrBlocked(boost);
                break;
            case State::Active:
            case State::Cooldown:
                ProcessEventOfRunning(boost, event);
                break;
            default:
                return;
        }
        // One that was created with a request, or saved with it, could not be heard before.
        if (event == Event::Init && boost.hasFsmTransition()) ProcessFsmTransitionRequest(boost);
    }

    void ProcessEventOfRunning(GameEntity& boost, Event event) {
        if (event == Event::Init && boost.isWaiting()) return;
        if (event == Event::WaitFinished && boost.fsmData().State == State::Active) {
            SwitchState(boost, State::Cooldown);
            GridEntityExt::AddWaitWithTimestampHandleOvershoot(boost, *contexts.game,
                                                               TimedBoosts::BoostCooldownTime(boost));
            return;
        }
        CancelTimer(boost);
        SwitchToReadyOrBlocked(boost);
    }

    void SwitchToReadyOrBlocked(GameEntity& boost) {
        const State settled = CheckIsBlocked(boost)   ? State::Blocked
                              : CheckIsAtLimit(boost) ? State::AtLimit
                                                      : State::Ready;
        SwitchState(boost, settled);
    }

    static bool IsInState(const GameEntity& boost, State a, State b) {
        return boost.hasFsmData() && (boost.fsmData().State == a || boost.fsmData().State == b);
    }
    static bool IsSameGroup(const GameEntity& boost, const GameEntity& other) {
        return other.hasBoostGroupId() && other.boostGroupId().Data == boost.boostGroupId().Data;
    }

    bool CheckIsBlocked(const GameEntity& boost) const {
        if (!boost.hasBoostGroupId() || !boost.hasGridPosition()) return false;
        return std::ranges::any_of(
            contexts.game->GetEntitiesWithGridPosition(boost.gridPosition().Data), [&](const GameEntity* other) {
                return other != &boost && IsSameGroup(boost, *other) && !other->isDestroy() &&
                       (other->isBoostActive() || IsInState(*other, State::Cooldown, State::Cooldown));
            });
    }

    bool CheckIsAtLimit(const GameEntity& boost) const {
        if (!boost.hasGridPosition()) return false;
        const int limit = TimedBoosts::MaxAllowedBoostsExcludingAds(contexts);
        int running = 0;
        for (const GameEntity* other : buildingBoostGroup_->GetEntities()) {
            if (other == &boost || other->isDestroy() || !IsInState(*other, State::Active, State::Cooldown)) continue;
            if (++running >= limit) return true;
        }
        return false;
    }

    /// Also tells of a boost that was loaded, from its state to the same, and of one that is going, to `Reset`.
    void StateSwitched(GameEntity& boost, State before, State now) override {
        if (before == State::Active && boost.isBoostActive()) {
            boost.isBoostActive(false);
            NotifyBoostGroup(boost);
            if (now != State::Cooldown) NotifyOtherBoosts(boost);
        }
        if (now == State::Active && !boost.isBoostActive()) {
            boost.isBoostActive(true);
            NotifyBoostGroup(boost);
            NotifyOtherBoosts(boost);
        }
        if (before == State::Cooldown || now == State::Cooldown) NotifyBoostGroup(boost);
        if (before == State::Cooldown) NotifyOtherBoosts(boost);
    }

    /// Those of the same kind on the cell may be blocked now, or free.
    void NotifyBoostGroup(const GameEntity& boost) {
        if (!boost.hasBoostGroupId() || !boost.hasGridPosition()) return;
        for (GameEntity* other : contexts.game->GetEntitiesWithGridPosition(boost.gridPosition().Data).GetEntities()) {
            const bool isConcerned = IsSameGroup(boost, *other) && IsInState(*other, State::Blocked, State::Ready);
            if (isConcerned) other->ReplaceFsmTransition(State::Reset);
        }
    }
    void NotifyOtherBoosts(const GameEntity& boost) {
        if (boost.hasGridPosition()) SettleEdicts(&boost);
    }
    void SettleEdicts(const GameEntity* except) {
        for (GameEntity* edict : buildingBoostGroup_->GetEntities()) {
            const bool isConcerned = edict != except && IsInState(*edict, State::Ready, State::AtLimit);
            if (isConcerned) edict->ReplaceFsmTransition(State::Reset);
        }
    }

    Group<GameEntity>* buildingBoostGroup_;
    engine::Subscription maximumChanged_;
};
SYSTEM(ProcessBoostFsmSystem)

}  // namespace game
