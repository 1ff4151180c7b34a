#pragma once
#include <span>
#include <vector>

#include "engine/render/Mesh.h"

namespace engine {

/// The vertices of all meshes in one array, so that one draw call can show any of them. It is cut into chunks: what a
/// mesh does not need of its last one has no area.
class MeshStore {
public:
    static constexpr uint32_t kChunkVertices = 3 * 64;

    /// Lives until the process ends, since scene objects and their meshes may be the last to go.
    static MeshStore& Main();

    /// Answers the first chunk.
    uint32_t Add(std::span<const MeshVertex> vertices, uint32_t chunkCount);
    std::span<const MeshVertex> Chunks(uint32_t first, uint32_t count) const {
        return std::span(vertices_).subspan(first * kChunkVertices, count * kChunkVertices);
    }
    void Remove(uint32_t firstChunk, uint32_t chunkCount) { free_.push_back({firstChunk, chunkCount}); }

    /// Brings the graphics card's copy up to date and makes it the texture of this unit.
    void Bind(int textureUnit);

private:
    struct Range {
        uint32_t first = 0, count = 0;
    };
    uint32_t FindPlace(uint32_t chunkCount);

    std::vector<MeshVertex> vertices_;
    std::vector<Range> free_;
    uint32_t changedBegin_ = 0, changedEnd_ = 0;  // chunks that the card does not have yet
    size_t sizeOnCard_ = 0;
    unsigned buffer_ = 0, texture_ = 0;
};

}  // namespace engine
