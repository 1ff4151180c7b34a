#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "engine/base/Math.h"
#include "engine/render/Mesh.h"

namespace engine {

inline constexpr int kShadowMapUnit = 2;  // where the mesh shader finds the shadow map

/// How the world is seen in one picture.
struct WorldView {
    Matrix4 toClip;
    Vector3 focus;              // what the camera looks at; far from it lies haze
    float sight = 1;            // how much farther off than usual the haze begins
    bool hasHaze = true;        // in which far and low land pales
    Matrix4 toShadowMap;        // into the shadow map, from 0 to 1
    float shadowSoftness = 0;   // in parts of the shadow map
    float lowestShown = -1000;  // whatever reaches lower is cut off there
};

/// How one renderer shows its mesh; as the shader reads it.
struct MeshInstance {
    std::array<Vector4, 3> placement;  // the upper three rows of its matrix
    Color color, addColor{0, 0, 0, 1};

    void Place(const Matrix4& localToWorld);
};

/// What stands in the world in one frame. It is drawn in one call, whatever meshes it shows: they consist of chunks of
/// one size, and a chunk is what the call repeats.
class MeshList {
public:
    void Clear();
    void Add(const Mesh& mesh, const MeshInstance& instance, bool isSeen, bool castsShadow);

    /// Hands the list to the graphics card.
    void Upload();
    void Draw(const WorldView& view) const;
    void DrawShadows(const Matrix4& toClip) const;

private:
    struct Chunk {
        uint32_t firstVertex, instance;
    };
    static void DrawChunks(size_t first, size_t count);

    std::vector<MeshInstance> instances_;
    std::vector<Chunk> shadows_, seen_;
};

}  // namespace engine
