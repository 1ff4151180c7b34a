/*
 * Turns a world-to-clip matrix into six planes, once, and then tests spheres and boxes by how far
 * their centre lies on the inner side of each.
 */
#pragma once
#include <array>

#include "engine/base/Math.h"
#include "engine/render/Mesh.h"

namespace engine {

/// The part of the world that a camera sees.
class Frustum {
public:
    explicit Frustum(const Matrix4& worldToClip) {
        const auto row = [&](size_t i) {
            return Vector4{worldToClip.m[i], worldToClip.m[4 + i], worldToClip.m[8 + i], worldToClip.m[12 + i]};
        };
        const Vector4 w = row(3);
        for (size_t i = 0; i < planes_.size(); ++i) {
            // Clip space keeps -w <= x <= w, so w + x and w - x are both at least 0 inside. The
            // sides 0 and 1 test x in this way, 2 and 3 test y, 4 and 5 test z.
            const Vector4 side = row(i / 2);
            const float sign = i % 2 ? -1.0f : 1.0f;
            const Vector3 inward = Vector3{w.x, w.y, w.z} + Vector3{side.x, side.y, side.z} * sign;
            // Dividing by the length makes this a distance in world units, which compares with a
            // radius.
            planes_[i] = {inward.Normalized(), (w.w + side.w * sign) / inward.Length()};
        }
    }

    // Both are also true for some that lie just outside of its edges.
    bool Sees(Vector3 center, float radius) const {
        for (const auto& [inward, distance] : planes_)
            if (Dot(inward, center) + distance < -radius) return false;
        return true;
    }
    bool Sees(const Bounds& box) const {
        for (const auto& [inward, distance] : planes_)
            if (Dot(inward, box.center) + distance < -box.ReachAlong(inward)) return false;
        return true;
    }

private:
    struct Plane {
        Vector3 inward;
        float distance;
    };
    std::array<Plane, 6> planes_;
};

}  // namespace engine
