#include "engine/render/Camera.h"

#include <algorithm>
#include <vector>

#include "engine/device/Window.h"
#include "engine/scene/SceneObject.h"

namespace engine {
namespace {

constexpr float kNear = 0.5f, kFar = 200;

std::vector<Camera*>& ActiveCameras() {
    static std::vector<Camera*> cameras;
    return cameras;
}

Vector2 ScreenSize() {
    const Window& window = Window::Main();
    return {static_cast<float>(std::max(window.Width(), 1)), static_cast<float>(std::max(window.Height(), 1))};
}

}  // namespace

Camera* Camera::Main() { return ActiveCameras().empty() ? nullptr : ActiveCameras().front(); }

void Camera::OnEnabled() { ActiveCameras().push_back(this); }
void Camera::OnDisabled() { std::erase(ActiveCameras(), this); }

Vector3 Camera::WorldToViewport(Vector3 point) const {
    const Vector3 seen = Object().Rotation().Inverse() * (point - Object().Position());
    const Vector2 extent = ExtentAtDistanceOne();
    return {0.5f + seen.x / (seen.z * extent.x), 0.5f + seen.y / (seen.z * extent.y), seen.z};
}

Vector3 Camera::ViewportToWorld(Vector3 place) const {
    const Vector2 extent = ExtentAtDistanceOne();
    const Vector3 ahead{(place.x - 0.5f) * extent.x, (place.y - 0.5f) * extent.y, 1};
    return Object().Position() + Object().Rotation() * (ahead * place.z);
}

Vector3 Camera::WorldToScreen(Vector3 point) const {
    const Vector3 place = WorldToViewport(point);
    const Vector2 size = ScreenSize();
    return {place.x * size.x, place.y * size.y, place.z};
}

Vector3 Camera::ScreenToWorld(Vector3 place) const {
    const Vector2 size = ScreenSize();
    return ViewportToWorld({place.x / size.x, place.y / size.y, place.z});
}

Ray Camera::ViewportRay(Vector2 place) const {
    const Vector3 origin = Object().Position();
    return {origin, (ViewportToWorld({place.x, place.y, 1}) - origin).Normalized()};
}

Ray Camera::ScreenRay(Vector2 pixel) const { return ViewportRay({pixel.x / ScreenSize().x, pixel.y / ScreenSize().y}); }

Vector3 Camera::LookedAt() const {
    const Vector3 eye = Object().Position(), ahead = Object().Rotation() * Vector3{0, 0, 1};
    return ahead.y < 0 ? eye - ahead * (eye.y / ahead.y) : eye;
}

Matrix4 Camera::WorldToClip() const {
    const Matrix4 toCamera = Matrix4::Placement(Object().Position(), Object().Rotation(), {1, 1, -1}).Inverse();
    return Matrix4::Perspective(fieldOfView_, ScreenSize().x / ScreenSize().y, kNear, kFar) * toCamera;
}

Vector2 Camera::ExtentAtDistanceOne() const {
    const float height = 2 * std::tan(fieldOfView_ * std::numbers::pi_v<float> / 360);
    return {height * ScreenSize().x / ScreenSize().y, height};
}

}  // namespace engine
