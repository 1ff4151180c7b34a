// What asks for a new solve of the economy: whatever its flows depend on has changed, or the last solve is old.

#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

/// Asks once, however many entities have changed.
template <class E>
class RecomputeTrigger : public ReactiveSystem<E> {
protected:
    // A single collector takes all the triggers, so changes in several watched groups still end in
    // one call of React.
    RecomputeTrigger(Contexts& contexts, std::vector<Trigger<E>> triggers)
        : ReactiveSystem<E>(std::make_unique<Collector<E>>(std::move(triggers))), contexts_(contexts) {}

    // Lets everything through, because many triggers also listen for removals: a check for the
    // watched component would drop just those entities that have lost it.
    bool Filter(E&) override { return true; }
    void React(std::span<E* const>) override { Recompute(); }
    // Only raises a flag. Several triggers in the same frame therefore ask for one solve, and none
    // of them waits for it.
    void Recompute() { contexts_.resourceCollectors->isResourceCollectionScheduleDirty(true); }

    Contexts& contexts_;
};

}  // namespace

// Three groups can raise the flag here: cells with an active cart capacity boost, cells with an
// active cart amount boost, and buildings that have a level.
class TriggerRouteRecomputeOnCollectorChange : public RecomputeTrigger<GameEntity> {
public:
    explicit TriggerRouteRecomputeOnCollectorChange(Contexts& contexts)
        : RecomputeTrigger(contexts,
                           {OnBoost(contexts, GameMatcher::CartCapacityBoost),
                            OnBoost(contexts, GameMatcher::AutoCartAmountBoost),
                            {contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level)),
                             GroupEvent::AddedOrRemoved}}) {}

private:
    // A boost counts only while the position, BoostActive and the boost itself are together on one
    // entity. Losing BoostActive alone thus takes the entity out of the group and asks for a
    // solve, even if the boost component stays.
    static Trigger<GameEntity> OnBoost(Contexts& contexts, const Matcher<GameEntity>& boost) {
        const auto matcher = GameMatcher::AllOf(GameMatcher::GridPosition, GameMatcher::BoostActive, boost);
        return {contexts.game->GetGroup(matcher), GroupEvent::AddedOrRemoved};
    }
};
SYSTEM(TriggerRouteRecomputeOnCollectorChange)

class TriggerRouteRecomputeOnCollectorBoostChange : public RecomputeTrigger<CacheEntity> {
public:
    // These two aggregates live in the cache context, hence the separate class: a collector
    // follows entities of one type. An aggregate that disappears counts as much as one that
    // arrives.
    explicit TriggerRouteRecomputeOnCollectorBoostChange(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.cache->GetGroup(CacheMatcher::AggregatedGlobalCartCapacityBoosts),
                                       GroupEvent::AddedOrRemoved},
                                      {contexts.cache->GetGroup(CacheMatcher::AggregatedResourceCollectorSpeed),
                                       GroupEvent::AddedOrRemoved}}) {}
};
SYSTEM(TriggerRouteRecomputeOnCollectorBoostChange)

class TriggerRouteRecomputeOnProducerChange : public RecomputeTrigger<GameEntity> {
public:
    // An entity has to have all three components to be in this group. Gaining the last one or
    // losing the first one asks for a solve; a producer without auto start, say, goes unnoticed.
    explicit TriggerRouteRecomputeOnProducerChange(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.game->GetGroup(GameMatcher::AllOf(
                                           GameMatcher::ResourceProducer, GameMatcher::ResourceProducerAutoStart,
                                           GameMatcher::ResourceCollectorTarget)),
                                       GroupEvent::AddedOrRemoved}}) {}
};
SYSTEM(TriggerRouteRecomputeOnProducerChange)

class TriggerRouteRecomputeOnLandOwnedChange : public RecomputeTrigger<GameEntity> {
public:
    // Fires in both directions, when an entity becomes the player's and when it stops being so.
    explicit TriggerRouteRecomputeOnLandOwnedChange(Contexts& contexts)
        : RecomputeTrigger(contexts,
                           {{contexts.game->GetGroup(GameMatcher::PlayerOwned), GroupEvent::AddedOrRemoved}}) {}
};
SYSTEM(TriggerRouteRecomputeOnLandOwnedChange)

/// The panels of some buildings show what the solver finds out only for the selected one.
class TriggerRouteRecomputeOnSelectionChange : public RecomputeTrigger<InputEntity> {
public:
    explicit TriggerRouteRecomputeOnSelectionChange(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.input->GetGroup(InputMatcher::SelectedGridCell)}}) {}

private:
    // The entities passed in belong to the input context and are not the cell, so the cell is
    // looked up afresh. With nothing selected it is null, and no solve is asked for.
    void React(std::span<InputEntity* const>) override {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (cell && (GridEntityExt::IsCollectorBuilding(*cell) || GridEntityExt::WantsOverloadTest(*cell))) Recompute();
    }
};
SYSTEM(TriggerRouteRecomputeOnSelectionChange)

class TriggerRouteRecomputeFixedInterval : public RecomputeTrigger<GameEventsEntity> {
public:
    explicit TriggerRouteRecomputeFixedInterval(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.gameEvents->GetGroup(GameEventsMatcher::TickEvent)}}) {}

private:
    // The sum must exceed this, not just reach it: with ticks of 1, the 15th leaves the sum at 15
    // and the 16th asks.
    static constexpr float kInterval = 15;

    // The event may have lost its component or been destroyed since it was collected, and React
    // reads the tick without a check of its own.
    bool Filter(GameEventsEntity& event) override { return event.hasTickEvent(); }
    void React(std::span<GameEventsEntity* const> ticks) override {
        // One reaction can bring several ticks, so all their times are added before the
        // comparison.
        for (const GameEventsEntity* tick : ticks) sinceLast_ += tick->tickEvent().DeltaTime;
        if (sinceLast_ <= kInterval) return;
        // Starts again from 0 and drops the excess: a single tick of 40 asks once, not twice.
        sinceLast_ = 0;
        Recompute();
    }

    // Other triggers do not reset this, so a solve asked for by one of them does not put off the
    // next regular one.
    float sinceLast_ = 0;
};
SYSTEM(TriggerRouteRecomputeFixedInterval)

class TriggerRouteRecomputeAfterFastForward : public RecomputeTrigger<GameEventsEntity> {
public:
    explicit TriggerRouteRecomputeAfterFastForward(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.gameEvents->GetGroup(GameEventsMatcher::FastforwardResultEvent)}}) {}
};
SYSTEM(TriggerRouteRecomputeAfterFastForward)

class TriggerRouteRecomputeOnResearchChange : public RecomputeTrigger<GameMetaStateEntity> {
public:
    // Both the start and the end of research matter, since StateCopySyncer tells the solver
    // whether any is active.
    explicit TriggerRouteRecomputeOnResearchChange(Contexts& contexts)
        : RecomputeTrigger(contexts, {{contexts.gameMetaState->GetGroup(GameMetaStateMatcher::TechResearchActive),
                                       GroupEvent::AddedOrRemoved}}) {}
};
SYSTEM(TriggerRouteRecomputeOnResearchChange)

/// Only old saves still mark producers to which more carts were sent than they could load. Once such a mark has gone,
/// those carts are needed elsewhere.
class TriggerRouteRecomputeOnOvercommitedCellEmpty : public IInitializeSystem,
                                                     public IExecuteSystem,
                                                     public ITearDownSystem {
public:
    explicit TriggerRouteRecomputeOnOvercommitedCellEmpty(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        Group<GameEntity>* group =
            contexts_.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::CellState));
        // The removal event hands over the component as it was. That is the one chance to see that
        // the mark had been set, so this system listens itself rather than using a collector.
        listening_ = group->OnEntityRemoved.Subscribe([this](GameEntity& cell, int index, void* component) {
            // The entity also leaves the group when it loses ResourceProducer. The component is
            // then of another type, and the cast below would be wrong.
            if (index != GameComponentsLookup::CellState) return;
            const CellStates before = static_cast<const CellState*>(component)->States;
            // Only noted here, since the cell may be given a new state that still has the mark.
            // Execute decides once the changes are done.
            if (HasAll(before, kTarget)) noted_.push_back(&cell);
        });
    }

    void Execute() override {
        for (const EntityRef<GameEntity>& cell : noted_) {
            // A destroyed cell leaves its reference empty and counts as a mark that has gone. A
            // cell that has the mark again is passed over.
            if (cell && CellStateTools::HasAllCellStateFlags(*cell, kTarget)) continue;
            contexts_.resourceCollectors->isResourceCollectionScheduleDirty(true);
            // One such cell is enough, as the flag covers the whole economy.
            break;
        }
        noted_.clear();
    }

    void TearDown() override {
        // Listening ends before the list is emptied, so nothing can be noted afterwards.
        listening_ = {};
        noted_.clear();
    }

private:
    static constexpr CellStates kTarget = CellStates::ResourceCollectorOverCommitTarget;

    Contexts& contexts_;
    // References rather than plain pointers, because a cell can be destroyed between the event and
    // the next Execute.
    std::vector<EntityRef<GameEntity>> noted_;  // targets whose state has changed since the last frame
    engine::Subscription listening_;
};
SYSTEM(TriggerRouteRecomputeOnOvercommitedCellEmpty)

}  // namespace game
