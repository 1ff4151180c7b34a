#pragma once
#include <deque>

#include "engine/scene/SceneObject.h"

namespace game {

/// Inactive copies of one object of a template, for what comes and goes often: map cells, floating texts, carts.
/// Nothing moves by itself in the pool: the tweens of a copy end when it returns. Copies that a scene load has
/// destroyed are passed over.
class ObjectPoolGo final : public engine::Tracked {
public:
    /// Switches the template object off. The copies hang under the root.
    ObjectPoolGo(engine::SceneObject& templateObject, engine::SceneObject& root);

    void Preallocate(size_t amount);
    /// An inactive copy; the one that has waited longest, or a new one.
    engine::SceneObject* Get();
    void Return(engine::SceneObject* object, bool reparent = false);
    bool Contains(const engine::SceneObject* object) const;
    /// Forgets the copies; they stay where they are.
    void Clear() { pool_.clear(); }

private:
    void AddCopy();

    std::deque<engine::Handle<engine::SceneObject>> pool_;
    engine::Handle<engine::SceneObject> template_, root_;
};

/// Stands on every copy.
class PoolObject final : public engine::Component {
public:
    explicit PoolObject(ObjectPoolGo* owner) : Owner(owner) {}
    const engine::Handle<ObjectPoolGo> Owner;

    void Release() const {
        if (Owner) Owner->Return(&Object());
    }
};

}  // namespace game
