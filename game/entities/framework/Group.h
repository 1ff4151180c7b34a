#pragma once
#include <concepts>
#include <functional>
#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "game/entities/framework/EntitySet.h"
#include "game/entities/framework/Matcher.h"

namespace game {

/// What to watch a group for. `Added` also sees every replacement of a component that the group names.
enum class GroupEvent : uint8_t { Added, Removed, AddedOrRemoved };

/// The live set of a context's entities that match one matcher. The context keeps it up to date: when an event is
/// raised, all groups already have their members of after the change.
template <class E>
class Group {
public:
    /// The component that was added or removed; which class it has follows from its index.
    using GroupChanged = engine::Event<E&, int /*index*/, void* /*component*/>;
    using GroupUpdated = engine::Event<E&, int /*index*/, void* /*previous*/, void* /*component*/>;
    using Listener = std::function<void(E&, int /*index*/, void* /*component*/)>;

    /// The context's life, for those who may outlive it.
    Group(const Matcher<E>& matcher, std::weak_ptr<const void> context);
    Group(const Group&) = delete;
    Group& operator=(const Group&) = delete;
    ~Group();

    const Matcher<E>& matcher() const { return matcher_; }
    int count() const { return static_cast<int>(members_.size()); }
    bool ContainsEntity(const E* entity) const;
    EntityRange<E> GetEntities() const;
    /// The one member, or none. More than one are an error.
    E* GetSingleEntity() const;
    std::string ToString() const;
    const std::weak_ptr<const void>& context() const { return context_; }

    /// Calls the listener at each such event. One that only wants to know that something changed takes no arguments.
    engine::Subscription Listen(GroupEvent event, Listener listener);
    template <std::invocable Simple>
    engine::Subscription Listen(GroupEvent event, Simple listener) {
        return Listen(event, Listener([listener = std::move(listener)](E&, int, void*) mutable { listener(); }));
    }

    // When a member's component is replaced, all three are raised: removed with the old one, added with the new one,
    // updated with both.
    GroupChanged OnEntityAdded, OnEntityRemoved;
    GroupUpdated OnEntityUpdated;
    void RemoveAllEventHandlers();

private:
    template <class>
    friend class Context;

    /// Brings the membership up to date, and answers the event to raise if it has changed.
    GroupChanged* HandleEntity(E& entity);
    bool Join(E& entity);
    bool Leave(E& entity);
    void UpdateEntity(E& entity, int index, void* previous, void* component);
    [[noreturn]] void FailSingle() const;

    const Matcher<E> matcher_;
    const std::weak_ptr<const void> context_;
    EntitySet<E> members_;
};

}  // namespace game
