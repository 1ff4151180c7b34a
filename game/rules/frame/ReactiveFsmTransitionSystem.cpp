#include "game/rules/frame/ReactiveFsmTransitionSystem.h"

#include "game/entities/Contexts.h"

namespace game {

ReactiveFsmTransitionSystem::ReactiveFsmTransitionSystem(Contexts& allContexts, Type type,
                                                         const Matcher<GameEntity>& kind)
    : ReactiveSystem(allContexts.game->CreateCollector(kind, GroupEvent::AddedOrRemoved)),
      contexts(allContexts),
      fsmType_(type) {}

bool ReactiveFsmTransitionSystem::Filter(GameEntity& entity) {
    return !entity.hasFsmData() || entity.fsmData().Type == fsmType_;
}

void ReactiveFsmTransitionSystem::React(std::span<GameEntity* const> entities) {
    for (GameEntity* entity : entities) {
        if (entity->hasFsmData() == IsRegistered(*entity)) continue;
        entity->hasFsmData() ? RegisterEnty(*entity) : UnregisterEnty(*entity);
    }
}

bool ReactiveFsmTransitionSystem::IsRegistered(GameEntity& entity) const {
    const auto found = registeredFsmEnties_.find(&entity);
    // A destroyed entity stays registered until it is let go; one that took its place is new.
    return found != registeredFsmEnties_.end() && (!entity.isEnabled() || found->second.entity == &entity);
}

void ReactiveFsmTransitionSystem::RegisterEnty(GameEntity& entity) {
    Registration& registration = registeredFsmEnties_[&entity];
    registration.entity = &entity;
    registration.changes[0] = entity.OnComponentAdded().Subscribe(
        [this](Entity& changed, int index, void*) { ComponentAdded(static_cast<GameEntity&>(changed), index); });
    registration.changes[1] = entity.OnComponentRemoved().Subscribe([this](Entity& changed, int index, void* removed) {
        ComponentRemoved(static_cast<GameEntity&>(changed), index, removed);
    });
}

void ReactiveFsmTransitionSystem::UnregisterEnty(GameEntity& entity) { registeredFsmEnties_.erase(&entity); }

void ReactiveFsmTransitionSystem::SwitchState(GameEntity& entity, State next) {
    const State before = entity.fsmData().State;
    if (next == before) return;
    entity.ReplaceFsmData(next, fsmType_);
    StateSwitched(entity, before, next);
}

void ReactiveFsmTransitionSystem::CancelTimer(GameEntity& entity) {
    const SuppressEvents quiet(*this);
    entity.isWaiting(false);
    if (entity.hasTimestamp()) entity.RemoveTimestamp();
}

}  // namespace game
