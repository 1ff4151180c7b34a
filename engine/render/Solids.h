#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"
#include "engine/render/Mesh.h"

namespace engine {

/// What a face is painted with.
struct Paint {
    Color color;
    bool glows = false;   // unlit
    uint32_t fadeTo = 0;  // see MeshVertex
};

/// 8 bits each, red in the lowest.
uint32_t PackColor(Color color);

/// One kind of convex body, as the mesh files name it: "box", "gable", "hip", "drum", "ball", "rock" or "beam".
/// The files say what its numbers mean; those that may be left out count as 0.
struct SolidKind {
    std::string_view name;
    size_t fewestNumbers, mostNumbers;
    void (*append)(std::vector<MeshVertex>& out, std::span<const float> numbers, const Paint& paint,
                   const Matrix4& place);

    static const SolidKind* Find(std::string_view name);
};

inline constexpr size_t kMostSolidNumbers = 9;

/// The hexagonal prism below a tile.
void AppendGround(std::vector<MeshVertex>& out, Color top, Color lip, Color side);

}  // namespace engine
