#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "game/entities/framework/AbstractEntityIndex.h"
#include "game/entities/framework/ContextInfo.h"

namespace game {

/// The part of a context that does not depend on its entities' class: it owns all component instances, and spare ones
/// are used again, the latest first.
class ContextBase {
public:
    ContextBase(const ContextBase&) = delete;
    ContextBase& operator=(const ContextBase&) = delete;

    const ContextInfo& contextInfo() const { return info_; }
    int totalComponents() const { return static_cast<int>(info_.components.size()); }
    std::string ToString() const { return std::string(info_.name); }

    /// An index that allows one entity for each key is asked before a component is stored.
    void AddEntityIndex(std::unique_ptr<AbstractEntityIndex> index);
    AbstractEntityIndex& GetEntityIndex(std::string_view name) const;

    virtual void Reset() = 0;

    /// Listens as long as the context exists.
    void Keep(engine::Subscription listening);

protected:
    explicit ContextBase(const ContextInfo& info);
    virtual ~ContextBase();

    /// Expires when the context's end begins.
    std::weak_ptr<const void> Life() const { return life_; }
    void EndLife() { life_.reset(); }

    std::vector<std::unique_ptr<AbstractEntityIndex>> indices_;

private:
    friend class Entity;

    virtual void UpdateGroups(Entity& entity, int index, void* component) = 0;
    virtual void UpdateGroupsReplaced(Entity& entity, int index, void* previous, void* component) = 0;
    virtual void ReuseEntity(Entity& entity) = 0;

    void* TakeComponent(int index);
    /// Flags have no instances.
    bool IsFlag(int index) const { return !info_.components[index].make; }
    void GiveBackComponent(int index, void* component) {
        if (component) pools_[index].spare.push_back(component);
    }
    void RequireFreeKey(const Entity& entity, int index, const void* component) const {
        if (const AbstractEntityIndex* primary = pools_[index].primary) primary->RequireFreeKey(entity, component);
    }

    struct Pool {
        std::vector<void*> all, spare;
        const AbstractEntityIndex* primary = nullptr;  // with one entity for each key
    };
    const ContextInfo& info_;
    std::vector<Pool> pools_;
    std::vector<engine::Subscription> kept_;
    std::shared_ptr<const void> life_;
};

}  // namespace game
