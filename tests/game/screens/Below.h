#pragma once
#include <string_view>

#include "engine/scene/SceneObject.h"

namespace game {

/// The first object of that name below this one, however deep.
inline engine::SceneObject* Below(const engine::SceneObject& object, std::string_view name) {
    for (int i = 0; i < object.ChildCount(); ++i) {
        engine::SceneObject* child = object.Child(i);
        if (child->Name() == name) return child;
        if (engine::SceneObject* found = Below(*child, name)) return found;
    }
    return nullptr;
}

}  // namespace game
