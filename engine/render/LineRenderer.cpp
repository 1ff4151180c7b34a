#include "engine/render/LineRenderer.h"

#include "engine/render/Solids.h"

namespace engine {

void LineRenderer::SetPoints(std::span<const Vector3> points) {
    points_.assign(points.begin(), points.end());
    Rebuild();
}

void LineRenderer::SetWidth(float width) {
    width_ = width;
    Rebuild();
}

void LineRenderer::SetColor(Color color) {
    color_ = color;
    Rebuild();
}

void LineRenderer::Rebuild() {
    constexpr float kJointSides = 12;
    const Paint paint{.color = color_, .glows = true};
    std::vector<MeshVertex> vertices;
    for (size_t i = 1; i < points_.size(); ++i) {
        const Vector3 a = points_[i - 1], b = points_[i];
        const std::array bar{a.x, a.y, a.z, b.x, b.y, b.z, width_};
        const std::array joint{b.x, b.y - width_ / 2, b.z, width_ / 2, width_, width_ / 2, kJointSides, 0.0f, 0.0f};
        SolidKind::Find("beam")->append(vertices, bar, paint, {});
        SolidKind::Find("drum")->append(vertices, joint, paint, {});
    }
    // The old mesh gives its place to the new one.
    SetMesh(nullptr);
    ownMesh_.reset();
    if (!vertices.empty()) ownMesh_ = std::make_unique<const Mesh>(vertices);
    SetMesh(ownMesh_.get());
}

}  // namespace engine
