#pragma once
// The bodies of the templates that each context needs for its entities. They are compiled once, in the context's own
// source file; everybody else gets by with the declarations.
#include <cctype>
#include <type_traits>

#include "game/entities/ReactiveSystem.h"
#include "game/entities/Unshare.h"
#include "game/entities/framework/Context.h"
#include "game/entities/framework/Errors.h"

namespace game {

// Components

template <class T>
constexpr ComponentInfo InfoOf(std::string_view name, std::string_view className) {
    ComponentInfo info;
    info.name = name;
    info.className = className;
    info.make = [] { return static_cast<void*>(new T{}); };
    info.destroy = [](void* component) { delete static_cast<T*>(component); };
    if constexpr (std::is_copy_assignable_v<T>) {
        info.copy = [](const void* from, void* to) { Unshare(*static_cast<T*>(to) = As<T>(from)); };
    }
    return info;
}
constexpr ComponentInfo FlagInfo(std::string_view name, std::string_view className) {
    ComponentInfo info;
    info.name = name;
    info.className = className;
    return info;
}

// Groups

template <class E>
Group<E>::Group(const Matcher<E>& matcher, std::weak_ptr<const void> context)
    : matcher_(matcher), context_(std::move(context)) {}

template <class E>
Group<E>::~Group() = default;

template <class E>
bool Group<E>::ContainsEntity(const E* entity) const {
    return members_.Contains(entity);
}

template <class E>
EntityRange<E> Group<E>::GetEntities() const {
    return members_.GetEntities();
}

template <class E>
E* Group<E>::GetSingleEntity() const {
    if (members_.size() > 1) FailSingle();
    return members_.empty() ? nullptr : *members_.begin();
}

template <class E>
std::string Group<E>::ToString() const {
    return "Group(" + matcher_.ToString() + ")";
}

template <class E>
engine::Subscription Group<E>::Listen(GroupEvent event, Listener listener) {
    if (event == GroupEvent::Added) return OnEntityAdded.Subscribe(std::move(listener));
    if (event == GroupEvent::Removed) return OnEntityRemoved.Subscribe(std::move(listener));
    engine::Subscription listening = OnEntityAdded.Subscribe(listener);
    OnEntityRemoved.SubscribeWith(listening, std::move(listener));
    return listening;
}

template <class E>
void Group<E>::RemoveAllEventHandlers() {
    OnEntityAdded.Clear();
    OnEntityRemoved.Clear();
    OnEntityUpdated.Clear();
}

template <class E>
typename Group<E>::GroupChanged* Group<E>::HandleEntity(E& entity) {
    if (!matcher_.Matches(entity.GetComponentIndices())) return Leave(entity) ? &OnEntityRemoved : nullptr;
    return entity.isEnabled() && Join(entity) ? &OnEntityAdded : nullptr;
}

template <class E>
bool Group<E>::Join(E& entity) {
    if (!members_.Add(&entity)) return false;
    entity.Retain();
    return true;
}

template <class E>
bool Group<E>::Leave(E& entity) {
    if (!members_.Remove(&entity)) return false;
    entity.Release();
    return true;
}

template <class E>
void Group<E>::UpdateEntity(E& entity, int index, void* previous, void* component) {
    // Its components tell whether an entity that has the replaced one is a member.
    if (!matcher_.Matches(entity.GetComponentIndices())) return;
    OnEntityRemoved.Raise(entity, index, previous);
    OnEntityAdded.Raise(entity, index, component);
    OnEntityUpdated.Raise(entity, index, previous, component);
}

template <class E>
void Group<E>::FailSingle() const {
    std::string entities;
    for (E* entity : GetEntities()) entities += (entities.empty() ? "" : "\n") + entity->ToString();
    throw GroupSingleEntityException("Cannot get the single entity from " + ToString() + "!\nGroup contains " +
                                         std::to_string(count()) + " entities:",
                                     entities);
}

// Collectors

template <class E>
Collector<E>::Collector(std::vector<Trigger<E>> triggers)
    : triggers_(std::move(triggers)),
      context_(triggers_.empty() ? std::weak_ptr<const void>() : triggers_.front().group->context()) {
    Activate();
}

template <class E>
Collector<E>::~Collector() {
    Deactivate();
}

template <class E>
void Collector<E>::Activate() {
    subscriptions_.clear();
    if (context_.expired()) return;
    for (const auto& [group, event] : triggers_) {
        subscriptions_.push_back(group->Listen(event, [this](E& entity, int, void*) { AddEntity(entity); }));
    }
}

template <class E>
void Collector<E>::Deactivate() {
    subscriptions_.clear();
    ClearCollectedEntities();
}

template <class E>
void Collector<E>::AddEntity(E& entity) {
    const size_t number = entity.objectNumber();
    if (number >= holds_.size()) holds_.resize(number + 1);
    if (std::exchange(holds_[number], true)) return;
    collected_.push_back(&entity);
    entity.Retain();
}

template <class E>
void Collector<E>::ClearCollectedEntities() {
    if (context_.expired()) {  // the entities went with it
        holds_.clear();
    } else {
        for (size_t i = 0; i < collected_.size(); ++i) {  // a release may be heard by one that adds to them
            holds_[collected_[i]->objectNumber()] = false;
            collected_[i]->Release();
        }
    }
    collected_.clear();
}

// Reactive systems

/// Borrows the buffer, since a system may run the tree it stands in, and lets the entities go, also when the system
/// throws.
template <class E>
struct ReactiveSystem<E>::Run {
    std::vector<E*>& buffer;
    std::vector<E*> entities;
    explicit Run(std::vector<E*>& lent) : buffer(lent), entities(std::exchange(lent, {})) {}
    ~Run() {
        for (E* entity : entities) entity->Release();
        entities.clear();
        buffer = std::move(entities);
    }
};

template <class E>
ReactiveSystem<E>::ReactiveSystem(std::unique_ptr<Collector<E>> collector) : collector_(std::move(collector)) {}

template <class E>
ReactiveSystem<E>::~ReactiveSystem() = default;

template <class E>
void ReactiveSystem<E>::Activate() {
    collector_->Activate();
}

template <class E>
void ReactiveSystem<E>::Deactivate() {
    collector_->Deactivate();
}

template <class E>
void ReactiveSystem<E>::Clear() {
    collector_->ClearCollectedEntities();
}

template <class E>
void ReactiveSystem<E>::MarkDirty(E& entity) {
    collector_->AddEntity(entity);
}

template <class E>
void ReactiveSystem<E>::Execute() {
    if (collector_->collectedEntities().empty()) return;

    Run run(buffer_);
    const std::vector<E*>& collected = collector_->collectedEntities();
    for (size_t i = 0, count = collected.size(); i < std::min(count, collected.size()); ++i) {  // a filter may add some
        E* const entity = collected[i];
        if (!Filter(*entity)) continue;
        entity->Retain();
        run.entities.push_back(entity);
    }
    collector_->ClearCollectedEntities();
    if (!run.entities.empty()) React(run.entities);
}

// Contexts

template <class E>
Context<E>::Context()
    : ContextBase(E::Info()), groupsForIndex_(E::Info().components.size()), single_(groupsForIndex_.size()) {}

template <class E>
Context<E>::~Context() {
    this->EndLife();
}

template <class E>
bool Context<E>::HasEntity(const E* entity) const {
    return entities_.Contains(entity);
}

template <class E>
EntityRange<E> Context<E>::GetEntities() const {
    return entities_.GetEntities();
}

template <class E>
int Context<E>::count() const {
    return static_cast<int>(entities_.size());
}

template <class E>
int Context<E>::reusableEntitiesCount() const {
    return static_cast<int>(reusable_.size());
}

template <class E>
int Context<E>::retainedEntitiesCount() const {
    return static_cast<int>(all_.size() - entities_.size() - reusable_.size());
}

template <class E>
E* Context<E>::CreateEntity() {
    E* entity;
    if (reusable_.empty()) {
        entity = &all_.emplace_back();
        entity->objectNumber_ = static_cast<uint32_t>(all_.size() - 1);
        entity->context_ = this;
    } else {
        entity = reusable_.back();
        reusable_.pop_back();
        ++entity->serial_;
    }
    entity->creationIndex_ = creationIndex_++;
    entity->enabled_ = true;
    entities_.Add(entity);
    entity->Retain();
    OnEntityCreated.Raise(*entity);
    return entity;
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
void Context<E>::ReuseEntity(Entity& entity) {
    reusable_.push_back(static_cast<E*>(&entity));
}

template <class E>
void Context<E>::ResetCreationIndex() {
    creationIndex_ = 0;
}

template <class E>
void Context<E>::Reset() {
    DestroyAllEntities();
    ResetCreationIndex();
    OnEntityCreated.Clear();
    OnEntityWillBeDestroyed.Clear();
    OnEntityDestroyed.Clear();
}

template <class E>
Group<E>* Context<E>::GetGroup(const Matcher<E>& matcher) {
    std::unique_ptr<Group<E>>& group = groups_[matcher];
    if (group) return group.get();

    group = std::make_unique<Group<E>>(matcher, Life());
    for (E* entity : GetEntities()) group->HandleEntity(*entity);
    for (int index : matcher.Indices()) groupsForIndex_[index].push_back(group.get());
    return group.get();
}

template <class E>
Group<E>* Context<E>::GetGroup(int index) {
    if (!single_[index]) single_[index] = GetGroup(Matcher<E>(index));
    return single_[index];
}

template <class E>
std::unique_ptr<Collector<E>> Context<E>::CreateCollector(const Matcher<E>& matcher, GroupEvent event) {
    return std::make_unique<Collector<E>>(std::vector<Trigger<E>>{{GetGroup(matcher), event}});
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

// Components that one entity holds

template <class E>
E* Context<E>::GetSingleEntity(int index) {
    return GetGroup(index)->GetSingleEntity();
}

template <class E>
E& Context<E>::Holder(int index) {
    if (E* entity = GetSingleEntity(index)) return *entity;
    throw TavrelException("No entity of '" + ToString() + "' has " + NameOf(index) + ".");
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
void Context<E>::SetUniqueFlag(int index, bool value) {
    E* holder = GetSingleEntity(index);
    if (value && !holder) CreateEntity()->SetFlag(index, true);
    if (!value && holder) DestroyEntity(holder);
}

template <class E>
std::string Context<E>::NameOf(int index) const {
    return std::string(this->contextInfo().components[index].name);
}

}  // namespace game
