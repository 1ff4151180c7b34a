#pragma once
#include <string>
#include <utility>

namespace game {

class Entity;

/// Finds entities by a key that one of their components holds, and follows every change of that component. The key
/// inside a component that an entity holds must not be changed: replace the component.
class AbstractEntityIndex {
public:
    virtual ~AbstractEntityIndex() = default;

    const std::string& name() const { return name_; }
    int component() const { return component_; }
    /// Whether a key belongs to one entity alone.
    virtual bool IsPrimary() const = 0;
    /// Throws when another entity has the component's key.
    virtual void RequireFreeKey(const Entity& entity, const void* component) const = 0;

protected:
    AbstractEntityIndex(std::string name, int component) : name_(std::move(name)), component_(component) {}

private:
    std::string name_;
    int component_;
};

}  // namespace game
