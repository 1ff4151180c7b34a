#pragma once
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "game/entities/framework/Collector.h"
#include "game/entities/framework/ContextBase.h"
#include "game/entities/framework/Entity.h"
#include "game/entities/framework/Group.h"

namespace game {

/// All entities of one kind, with their components, groups and named indices. One thread uses it.
template <class E>
class Context : public ContextBase {
public:
    using EntityEvent = engine::Event<E&>;

    Context();
    ~Context() override;

    E* CreateEntity();
    /// Who listens to the destruction still sees the components; the entity is disabled before it loses them.
    void DestroyEntity(E* entity);
    void DestroyAllEntities();
    bool HasEntity(const E* entity) const;
    EntityRange<E> GetEntities() const;
    int count() const;
    int reusableEntitiesCount() const;
    int retainedEntitiesCount() const;

    /// The one group of that matcher. It stays until the end of the context.
    Group<E>* GetGroup(const Matcher<E>& matcher);
    Group<E>* GetGroup(int index);
    std::unique_ptr<Collector<E>> CreateCollector(const Matcher<E>& matcher, GroupEvent event = GroupEvent::Added);

    /// The next creation index becomes 0.
    void ResetCreationIndex();
    /// Destroys all entities and ends the listening to this context's events. Groups and indices stay.
    void Reset() override;

    EntityEvent OnEntityCreated, OnEntityWillBeDestroyed, OnEntityDestroyed;

protected:
    // For components that one entity of the context holds.
    E* GetSingleEntity(int index);
    E& Holder(int index);
    /// A new entity, for a component that no other holds.
    E* CreateHolder(int index);
    void SetUniqueFlag(int index, bool value);

private:
    std::string NameOf(int index) const;

    struct MatcherHash {
        size_t operator()(const Matcher<E>& matcher) const { return matcher.Hash(); }
    };
    struct Change {
        typename Group<E>::GroupChanged* event;
        uint64_t listeners;
    };

    void UpdateGroups(Entity& entity, int index, void* component) override;
    void UpdateGroupsReplaced(Entity& entity, int index, void* previous, void* component) override;
    void ReuseEntity(Entity& entity) override;

    std::deque<E> all_;
    EntitySet<E> entities_;
    std::vector<E*> reusable_;
    int creationIndex_ = 0;
    std::unordered_map<Matcher<E>, std::unique_ptr<Group<E>>, MatcherHash> groups_;
    std::vector<std::vector<Group<E>*>> groupsForIndex_;  // groups whose matcher names the component, oldest first
    std::vector<Group<E>*> single_;                       // groups of one component alone
    std::vector<Change> changes_;                         // of the running updates, each inside the one before
};

}  // namespace game
