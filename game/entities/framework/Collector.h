#pragma once
#include <memory>
#include <vector>

#include "game/entities/framework/Group.h"

namespace game {

/// A group to watch, and what to watch for.
template <class E>
struct Trigger {
    Group<E>* group;
    GroupEvent event = GroupEvent::Added;
};

/// Gathers the entities that its groups report until it is emptied, each once. An entity that is destroyed meanwhile
/// stays among them and is not used again before. After the end of its context it is empty.
template <class E>
class Collector {
public:
    explicit Collector(std::vector<Trigger<E>> triggers);
    Collector(const Collector&) = delete;
    Collector& operator=(const Collector&) = delete;
    ~Collector();

    void Activate();
    void Deactivate();

    /// In the order in which they came.
    const std::vector<E*>& collectedEntities() const { return collected_; }
    void AddEntity(E& entity);
    void ClearCollectedEntities();

private:
    const std::vector<Trigger<E>> triggers_;
    const std::weak_ptr<const void> context_;
    std::vector<engine::Subscription> subscriptions_;
    std::vector<E*> collected_;
    std::vector<char> holds_;  // for each object of the context, whether it is among them
};

}  // namespace game
