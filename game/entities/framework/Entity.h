#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "game/entities/framework/ComponentMask.h"

namespace game {

class ContextBase;

/// One thing of the game: at most one component for each component index of its context. The context makes entities,
/// keeps them, and uses a destroyed one again as soon as no group, collector or index holds it any more; whoever keeps
/// one over frames keeps an EntityRef. The typed accessors stand in the derived classes, one for each context.
class Entity {
public:
    /// The instance belongs to the context. Flags have none.
    using ComponentChanged = engine::Event<Entity&, int /*index*/, void* /*component*/>;
    using ComponentReplaced = engine::Event<Entity&, int /*index*/, void* /*previous*/, void* /*component*/>;

    Entity(const Entity&) = delete;
    Entity& operator=(const Entity&) = delete;

    /// Unique among the entities that the context has made since its indices began at 0.
    int creationIndex() const { return creationIndex_; }
    bool isEnabled() const { return enabled_; }
    /// How many hold it: its context, groups, collectors, entity indices, running systems.
    int retainCount() const { return retainCount_; }
    /// Keeps the entity from being used again after its end, until the same owner lets go. An owner holds it once.
    void Retain(const void* owner, std::string_view ownerName);
    void Release(const void* owner, std::string_view ownerName);
    /// For the sets of the framework, which know what they hold and only need to be counted.
    void Retain() { ++retainCount_; }
    void Release() {
        if (--retainCount_ == 0) OnLastRelease();
    }
    /// Rises when the context uses the entity again, and never starts anew.
    uint32_t serial() const { return serial_; }
    /// Counts the objects that the context has made. It stays with the object when that is used again.
    uint32_t objectNumber() const { return objectNumber_; }

    bool HasComponent(int index) const { return held_.Has(index); }
    const ComponentMask& GetComponentIndices() const { return held_; }
    void* GetComponent(int index) const {
        if (!held_.Has(index)) FailMissing("get", "from", index);
        return components_[held_.CountBelow(index)];
    }
    /// Whether it is the instance that the entity holds now.
    bool HoldsComponent(int index, const void* component) const {
        return held_.Has(index) && components_[held_.CountBelow(index)] == component;
    }
    void AddComponent(int index, void* component);
    /// Adds it when there is none, and removes it when none is given. With the instance that the entity holds, all who
    /// watch are told of a change.
    void ReplaceComponent(int index, void* component);
    void RemoveComponent(int index);
    /// An instance that was used before keeps its old values.
    void* CreateComponent(int index);

    // The events end with the entity's life.
    ComponentChanged& OnComponentAdded() { return Events().added; }
    ComponentReplaced& OnComponentReplaced() { return Events().replaced; }
    ComponentChanged& OnComponentRemoved() { return Events().removed; }
    /// After the last holder of a destroyed entity let go.
    engine::Event<Entity&>& OnEntityReleased() { return Events().released; }

    /// "E12(*2)(Building, GridPosition)": creation index, holders, components.
    virtual std::string ToString() const;

protected:
    Entity() = default;
    virtual ~Entity() = default;

    void SetFlag(int index, bool value) {
        if (value == HasComponent(index)) return;
        value ? AddComponent(index, nullptr) : RemoveComponent(index);
    }

private:
    template <class E>
    friend class Context;
    friend class ContextBase;

    struct EventList {
        ComponentChanged added, removed;
        ComponentReplaced replaced;
        engine::Event<Entity&> released;
        std::vector<const void*> owners;  // that are told apart
    };
    EventList& Events();

    /// Keeps the entity from being used again while others are told of a change; one of them may destroy it.
    struct Telling {
        Entity& entity;
        explicit Telling(Entity& changed) : entity(changed) { entity.Retain(); }
        ~Telling() noexcept(false) { entity.Release(); }
    };

    void TakeAway(int index);
    void RemoveAllComponents();
    void Destroy();
    void OnLastRelease();

    template <class Error>
    [[noreturn]] void Fail(const char* action, const char* preposition, int index, const std::string& reason,
                           const std::string& hint) const;
    [[noreturn]] void FailMissing(const char* action, const char* preposition, int index) const;
    [[noreturn]] void FailDisabled(const char* action, const char* preposition, int index) const;

    ComponentMask held_;
    std::vector<void*> components_;  // by ascending index
    ContextBase* context_ = nullptr;
    std::unique_ptr<EventList> events_;  // most entities have no listeners of their own
    int creationIndex_ = 0, retainCount_ = 0;
    uint32_t serial_ = 0, objectNumber_ = 0;
    bool enabled_ = false;
};

/// Points to an entity, and to none once that has been destroyed. Two are equal when they were made for the same
/// entity, also after its end, so they serve as keys. Not to be asked after the end of its context.
template <class E>
class EntityRef {
public:
    EntityRef() = default;
    EntityRef(std::nullptr_t) {}
    EntityRef(E* entity) : entity_(entity), serial_(entity ? entity->serial() : 0) {}

    E* Get() const { return entity_ && entity_->serial() == serial_ && entity_->isEnabled() ? entity_ : nullptr; }
    E* operator->() const { return Get(); }
    E& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    friend bool operator==(const EntityRef& a, const EntityRef& b) {
        return a.entity_ == b.entity_ && a.serial_ == b.serial_;
    }
    friend bool operator==(const EntityRef& a, const E* b) {
        return b ? a.entity_ == b && a.serial_ == b->serial() : !a;
    }

private:
    friend struct std::hash<EntityRef>;
    E* entity_ = nullptr;
    uint32_t serial_ = 0;
};

}  // namespace game

template <class E>
struct std::hash<game::EntityRef<E>> {
    size_t operator()(const game::EntityRef<E>& ref) const noexcept { return std::hash<E*>{}(ref.entity_); }
};
