/*
 * Moves the listed objects to the target when enabled and back when disabled, both through MoveTo.
 */
#include "game/widgets/SceneObjectLender.h"

#include "engine/ui/Registered.h"

namespace game {

void SceneObjectLender::MoveTo(engine::SceneObject* parent) const {
    // Without a parent nothing moves. Objects that are gone are skipped but keep their index.
    for (size_t i = 0; parent && i < lendedObjects.size(); ++i) {
        engine::SceneObject* const object = lendedObjects[i].Get();
        if (!object) continue;
        object->SetParent(parent, engine::SceneObject::Keep::LocalPlacement);
        object->SetSiblingIndex(static_cast<int>(i));
    }
}

const engine::Registered<SceneObjectLender> kSceneObjectLender{"SceneObjectLender"};

}  // namespace game
