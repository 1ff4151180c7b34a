/*
 * Gathers what one frame shows and draws it with one instanced call for the shadows and one for
 * the picture. The order is Clear, Add for each mesh, Upload and then the draws, which take their
 * ranges from the lists but their data from the buffers, so an Add after Upload calls for another
 * Upload. All lists share the buffers in Card, so a list has to be drawn before another one is
 * uploaded.
 */
#include "engine/render/MeshList.h"

#include <algorithm>
#include <epoxy/gl.h>

#include "engine/render/Light.h"
#include "engine/render/MeshStore.h"
#include "engine/render/Shader.h"

namespace engine {
namespace {

// The shadow map has unit 2, so these two must keep clear of it.
constexpr int kMeshUnit = 0, kInstanceUnit = 1;

/// What stays on the graphics card from frame to frame.
struct Card {
    GLuint vertexArray = 0, chunks = 0, instances = 0, instanceTexture = 0;

    Card() {
        glGenBuffers(1, &chunks);
        glGenBuffers(1, &instances);
        glGenTextures(1, &instanceTexture);
        glGenVertexArrays(1, &vertexArray);
        glBindVertexArray(vertexArray);
        glEnableVertexAttribArray(0);
        // The attribute moves on once per instance and not per vertex: all vertices of a chunk get
        // the same pair of first vertex and instance.
        glVertexAttribDivisor(0, 1);
    }
    // The first call creates GL objects, so it needs a current graphics context.
    static const Card& Main() {
        static const Card card;
        return card;
    }
    void Bind() const {
        MeshStore::Main().Bind(kMeshUnit);
        glActiveTexture(GL_TEXTURE0 + kInstanceUnit);
        glBindTexture(GL_TEXTURE_BUFFER, instanceTexture);
        glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, instances);
        glBindVertexArray(vertexArray);
        // This has to stay bound until DrawChunks, whose attribute pointer refers to the buffer
        // bound at that moment.
        glBindBuffer(GL_ARRAY_BUFFER, chunks);
    }
};

Vector4 Pack(Color color) { return {color.r, color.g, color.b, color.a}; }
Vector4 Pack(Vector3 v, float w = 0) { return {v.x, v.y, v.z, w}; }

void SetView(Shader& shader, const WorldView& view) {
    static const ParameterId toClip("toClip"), toShadowMap("toShadowMap"), shadowSoftness("shadowSoftness");
    static const ParameterId toSun("toSun"), sun("sun"), sky("sky"), ground("ground");
    static const ParameterId lowland("lowland"), haze("haze"), focus("focus"), hazeRange("hazeRange"), lowest("lowest"),
        lowestShown("lowestShown");
    static const ParameterId meshes("meshes"), instances("instances"), shadowMap("shadowMap");
    const Light& light = Light::Main();
    shader.SetMatrix(toClip, view.toClip);
    shader.SetMatrix(toShadowMap, view.toShadowMap);
    shader.Set(shadowSoftness, view.shadowSoftness);
    shader.Set(toSun, Pack(light.toSun.Normalized()));
    shader.Set(sun, Pack(light.sun));
    shader.Set(sky, Pack(light.sky));
    shader.Set(ground, Pack(light.ground));
    // The alpha carries the share of paling, and 0 switches it off.
    shader.Set(lowland, Pack(light.lowland.WithAlpha(view.hasHaze ? light.lowlandShare : 0)));
    shader.Set(lowest, light.lowest);
    shader.Set(haze, Pack(light.haze.WithAlpha(view.hasHaze ? 1 : 0)));
    shader.Set(focus, Pack(view.focus));
    // With a sight of 2 the usual range from 9 to 18 becomes 18 to 36.
    shader.Set(hazeRange, Vector4{light.hazeStart * view.sight, light.hazeEnd * view.sight});
    shader.Set(lowestShown, view.lowestShown);
    shader.Set(meshes, kMeshUnit);
    shader.Set(instances, kInstanceUnit);
    shader.Set(shadowMap, kShadowMapUnit);
}

}  // namespace

void MeshInstance::Place(const Matrix4& localToWorld) {
    const auto& m = localToWorld.m;
    // The matrix lies in columns, so row 0 is made of m[0], m[4], m[8] and m[12], the last being
    // the shift along x.
    for (size_t row = 0; row < 3; ++row) placement[row] = {m[row], m[4 + row], m[8 + row], m[12 + row]};
}

void MeshList::Clear() {
    instances_.clear();
    shadows_.clear();
    seen_.clear();
}

void MeshList::Add(const Mesh& mesh, const MeshInstance& instance, bool isSeen, bool castsShadow) {
    const uint32_t index = static_cast<uint32_t>(instances_.size());
    instances_.push_back(instance);
    for (uint32_t i = 0; i < mesh.ChunkCount(); ++i) {
        // A mesh of two chunks from chunk 5 on gives two entries, for the chunks 5 and 6, both
        // with the same instance.
        const Chunk chunk{(mesh.FirstChunk() + i) * MeshStore::kChunkVertices, index};
        if (isSeen) seen_.push_back(chunk);
        if (castsShadow) shadows_.push_back(chunk);
    }
}

void MeshList::Upload() {
    const Card& card = Card::Main();
    glBindBuffer(GL_TEXTURE_BUFFER, card.instances);
    glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(instances_.size() * sizeof(MeshInstance)),
                 instances_.data(), GL_STREAM_DRAW);

    const size_t count = shadows_.size() + seen_.size();
    glBindBuffer(GL_ARRAY_BUFFER, card.chunks);
    // This only makes room for both lists. The shadows are filled in first and the seen chunks
    // behind them, which is the order that Draw counts on.
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(count * sizeof(Chunk)), nullptr, GL_STREAM_DRAW);
    size_t first = 0;
    const auto append = [&](const std::vector<Chunk>& chunks) {
        glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(first * sizeof(Chunk)),
                        static_cast<GLsizeiptr>(chunks.size() * sizeof(Chunk)), chunks.data());
        first += chunks.size();
    };
    append(shadows_);
    append(seen_);
}

void MeshList::DrawShadows(const Matrix4& toClip) const {
    Card::Main().Bind();
    Shader& shader = Shader::Get("mesh", "shadow");
    shader.Use();
    // Only the matrix matters for this pass; the rest of the view keeps its defaults.
    SetView(shader, {toClip});
    DrawChunks(0, shadows_.size());
}

void MeshList::Draw(const WorldView& view) const {
    Card::Main().Bind();
    Shader& shader = Shader::Get("mesh");
    shader.Use();
    SetView(shader, view);
    DrawChunks(shadows_.size(), seen_.size());
}

void MeshList::DrawChunks(size_t first, size_t count) {
    // The draw call counts instances from 0, so the offset picks the list. An entry has 8 bytes:
    // after 10 shadow chunks the seen ones start at byte 80.
    glVertexAttribIPointer(0, 2, GL_UNSIGNED_INT, sizeof(Chunk), reinterpret_cast<const void*>(first * sizeof(Chunk)));
    glDrawArraysInstanced(GL_TRIANGLES, 0, MeshStore::kChunkVertices, static_cast<GLsizei>(count));
}

}  // namespace engine
