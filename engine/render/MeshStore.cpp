/*
 * Packs the vertices of meshes into one array, in whole chunks, and mirrors that array in a buffer
 * texture. Add finds a place, fills it and widens the span of changed chunks. Bind later sends
 * that span or, when the array has grown, everything, and empties the span. Only Bind needs a
 * current GL context.
 */
#include "engine/render/MeshStore.h"

#include <algorithm>
#include <epoxy/gl.h>

namespace engine {

MeshStore& MeshStore::Main() {
    static MeshStore& store = *new MeshStore;
    return store;
}

uint32_t MeshStore::Add(std::span<const MeshVertex> vertices, uint32_t chunkCount) {
    const uint32_t first = FindPlace(chunkCount);
    const auto target = vertices_.begin() + static_cast<ptrdiff_t>(first) * kChunkVertices;
    const auto end = std::copy(vertices.begin(), vertices.end(), target);
    // A reused place still holds the vertices of the mesh before, so the rest must be overwritten:
    // 200 vertices in 2 chunks leave 384 - 200 = 184 to fill.
    std::fill(end, target + static_cast<ptrdiff_t>(chunkCount) * kChunkVertices, MeshVertex());

    // An empty span is 0 to 0; a minimum taken with it would send everything from chunk 0 on.
    const bool isUpToDate = changedBegin_ == changedEnd_;
    changedBegin_ = isUpToDate ? first : std::min(changedBegin_, first);
    changedEnd_ = std::max(changedEnd_, first + chunkCount);
    return first;
}

uint32_t MeshStore::FindPlace(uint32_t chunkCount) {
    std::erase_if(free_, [](const Range& range) { return range.count == 0; });
    for (Range& range : free_)
        if (range.count >= chunkCount) {
            // Cuts from the range's end, so its first chunk stays right: 2 chunks out of 5 from
            // chunk 10 on leave 3 and answer 13.
            range.count -= chunkCount;
            return range.first + range.count;
        }
    const size_t end = vertices_.size();
    vertices_.resize(end + chunkCount * kChunkVertices);
    return static_cast<uint32_t>(end / kChunkVertices);
}

void MeshStore::Bind(int textureUnit) {
    if (!buffer_) {
        glGenBuffers(1, &buffer_);
        glGenTextures(1, &texture_);
    }
    glBindBuffer(GL_TEXTURE_BUFFER, buffer_);
    if (sizeOnCard_ != vertices_.size()) {
        sizeOnCard_ = vertices_.size();
        const size_t bytes = vertices_.size() * sizeof(MeshVertex);
        glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(bytes), vertices_.data(), GL_DYNAMIC_DRAW);
    } else if (changedBegin_ != changedEnd_) {
        constexpr size_t kChunkBytes = kChunkVertices * sizeof(MeshVertex);
        glBufferSubData(GL_TEXTURE_BUFFER, static_cast<GLintptr>(changedBegin_ * kChunkBytes),
                        static_cast<GLsizeiptr>((changedEnd_ - changedBegin_) * kChunkBytes),
                        &vertices_[static_cast<size_t>(changedBegin_) * kChunkVertices]);
    }
    changedBegin_ = changedEnd_ = 0;
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(textureUnit));
    glBindTexture(GL_TEXTURE_BUFFER, texture_);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32UI, buffer_);
}

}  // namespace engine
