#pragma once
#include <string_view>

#include "engine/base/Handle.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Component.h"

namespace engine {

/// Lets rays hit its object: as an upright hexagonal prism around the object's place, with corners of radius 1 north
/// and south, in the object's own space, and as whatever a mesh shows.
class Collider final : public Component {
public:
    explicit Collider(float lowest = -2, float highest = 0) : lowest_(lowest), highest_(highest) {}

    void SetMesh(MeshRenderer* mesh) { mesh_ = mesh; }

    /// The first one in the ray's way whose object lies on the layer; none when there is none within the distance.
    static Collider* Hit(const Ray& ray, float farthest, std::string_view layer);

    void OnEnabled() override;
    void OnDisabled() override;

private:
    // How far along the ray it is hit, negative when it is not.
    float DistanceToPrism(const Ray& ray) const;
    float DistanceToMesh(const Ray& ray) const;

    float lowest_, highest_;
    Handle<MeshRenderer> mesh_;
};

}  // namespace engine
