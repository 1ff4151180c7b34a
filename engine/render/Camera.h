#pragma once
#include "engine/base/Math.h"
#include "engine/scene/Component.h"

namespace engine {

struct Ray {
    Vector3 origin, direction;  // the direction has length 1
    Vector3 At(float distance) const { return origin + direction * distance; }
};
/// Where it meets the ground.
inline Vector3 OnGround(const Ray& ray) { return ray.At(ray.direction.y == 0 ? 0 : -ray.origin.y / ray.direction.y); }

/// Looks along its object's z axis. Screen places are pixels and viewport places go from 0 to 1, both from the lower
/// left corner; their z is the distance ahead of the camera, so it is negative behind it.
class Camera final : public Component {
public:
    /// The first active camera; none when there is none.
    static Camera* Main();

    float FieldOfView() const { return fieldOfView_; }  // in degrees, from the lower to the upper edge
    void SetFieldOfView(float degrees) { fieldOfView_ = degrees; }

    Vector3 WorldToViewport(Vector3 point) const;
    Vector3 ViewportToWorld(Vector3 place) const;
    Vector3 WorldToScreen(Vector3 point) const;
    Vector3 ScreenToWorld(Vector3 place) const;
    Ray ViewportRay(Vector2 place) const;
    Ray ScreenRay(Vector2 pixel) const;
    /// Where the middle of the view meets the ground; its own place when it looks up.
    Vector3 LookedAt() const;

    Matrix4 WorldToClip() const;

    void OnEnabled() override;
    void OnDisabled() override;

private:
    /// Width and height of what is seen one unit ahead.
    Vector2 ExtentAtDistanceOne() const;

    float fieldOfView_ = 42;
};

}  // namespace engine
