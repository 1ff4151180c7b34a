/*
 * Turns a list of points into the top and the two flanks of a bar, and builds this mesh anew at
 * each change of points, width or colour. The setters store their value and call Rebuild, which
 * takes the edges at both ends of each segment from EdgeAt. The mesh belongs to this class; the
 * base class just points at it.
 */
#include "engine/render/LineRenderer.h"

#include <algorithm>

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

/// From the middle of the line to its left edge, at one of its points.
Vector3 LineRenderer::EdgeAt(size_t point) const {
    const auto leftOf = [&](size_t from) {
        const Vector3 way = points_[from + 1] - points_[from];
        const Vector3 left{-way.z, 0, way.x};
        // Height does not count here, so an upright or empty segment has no left side and takes a
        // fixed one.
        return left.Length() > 0 ? left.Normalized() : Vector3{1, 0, 0};
    };
    // Rebuild asks only when there are two points or more, so this is at least 1.
    const size_t last = points_.size() - 1;
    const bool isClosed = points_.front() == points_.back();
    const bool isEnd = point == 0 || point == last;
    const Vector3 after = leftOf(point < last ? point : isClosed ? 0 : last - 1);
    const Vector3 before = leftOf(!isEnd ? point - 1 : isClosed || point == last ? last - 1 : 0);
    const float open = std::max(1 + Dot(before, after), 0.2f);  // sharp corners would reach out too far
    // For a straight joint the sum has length 2 and open is 2, which gives half the width. At a
    // right angle they are 1.41 and 1, and the corner reaches out 0.71 widths.
    return (before + after) * (width_ / 2 / open);
}

void LineRenderer::Rebuild() {
    const uint32_t paint = PackColor(color_.WithAlpha(0));  // no light counts
    const Vector3 up{0, width_ / 2, 0};
    std::vector<MeshVertex> vertices;
    const auto append = [&](Vector3 a, Vector3 b, Vector3 c, Vector3 d) {
        for (const Vector3 corner : {a, b, c, a, c, d}) vertices.push_back({corner, paint, {0, 1, 0}});
    };
    vertices.reserve(points_.size() * 18);
    for (size_t i = 1; i < points_.size(); ++i) {
        const Vector3 a = points_[i - 1], b = points_[i], edgeA = EdgeAt(i - 1), edgeB = EdgeAt(i);
        append(a - edgeA + up, b - edgeB + up, b + edgeB + up, a + edgeA + up);
        append(a - edgeA - up, b - edgeB - up, b - edgeB + up, a - edgeA + up);
        append(a + edgeA - up, b + edgeB - up, b + edgeB + up, a + edgeA + up);
    }
    // The old mesh gives its place to the new one.
    SetMesh(nullptr);
    // It may go only now that the base class no longer points at it.
    ownMesh_.reset();
    if (!vertices.empty()) ownMesh_ = std::make_unique<const Mesh>(vertices);
    SetMesh(ownMesh_.get());
}

}  // namespace engine
