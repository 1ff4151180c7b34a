#pragma once
#include <cstdint>
#include <vector>

#include "game/entities/Group.h"

namespace game {

enum class GroupEvent : uint8_t { Added, Removed, AddedOrRemoved };

/// A group to watch, and what to watch for. `Added` also sees every replacement of a component that the group names.
template <class E>
struct Trigger {
    Group<E>* group;
    GroupEvent event = GroupEvent::Added;
};

/// Gathers the entities that its groups report until it is emptied, each once. An entity that is destroyed meanwhile
/// stays among them and is not used again before.
template <class E>
class Collector {
public:
    explicit Collector(std::vector<Trigger<E>> triggers) : triggers_(std::move(triggers)) { Activate(); }
    Collector(const Collector&) = delete;
    Collector& operator=(const Collector&) = delete;
    ~Collector() { Deactivate(); }

    void Activate() {
        subscriptions_.clear();
        const auto collect = [this](E& entity, int, void*) { AddEntity(entity); };
        for (const auto& [group, event] : triggers_) {
            if (event != GroupEvent::Removed) subscriptions_.push_back(group->OnEntityAdded.Subscribe(collect));
            if (event != GroupEvent::Added) subscriptions_.push_back(group->OnEntityRemoved.Subscribe(collect));
        }
    }
    void Deactivate() {
        subscriptions_.clear();
        ClearCollectedEntities();
    }

    const EntitySet<E>& collectedEntities() const { return collected_; }
    void AddEntity(E& entity) {
        if (collected_.Add(&entity)) entity.Retain();
    }
    void ClearCollectedEntities() {
        for (E* entity : collected_) entity->Release();
        collected_.Clear();
    }

private:
    std::vector<Trigger<E>> triggers_;
    std::vector<engine::Subscription> subscriptions_;
    EntitySet<E> collected_;
};

}  // namespace game
