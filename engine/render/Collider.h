#pragma once
#include <string_view>

#include "engine/render/Camera.h"
#include "engine/scene/Component.h"

namespace engine {

/// Lets rays hit its object: as an upright hexagonal prism around the object's place, with corners of radius 1 north
/// and south, in the object's own space.
class Collider final : public Component {
public:
    explicit Collider(float lowest = -2, float highest = 0) : lowest_(lowest), highest_(highest) {}

    void SetHighest(float highest) { highest_ = highest; }

    /// The first one in the ray's way whose object lies on the layer; none when there is none within the distance.
    static Collider* Hit(const Ray& ray, float farthest, std::string_view layer);

    void OnEnabled() override;
    void OnDisabled() override;

private:
    /// How far along the ray it is hit, negative when it is not.
    float DistanceAlong(const Ray& ray) const;

    float lowest_, highest_;
};

}  // namespace engine
