#pragma once
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "game/entities/Collector.h"
#include "game/entities/ContextBase.h"
#include "game/entities/Entity.h"
#include "game/entities/Group.h"

namespace game {

/// All entities of one kind, with their components, groups and named indices. One thread uses it.
template <class E>
class Context : public ContextBase {
public:
    using EntityEvent = engine::Event<E&>;

    Context() : ContextBase(E::Info()), groupsForIndex_(E::Info().components.size()), single_(groupsForIndex_.size()) {}

    E* CreateEntity();
    /// Who listens to the destruction still sees the components; the entity is disabled before it loses them.
    void DestroyEntity(E* entity);
    void DestroyAllEntities();
    bool HasEntity(const E* entity) const { return entities_.Contains(entity); }
    EntityRange<E> GetEntities() const { return entities_.GetEntities(); }
    int count() const { return static_cast<int>(entities_.size()); }
    int reusableEntitiesCount() const { return static_cast<int>(reusable_.size()); }
    int retainedEntitiesCount() const { return static_cast<int>(all_.size() - entities_.size() - reusable_.size()); }

    /// The one group of that matcher. It stays until the end of the context.
    Group<E>* GetGroup(const Matcher<E>& matcher);
    Group<E>* GetGroup(int index) {
        if (!single_[index]) single_[index] = GetGroup(Matcher<E>(index));
        return single_[index];
    }
    std::unique_ptr<Collector<E>> CreateCollector(const Matcher<E>& matcher, GroupEvent event = GroupEvent::Added) {
        return std::make_unique<Collector<E>>(std::vector<Trigger<E>>{{GetGroup(matcher), event}});
    }

    /// The next creation index becomes 0.
    void ResetCreationIndex() { creationIndex_ = 0; }
    /// Destroys all entities and ends the listening to this context's events. Groups and indices stay.
    void Reset() override;

    EntityEvent OnEntityCreated, OnEntityWillBeDestroyed, OnEntityDestroyed;

protected:
    // For components that one entity of the context holds.
    E* GetSingleEntity(int index) { return GetGroup(index)->GetSingleEntity(); }
    E& Holder(int index) {
        if (E* entity = GetSingleEntity(index)) return *entity;
        throw TavrelException("No entity of '" + ToString() + "' has " + NameOf(index) + ".");
    }
    /// A new entity, for a component that no other holds.
    E* CreateHolder(int index);
    void SetUniqueFlag(int index, bool value) {
        E* holder = GetSingleEntity(index);
        if (value && !holder) CreateEntity()->SetFlag(index, true);
        if (!value && holder) DestroyEntity(holder);
    }

    template <class Index>
    Index* AddIndex(std::string name, int component, typename Index::KeyOf keyOf) {
        auto index = std::make_unique<Index>(std::move(name), *this, component, keyOf);
        Index* added = index.get();
        AddEntityIndex(std::move(index));
        return added;
    }

private:
    std::string NameOf(int index) const { return std::string(this->contextInfo().components[index].name); }

    struct MatcherHash {
        size_t operator()(const Matcher<E>& matcher) const { return matcher.Hash(); }
    };
    struct Change {
        typename Group<E>::GroupChanged* event;
        uint64_t listeners;
    };

    void UpdateGroups(Entity& entity, int index, void* component) override;
    void UpdateGroupsReplaced(Entity& entity, int index, void* previous, void* component) override;
    void ReuseEntity(Entity& entity) override { reusable_.push_back(static_cast<E*>(&entity)); }

    std::deque<E> all_;
    EntitySet<E> entities_;
    std::vector<E*> reusable_;
    int creationIndex_ = 0;
    std::unordered_map<Matcher<E>, std::unique_ptr<Group<E>>, MatcherHash> groups_;
    std::vector<std::vector<Group<E>*>> groupsForIndex_;  // groups whose matcher names the component, oldest first
    std::vector<Group<E>*> single_;                       // groups of one component alone
    std::vector<Change> changes_;                         // of the running updates, each inside the one before
};

template <class E>
E* Context<E>::CreateEntity() {
    E* entity;
    if (reusable_.empty()) {
        entity = &all_.emplace_back();
        entity->context_ = this;
    } else {
        entity = reusable_.back();
        reusable_.pop_back();
    }
    entity->creationIndex_ = creationIndex_++;
    entity->enabled_ = true;
    entities_.Add(entity);
    entity->Retain();
    OnEntityCreated.Raise(*entity);
    return entity;
}

template <class E>
E* Context<E>::CreateHolder(int index) {
    if (GetSingleEntity(index)) {
        const std::string name = NameOf(index);
        const std::string lower = static_cast<char>(std::tolower(name[0])) + name.substr(1);
        throw TavrelException("Could not set " + name + "!\n" + ToString() + " already has an entity with " +
                                  std::string(this->contextInfo().components[index].className) + "!",
                              "You should check if the context already has a " + lower +
                                  "Entity before setting it or use context.Replace" + name + "().");
    }
    return CreateEntity();
}

template <class E>
void Context<E>::DestroyEntity(E* entity) {
    if (!entities_.Remove(entity)) {
        throw ContextDoesNotContainEntityException("'" + ToString() + "' cannot destroy " +
                                                       (entity ? entity->ToString() : "") +
                                                       "!\nContext does not contain entity!",
                                                   "Did you call context.DestroyEntity() on a wrong context?");
    }
    OnEntityWillBeDestroyed.Raise(*entity);
    entity->Destroy();
    OnEntityDestroyed.Raise(*entity);
    entity->Release();
}

template <class E>
void Context<E>::DestroyAllEntities() {
    for (E* entity : GetEntities()) DestroyEntity(entity);
    if (retainedEntitiesCount() > 0) {
        throw ContextStillHasRetainedEntitiesException(
            "'" + ToString() + "' detected retained entities although all entities got destroyed!",
            "Did you release all entities? Try calling context.ClearGroups() and systems.ClearReactiveSystems() before "
            "calling context.DestroyAllEntities() to avoid memory leaks.");
    }
}

template <class E>
Group<E>* Context<E>::GetGroup(const Matcher<E>& matcher) {
    std::unique_ptr<Group<E>>& group = groups_[matcher];
    if (group) return group.get();

    group = std::make_unique<Group<E>>(matcher);
    for (E* entity : GetEntities()) group->HandleEntity(*entity);
    for (int index : matcher.Indices()) groupsForIndex_[index].push_back(group.get());
    return group.get();
}

template <class E>
void Context<E>::UpdateGroups(Entity& entity, int index, void* component) {
    struct Last {  // takes away this update's changes, also when a listener throws
        std::vector<Change>& changes;
        const size_t first = changes.size();
        ~Last() { changes.resize(first); }
    } mine{changes_};

    E& typed = static_cast<E&>(entity);
    for (Group<E>* group : groupsForIndex_[index]) {
        if (auto* event = group->HandleEntity(typed)) changes_.push_back({event, event->Listeners()});
    }
    const size_t last = changes_.size();
    for (size_t i = mine.first; i < last; ++i) {
        const Change change = changes_[i];
        change.event->RaiseFor(change.listeners, typed, index, component);
    }
}

template <class E>
void Context<E>::UpdateGroupsReplaced(Entity& entity, int index, void* previous, void* component) {
    const std::vector<Group<E>*>& groups = groupsForIndex_[index];
    const size_t count = groups.size();
    for (size_t i = 0; i < count; ++i) groups[i]->UpdateEntity(static_cast<E&>(entity), index, previous, component);
}

template <class E>
void Context<E>::Reset() {
    DestroyAllEntities();
    ResetCreationIndex();
    OnEntityCreated.Clear();
    OnEntityWillBeDestroyed.Clear();
    OnEntityDestroyed.Clear();
}

}  // namespace game
