#pragma once
#include <cstdint>
#include <string>

#include "engine/scene/SceneObject.h"

namespace game::SceneObjectExt {

/// The object's component of the class, added when there is none.
template <class T>
T& EnsureComponent(engine::SceneObject& object) {
    T* component = object.Get<T>();
    return component ? *component : *object.Add<T>();
}

/// Puts the object to its parent's place, unturned and in its own size.
void Reset(engine::SceneObject& object);

/// "#FF0080", for tags in texts. Alpha is left out.
std::string ToHexString(engine::Color color);

}  // namespace game::SceneObjectExt
