#pragma once
#include <vector>

#include "engine/scene/SceneObject.h"

namespace game {

/// Borrows objects while it is enabled: they stand below the target, in their order, and return afterwards.
class SceneObjectLender final : public engine::Component {
public:
    engine::Handle<engine::SceneObject> originalParent, targetParent;
    std::vector<engine::Handle<engine::SceneObject>> lendedObjects;

    void OnEnabled() override { MoveTo(targetParent.Get()); }
    void OnDisabled() override { MoveTo(originalParent.Get()); }

private:
    void MoveTo(engine::SceneObject* parent) const;
};

}  // namespace game
