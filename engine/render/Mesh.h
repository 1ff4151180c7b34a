#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/Math.h"

namespace engine {

/// As the mesh shader reads it.
struct MeshVertex {
    Vector3 position;
    uint32_t color =
        0;  // RGB, red in the lowest byte; the highest byte says how much the light counts, 0 for what glows
    Vector3 normal;
    uint32_t fadeTo = 0;  // the colour to which foam comes and goes; 0 for everything else
};
static_assert(sizeof(MeshVertex) == 32);

/// Flat triangles, three vertices each, inside a sphere.
struct Mesh {
    std::vector<MeshVertex> vertices;
    Vector3 center;
    float radius = 0;
};

}  // namespace engine
