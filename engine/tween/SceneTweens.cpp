#include "engine/scene/SceneObject.h"
#include "engine/tween/Tween.h"

namespace engine {

Tween Tween::Move(SceneObject* object, Vector3 position, float duration) {
    return To(object, &SceneObject::Position, &SceneObject::SetPosition, position, duration);
}

Tween Tween::MoveLocal(SceneObject* object, Vector3 position, float duration) {
    return To(object, &SceneObject::LocalPosition, &SceneObject::SetLocalPosition, position, duration);
}

Tween Tween::Scale(SceneObject* object, Vector3 scale, float duration) {
    return To(object, &SceneObject::LocalScale, &SceneObject::SetLocalScale, scale, duration);
}

Tween Tween::Rotate(SceneObject* object, const Quaternion& localRotation, float duration) {
    return To(object, &SceneObject::LocalRotation, &SceneObject::SetLocalRotation, localRotation, duration);
}

Tween Tween::Turn(SceneObject* object, Vector3 axis, float degrees, float duration) {
    return Rotate(object, {}, duration).AsTurn(axis.Normalized() * degrees);
}

Tween Tween::PunchScale(SceneObject* object, Vector3 offset, float duration) {
    return Scale(object, offset, duration).Punch();
}

Tween Tween::PunchPosition(SceneObject* object, Vector3 offset, float duration) {
    return MoveLocal(object, offset, duration).Punch();
}

Tween Tween::PunchRotation(SceneObject* object, Vector3 degrees, float duration) {
    return Rotate(object, {}, duration).AsTurn(degrees).Punch();
}

Tween Tween::ShakePosition(SceneObject* object, Vector3 strength, float duration) {
    return MoveLocal(object, strength, duration).Shake();
}

int Tween::KillTree(const SceneObject& object, Leave leave) {
    int count = Kill(&object, leave);
    for (size_t i = 0; i < object.Components().size(); ++i) count += Kill(object.Components()[i].get(), leave);
    for (int i = 0; i < object.ChildCount(); ++i) count += KillTree(*object.Child(i), leave);
    return count;
}

}  // namespace engine
