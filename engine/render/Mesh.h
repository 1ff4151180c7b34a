#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "engine/base/Math.h"

namespace engine {

/// As the mesh shader reads it.
struct MeshVertex {
    Vector3 position;
    uint32_t color =
        0;  // RGB, red in the lowest byte; the highest byte says how much the light counts, 0 for what glows
    Vector3 normal;
    uint32_t fadeTo = 0;  // for what comes and goes, foam: the colour it leaves, and in the highest byte its turn
};
static_assert(sizeof(MeshVertex) == 32);

/// An upright box; all zero for nothing.
struct Bounds {
    Vector3 center, extents;  // the extents are half its size

    std::array<Vector3, 8> Corners() const;
    /// From the centre to the farthest corner in this direction.
    float ReachAlong(Vector3 direction) const {
        return std::abs(direction.x) * extents.x + std::abs(direction.y) * extents.y +
               std::abs(direction.z) * extents.z;
    }
};

struct Ray;

/// Flat triangles, three vertices each. They lie in the store that all meshes share, in chunks of one size.
class Mesh {
public:
    explicit Mesh(std::span<const MeshVertex> vertices);
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;
    ~Mesh();

    const Bounds& Box() const { return bounds_; }
    /// How far along the ray its first triangle is hit; negative when none is.
    float DistanceAlong(const Ray& ray) const;
    uint32_t FirstChunk() const { return firstChunk_; }
    uint32_t ChunkCount() const { return chunkCount_; }

private:
    Bounds bounds_;
    uint32_t firstChunk_, chunkCount_;
};

}  // namespace engine
