#pragma once
#include <array>

#include "game/entities/framework/Entity.h"

namespace game {

/// Watches one entity at a time and tells of every component that is added, replaced or removed. A view keeps one and
/// points it at whatever entity it shows.
template <class E>
class EntityChangeObserver {
public:
    /// The component as it is now; one that was removed, as it was.
    engine::Event<E&, int /*index*/, void* /*component*/> OnChanged;

    /// None ends the watching.
    void SetObservationTarget(E* entity) {
        // An entity that was destroyed and used again is another one.
        if (target_ == EntityRef<E>(entity)) return;
        target_ = entity;
        listening_ = {};
        if (!target_) return;
        listening_[0] = entity->OnComponentReplaced().Subscribe(
            [this](Entity& changed, int index, void*, void* component) { Tell(changed, index, component); });
        listening_[1] = entity->OnComponentAdded().Subscribe(
            [this](Entity& changed, int index, void* component) { Tell(changed, index, component); });
        listening_[2] = entity->OnComponentRemoved().Subscribe(
            [this](Entity& changed, int index, void* component) { Tell(changed, index, component); });
    }

private:
    void Tell(Entity& entity, int index, void* component) {
        OnChanged.Raise(static_cast<E&>(entity), index, component);
    }

    EntityRef<E> target_;
    std::array<engine::Subscription, 3> listening_;
};

}  // namespace game
