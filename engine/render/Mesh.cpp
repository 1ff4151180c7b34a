/*
 * Measures the box around a list of triangles, hands them to the shared store and finds where a
 * ray meets them. The constructor works out the chunk count first, because its body claims the
 * place in the store with it. DistanceAlong reads the vertices back from there, and the destructor
 * gives up the same chunks.
 */
#include "engine/render/Mesh.h"

#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/render/MeshStore.h"

namespace engine {
namespace {

Bounds BoundsOf(std::span<const MeshVertex> vertices) {
    if (vertices.empty()) return {};
    Vector3 low = vertices[0].position, high = low;
    for (const MeshVertex& vertex : vertices) {
        const Vector3 p = vertex.position;
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    return {Lerp(low, high, 0.5f), (high - low) / 2};
}

}  // namespace

std::array<Vector3, 8> Bounds::Corners() const {
    std::array<Vector3, 8> corners;
    // The bits of the index choose the sides: corner 5 is 101 in binary, so it lies at +x, -y and
    // +z.
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i] = center + extents * Vector3{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f};
    return corners;
}

// The count is rounded up: one vertex more than a chunk holds takes two chunks, and no vertices
// take none.
Mesh::Mesh(std::span<const MeshVertex> vertices)
    : bounds_(BoundsOf(vertices)),
      chunkCount_(
          static_cast<uint32_t>((vertices.size() + MeshStore::kChunkVertices - 1) / MeshStore::kChunkVertices)) {
    firstChunk_ = MeshStore::Main().Add(vertices, chunkCount_);
}

float Mesh::DistanceAlong(const Ray& ray) const {
    const std::span<const MeshVertex> vertices = MeshStore::Main().Chunks(firstChunk_, chunkCount_);
    float nearest = -1;
    for (size_t i = 0; i + 3 <= vertices.size(); i += 3) {
        // Where the ray meets the triangle's plane, as shares of two of its edges.
        const Vector3 a = vertices[i].position, ab = vertices[i + 1].position - a, ac = vertices[i + 2].position - a;
        const Vector3 across = Cross(ray.direction, ac);
        const float area = Dot(ab, across);
        // The ray runs along the plane, or the triangle has no area. The sign does not matter, so
        // both faces can be hit.
        if (std::abs(area) < 1e-9f) continue;
        const Vector3 toRay = ray.origin - a, turned = Cross(toRay, ab);
        const float u = Dot(toRay, across) / area, v = Dot(ray.direction, turned) / area;
        if (u < 0 || v < 0 || u + v > 1) continue;
        const float distance = Dot(ac, turned) / area;
        // Negative ones lie behind the origin. The unit is the length of the direction: if that is
        // 2, a hit 6 away counts as 3.
        if (distance >= 0 && (nearest < 0 || distance < nearest)) nearest = distance;
    }
    return nearest;
}

Mesh::~Mesh() { MeshStore::Main().Remove(firstChunk_, chunkCount_); }

}  // namespace engine
