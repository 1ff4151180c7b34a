#pragma once
#include <vector>

#include "engine/render/MeshRenderer.h"

namespace engine {

/// Shows a line through points of its object's space: a square bar as high as it is wide, mitred at the joints, unlit.
/// It is made to be seen from above. A line whose last point is its first one is closed.
class LineRenderer final : public MeshRenderer {
public:
    void SetPoints(std::span<const Vector3> points);
    void SetWidth(float width);
    void SetColor(Color color);

private:
    Vector3 EdgeAt(size_t point) const;
    void Rebuild();

    std::vector<Vector3> points_;
    float width_ = 0.075f;
    Color color_;
    std::unique_ptr<const Mesh> ownMesh_;
};

}  // namespace engine
