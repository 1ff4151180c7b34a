#include "engine/paint/PaintPass.h"

#include <cstddef>
#include <epoxy/gl.h>

#include "engine/render/Shader.h"

namespace engine {
namespace {

struct Attribute {
    int count;
    GLenum type;
    size_t offset;
};

/// In the order of the shader's locations.
constexpr Attribute kAttributes[] = {
    {3, GL_FLOAT, offsetof(PaintVertex, position)},      {2, GL_FLOAT, offsetof(PaintVertex, texture)},
    {4, GL_UNSIGNED_BYTE, offsetof(PaintVertex, color)}, {4, GL_UNSIGNED_BYTE, offsetof(PaintVertex, rim)},
    {4, GL_FLOAT, offsetof(PaintVertex, halfSize)},      {1, GL_FLOAT, offsetof(PaintVertex, softness)},
};

}  // namespace

PaintPass::~PaintPass() {
    if (!layout_) return;
    glDeleteVertexArrays(1, &layout_);
    glDeleteBuffers(1, &vertices_);
    glDeleteBuffers(1, &indices_);
}

void PaintPass::Make() {
    glGenVertexArrays(1, &layout_);
    glGenBuffers(1, &vertices_);
    glGenBuffers(1, &indices_);
    glBindVertexArray(layout_);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    for (GLuint i = 0; i < std::size(kAttributes); ++i) {
        const Attribute& attribute = kAttributes[i];
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, attribute.count, attribute.type, GL_TRUE, sizeof(PaintVertex),
                              reinterpret_cast<const void*>(attribute.offset));
    }
}

void PaintPass::SendIndices(size_t quads) {
    if (quads <= indexedQuads_) return;
    indexedQuads_ = std::max<size_t>(quads, indexedQuads_ * 2);
    std::vector<uint32_t> indices;
    indices.reserve(indexedQuads_ * 6);
    for (uint32_t corner = 0; corner < indexedQuads_ * 4; corner += 4) {
        for (const uint32_t step : {0, 1, 2, 0, 2, 3}) indices.push_back(corner + step);
    }
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof(uint32_t)), indices.data(),
                 GL_STATIC_DRAW);
}

void PaintPass::Draw(const PaintBatch& batch, const Matrix4& toClip, const Haze& haze) {
    static const ParameterId kToClip("_ToClip"), kFocus("_Focus"), kHaze("_Haze"), kHazeRange("_HazeRange");
    const std::span<const PaintVertex> vertices = batch.Vertices();
    if (vertices.empty()) return;
    if (!layout_) Make();

    Shader& shader = Shader::Get("paint");
    shader.Use();
    shader.SetMatrix(kToClip, toClip);
    shader.Set(kFocus, Vector4{haze.focus.x, haze.focus.y, haze.focus.z});
    shader.Set(kHaze, Vector4{haze.color.r, haze.color.g, haze.color.b});
    shader.Set(kHazeRange, Vector4{haze.start, haze.end});
    glActiveTexture(GL_TEXTURE0);
    atlas_.Bind();
    glBindVertexArray(layout_);
    SendIndices(vertices.size() / 4);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(vertices.size() / 4 * 6), GL_UNSIGNED_INT, nullptr);
    glBindVertexArray(0);
}

}  // namespace engine
