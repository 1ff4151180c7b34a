#include "engine/render/Mesh.h"

#include <algorithm>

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
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i] = center + extents * Vector3{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f};
    return corners;
}

Mesh::Mesh(std::span<const MeshVertex> vertices)
    : bounds_(BoundsOf(vertices)),
      chunkCount_(
          static_cast<uint32_t>((vertices.size() + MeshStore::kChunkVertices - 1) / MeshStore::kChunkVertices)) {
    firstChunk_ = MeshStore::Main().Add(vertices, chunkCount_);
}

Mesh::~Mesh() { MeshStore::Main().Remove(firstChunk_, chunkCount_); }

}  // namespace engine
