#include "engine/render/Collider.h"

#include <algorithm>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {
namespace {

std::vector<Collider*>& ActiveColliders() {
    static std::vector<Collider*> colliders;
    return colliders;
}

}  // namespace

void Collider::OnEnabled() { ActiveColliders().push_back(this); }
void Collider::OnDisabled() { std::erase(ActiveColliders(), this); }

Collider* Collider::Hit(const Ray& ray, float farthest, std::string_view layer) {
    Collider* hit = nullptr;
    for (Collider* collider : ActiveColliders()) {
        if (collider->Object().Layer() != layer) continue;
        for (const float distance : {collider->DistanceToPrism(ray), collider->DistanceToMesh(ray)}) {
            if (distance < 0 || distance > farthest) continue;
            farthest = distance;
            hit = collider;
        }
    }
    return hit;
}

float Collider::DistanceToMesh(const Ray& ray) const {
    const Mesh* mesh = mesh_ ? mesh_->CurrentMesh() : nullptr;
    if (!mesh) return -1;
    // Most meshes lie far beside the ray.
    const Bounds bounds = mesh_->WorldBounds();
    const Vector3 toCenter = bounds.center - ray.origin;
    const Vector3 beside = toCenter - ray.direction * Dot(toCenter, ray.direction);
    if (beside.Length() > bounds.extents.Length()) return -1;
    const Matrix4 toMesh = mesh_->Object().LocalToWorld().Inverse();
    return mesh->DistanceAlong({toMesh.TransformPoint(ray.origin), toMesh.TransformDirection(ray.direction)});
}

float Collider::DistanceToPrism(const Ray& ray) const {
    struct Slab {
        Vector3 across;
        float low, high;
    };
    constexpr float kHalfWidth = 0.8660254f;
    const std::array<Slab, 4> slabs{{
        {{0, 1, 0}, lowest_, highest_},
        {{1, 0, 0}, -kHalfWidth, kHalfWidth},
        {{0.5f, 0, kHalfWidth}, -kHalfWidth, kHalfWidth},
        {{-0.5f, 0, kHalfWidth}, -kHalfWidth, kHalfWidth},
    }};
    const Matrix4 toObject = Object().LocalToWorld().Inverse();
    const Vector3 origin = toObject.TransformPoint(ray.origin), direction = toObject.TransformDirection(ray.direction);

    float enter = 0, leave = std::numeric_limits<float>::max();
    for (const auto& [across, low, high] : slabs) {
        const float start = Dot(across, origin), speed = Dot(across, direction);
        if (speed == 0) {
            if (start < low || start > high) return -1;
            continue;
        }
        const auto [first, last] = std::minmax({(low - start) / speed, (high - start) / speed});
        enter = std::max(enter, first);
        leave = std::min(leave, last);
    }
    return enter <= leave ? enter : -1;
}

}  // namespace engine
