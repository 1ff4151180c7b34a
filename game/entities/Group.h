#pragma once
#include <string>

#include "engine/base/Event.h"
#include "game/entities/EntitySet.h"
#include "game/entities/Errors.h"
#include "game/entities/Matcher.h"

namespace game {

/// The live set of a context's entities that match one matcher. The context keeps it up to date: when an event is
/// raised, all groups already have their members of after the change.
template <class E>
class Group {
public:
    /// The component that was added or removed; which class it has follows from its index.
    using GroupChanged = engine::Event<E&, int /*index*/, void* /*component*/>;
    using GroupUpdated = engine::Event<E&, int /*index*/, void* /*previous*/, void* /*component*/>;

    explicit Group(const Matcher<E>& matcher) : matcher_(matcher) {}
    Group(const Group&) = delete;
    Group& operator=(const Group&) = delete;

    const Matcher<E>& matcher() const { return matcher_; }
    int count() const { return static_cast<int>(members_.size()); }
    bool ContainsEntity(const E* entity) const { return members_.Contains(entity); }
    EntityRange<E> GetEntities() const { return members_.GetEntities(); }
    /// The one member, or none. More than one are an error.
    E* GetSingleEntity() const {
        if (members_.size() > 1) FailSingle();
        return members_.empty() ? nullptr : *members_.begin();
    }
    std::string ToString() const { return "Group(" + matcher_.ToString() + ")"; }

    // When a member's component is replaced, all three are raised: removed with the old one, added with the new one,
    // updated with both.
    GroupChanged OnEntityAdded, OnEntityRemoved;
    GroupUpdated OnEntityUpdated;
    void RemoveAllEventHandlers() {
        OnEntityAdded.Clear();
        OnEntityRemoved.Clear();
        OnEntityUpdated.Clear();
    }

private:
    template <class>
    friend class Context;

    /// Brings the membership up to date, and answers the event to raise if it has changed.
    GroupChanged* HandleEntity(E& entity) {
        if (!matcher_.Matches(entity.GetComponentIndices())) return Leave(entity) ? &OnEntityRemoved : nullptr;
        return entity.isEnabled() && Join(entity) ? &OnEntityAdded : nullptr;
    }
    bool Join(E& entity) {
        if (!members_.Add(&entity)) return false;
        entity.Retain();
        return true;
    }
    bool Leave(E& entity) {
        if (!members_.Remove(&entity)) return false;
        entity.Release();
        return true;
    }
    void UpdateEntity(E& entity, int index, void* previous, void* component) {
        // Its components tell whether an entity that has the replaced one is a member.
        if (!matcher_.Matches(entity.GetComponentIndices())) return;
        OnEntityRemoved.Raise(entity, index, previous);
        OnEntityAdded.Raise(entity, index, component);
        OnEntityUpdated.Raise(entity, index, previous, component);
    }
    void LetAllGo() {
        for (E* entity : GetEntities()) Leave(*entity);
    }

    [[noreturn]] void FailSingle() const {
        std::string entities;
        for (E* entity : GetEntities()) entities += (entities.empty() ? "" : "\n") + entity->ToString();
        throw GroupSingleEntityException("Cannot get the single entity from " + ToString() + "!\nGroup contains " +
                                             std::to_string(count()) + " entities:",
                                         entities);
    }

    const Matcher<E> matcher_;
    EntitySet<E> members_;
};

}  // namespace game
