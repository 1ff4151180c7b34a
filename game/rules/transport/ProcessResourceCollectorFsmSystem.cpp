#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Random.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/frame/ReactiveFsmTransitionSystem.h"
#include "game/rules/frame/System.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "game/rules/transport/ResourceCollectorTools.h"

namespace game {

using namespace ResourceCollectorTools;

/// Drives each cart from stop to stop of its round. A new round begins only once the old one is done. A cart without
/// work waits in its home, out of sight, and asks for work every second.
class ProcessResourceCollectorFsmSystem final : public ReactiveFsmTransitionSystem {
public:
    explicit ProcessResourceCollectorFsmSystem(Contexts& contexts)
        : ReactiveFsmTransitionSystem(
              contexts, Type::ResourceCollector,
              GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::ResourceCollector, GameMatcher::ResourceTable)) {}

private:
    enum class Event { Init, DestinationReached, WaitFinished };

    void RegisterEnty(GameEntity& cart) override {
        ReactiveFsmTransitionSystem::RegisterEnty(cart);
        if (!cart.hasResourceCollector() || !cart.hasResourceTable()) return;
        ResourceCollectorExtensions::RepairAfterLoad(cart);
        ResourceCollectorAssignmentCacheExt::UpdateCache(contexts, cart, {}, cart.resourceCollector().JobList.Route);
        ProcessEvent(cart, Event::Init);
    }

    void ComponentRemoved(GameEntity& cart, int index, void* component) override {
        switch (index) {
            case GameComponentsLookup::Waiting:
                return ProcessEvent(cart, Event::WaitFinished);
            case GameComponentsLookup::GridMoverDestination:
                return ProcessEvent(cart, Event::DestinationReached);
            case GameComponentsLookup::ResourceCollector: {
                const auto& route = static_cast<ResourceCollector*>(component)->JobList.Route;
                return ResourceCollectorAssignmentCacheExt::UpdateCache(contexts, cart, route, {});
            }
        }
    }

    void ProcessEvent(GameEntity& cart, Event event) {
        if (AreEventsSuppressed() || !cart.isEnabled() || !cart.hasResourceCollector() || !cart.hasFsmData()) return;
        const State state = cart.fsmData().State;
        if (state == State::Init) {
            cart.isWaiting() ? SwitchState(cart, State::Wait) : FirstPickupOrWait(cart, false);
        } else if (event == Event::Init) {
            Resume(cart, state);
        } else if (event == Event::DestinationReached) {
            if (state == State::GotoTarget) ArriveAtJob(cart);
            if (state == State::GotoHome) ArriveHome(cart);
        } else {
            if (state == State::Wait) LookForWork(cart);
            if (state == State::Unload) FirstPickupOrWait(cart, false);
            if (state == State::LoadUnload) DoJob(cart);
        }
    }

    /// What a saved cart was about to do, it does now.
    void Resume(GameEntity& cart, State state) {
        if (state == State::GotoTarget || state == State::GotoHome) {
            if (!cart.hasGridMoverDestination()) GoHome(cart);
        } else if (!cart.isWaiting() || !cart.hasTimestamp()) {
            CancelTimer(cart);
            NextPickupOrHome(cart);
        }
    }

    void LookForWork(GameEntity& cart) {
        const bool isLoaded =
            std::ranges::any_of(cart.resourceTable().Amount, [](const auto& entry) { return entry.V > 0; });
        if (isLoaded) return GoHome(cart);
        const bool isAway = cart.hasPosition() && !IsAtHome(cart);
        isAway ? NextPickupOrHome(cart) : FirstPickupOrWait(cart, true);
    }

    void FirstPickupOrWait(GameEntity& cart, bool afterWaiting) {
        if (!CheckCollectorCanExistAndDestroyIfNot(contexts, cart)) return;
        cart.resourceCollector().CurrentGoal = -1;
        ResourceCollectorExtensions::SwitchToNextJoblist(contexts, cart);
        if (NextPickup(cart)) return;
        SwitchState(cart, State::Wait);
        GridEntityExt::AddWaitWithTimestamp(cart, *contexts.game, 1);
        if (afterWaiting && IsAtHome(cart)) cart.RemovePosition();
    }

    /// Answers whether there is something to do for the cart.
    bool NextPickup(GameEntity& cart) {
        if (!cart.hasPosition()) PutHome(cart);
        ResourceCollector& collector = cart.resourceCollector();
        const int stops = static_cast<int>(collector.JobList.Route.size());
        if (stops == 0 || (collector.CurrentGoal + 1) % stops == 0) {  // between two rounds
            ResourceCollectorExtensions::SwitchToNextJoblist(contexts, cart);
            collector.CurrentGoal = -1;
            if (!CheckCollectorCanExistAndDestroyIfNot(contexts, cart)) return true;
        }

        const auto destination = GetNextDestination(*contexts.game, cart);
        if (!destination) return false;
        SwitchState(cart, State::GotoTarget);
        ++collector.CurrentGoal;
        cart.ReplaceGridMoverDestination(*destination, {});
        return true;
    }

    void NextPickupOrHome(GameEntity& cart) {
        if (!NextPickup(cart)) GoHome(cart);
    }

    void GoHome(GameEntity& cart) {
        if (!cart.hasPosition()) PutHome(cart);
        SwitchState(cart, State::GotoHome);
        cart.ReplaceGridMoverDestination(cart.resourceCollector().Home, {});
    }

    void ArriveAtJob(GameEntity& cart) {
        const ResourceCollector& collector = cart.resourceCollector();
        const auto goal = static_cast<size_t>(collector.CurrentGoal);
        const auto& amounts = collector.JobList.Amount;
        if (goal < amounts.size() && amounts[goal] == 0) return NextPickupOrHome(cart);
        SwitchState(cart, State::LoadUnload);
        const float spread = random_.Next(201) > 180 ? Spread(static_cast<float>(random_.Next(201)) / 200 - 0.25f) : 0;
        StartWork(cart, (spread + LoadTime()) / static_cast<float>(CountConsecutiveLoadUnloadJobsAtSameLocation(cart)));
    }

    void DoJob(GameEntity& cart) {
        const ResourceCollector& collector = cart.resourceCollector();
        const auto goal = static_cast<size_t>(collector.CurrentGoal);
        const auto& amounts = collector.JobList.Amount;
        if (goal < amounts.size() && amounts[goal] > 0) LoadResources(contexts, cart);
        if (goal < amounts.size() && amounts[goal] < 0) UnloadResources(contexts, cart);
        if (!cart.isDestroy()) NextPickupOrHome(cart);
    }

    void ArriveHome(GameEntity& cart) {
        SwitchState(cart, State::Unload);
        UnloadResources(contexts, cart);
        if (!CheckCollectorCanExistAndDestroyIfNot(contexts, cart)) return;
        StartWork(cart, Spread(static_cast<float>(random_.Next(1001)) / 1000 - 0.5f) + LoadTime());
    }

    void StartWork(GameEntity& cart, float seconds) {
        GridEntityExt::AddWaitWithTimestampHandleOvershoot(cart, *contexts.game, seconds);
    }

    float LoadTime() const { return BalanceTools::ResourceCollectorLoadTime(contexts); }
    /// Faster carts also differ less.
    float Spread(float seconds) const { return seconds / BalanceTools::ResourceCollectorSpeed(contexts); }

    static void PutHome(GameEntity& cart) {
        const HexCoord home = cart.resourceCollector().Home;
        cart.AddPosition({static_cast<float>(home.x), static_cast<float>(home.y), 0});
    }
    static bool IsAtHome(const GameEntity& cart) {
        return cart.hasPosition() && GridEntityExt::GetCellPositionRounded(cart) == cart.resourceCollector().Home;
    }

    RandomProvider random_;
};
SYSTEM(ProcessResourceCollectorFsmSystem)

}  // namespace game
