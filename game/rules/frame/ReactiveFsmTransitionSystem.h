#pragma once
#include <array>
#include <unordered_map>

#include "game/entities/GameContext.h"
#include "game/entities/ReactiveSystem.h"

namespace game {

class Contexts;

/// A machine that moves all entities of one kind through their states: boosts, or carts. `FsmData` holds the state, so
/// it lasts longer than the machine and is saved with the entity. From the machine's next run on, an entity that came
/// to the kind is registered: its events are heard at once, inside the change that caused them.
///
///     class TurnstileMachine : public ReactiveFsmTransitionSystem {
///     public:
///         explicit TurnstileMachine(Contexts& contexts)
///             : ReactiveFsmTransitionSystem(contexts, FsmData_FsmType::Turnstile,
///                                           GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::Turnstile)) {}
///
///     private:
///         void RegisterEnty(GameEntity& entity) override {
///             ReactiveFsmTransitionSystem::RegisterEnty(entity);
///             ...  // what a new or a loaded entity does first
///         }
///         void ComponentRemoved(GameEntity& entity, int index, void*) override {
///             if (index == GameComponentsLookup::Waiting) SwitchState(entity, FsmData_FsmState::Ready);
///         }
///     };
class ReactiveFsmTransitionSystem : public ReactiveSystem<GameEntity> {
protected:
    using State = FsmData_FsmState;
    using Type = FsmData_FsmType;

    /// `kind` asks for `FsmData` and for what tells the machine's entities from others.
    ReactiveFsmTransitionSystem(Contexts& allContexts, Type type, const Matcher<GameEntity>& kind);

    /// Entities without a state pass, so that they can be let go.
    bool Filter(GameEntity& entity) override;
    void React(std::span<GameEntity* const> entities) override;

    virtual void RegisterEnty(GameEntity& entity);
    virtual void UnregisterEnty(GameEntity& entity);
    /// Tells StateSwitched, unless it is the state that the entity has.
    void SwitchState(GameEntity& entity, State next);
    virtual void StateSwitched(GameEntity& /*entity*/, State /*before*/, State /*now*/) {}

    // Told of registered entities only. An entity that is being destroyed loses its components too, and is not enabled.
    virtual void ComponentAdded(GameEntity& /*entity*/, int /*index*/) {}
    virtual void ComponentRemoved(GameEntity& /*entity*/, int /*index*/, void* /*component*/) {}

    /// While one exists, the machine ignores the events that its own changes raise.
    class SuppressEvents {
    public:
        explicit SuppressEvents(ReactiveFsmTransitionSystem& machine) : count_(machine.suppressEvents_) { ++count_; }
        ~SuppressEvents() { --count_; }
        SuppressEvents(const SuppressEvents&) = delete;
        SuppressEvents& operator=(const SuppressEvents&) = delete;

    private:
        int& count_;
    };
    bool AreEventsSuppressed() const { return suppressEvents_ > 0; }

    /// Ends the entity's wait as if there had been none.
    void CancelTimer(GameEntity& entity);

    Contexts& contexts;

private:
    struct Registration {
        EntityRef<GameEntity> entity;  // tells whether it is still the one that was registered
        std::array<engine::Subscription, 2> changes;
    };
    bool IsRegistered(GameEntity& entity) const;

    const Type fsmType_;
    std::unordered_map<const GameEntity*, Registration> registeredFsmEnties_;
    int suppressEvents_ = 0;
};

}  // namespace game
