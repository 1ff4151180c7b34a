#pragma once
#include <span>

#include "engine/base/Math.h"
#include "engine/render/MeshList.h"

namespace engine {

/// The part of the world whose shadows one picture needs, as a cube that faces the sun.
class ShadowBox {
public:
    /// Holds all of the points.
    explicit ShadowBox(std::span<const Vector3> points);

    /// Whether something in there can throw a shadow on what the box was made for.
    bool Touches(const Bounds& bounds) const;
    float Size() const { return size_; }
    /// From the world to the cube, whose sides lie at -1 and 1.
    const Matrix4& ToClip() const { return toClip_; }

private:
    Matrix4 toClip_;
    float size_ = 1;
};

enum class ShadowQuality { Fine, Rough };

/// Draws the shadow map and tells the view how to read it.
void DrawShadowMap(const ShadowBox& box, const MeshList& list, WorldView& view,
                   ShadowQuality quality = ShadowQuality::Fine);

}  // namespace engine
