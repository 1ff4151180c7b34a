#include "engine/render/ShadowMap.h"

#include <algorithm>
#include <array>
#include <epoxy/gl.h>

#include "engine/render/Light.h"

namespace engine {
namespace {

constexpr float kMostTexels = 4096;
constexpr float kSoftWidth = 0.065f;  // over which a shadow's edge fades, in the world
constexpr float kGap = 0.05f;         // how far behind its caster a shadow begins: small ledges throw none
constexpr int kTaps = 5;              // in a row, as the mesh shader does it
constexpr float kSizeStep = 2;        // the box grows in steps, so that edges do not crawl while the camera moves

struct Map {
    GLuint texture = 0, framebuffer = 0;
    GLint size = 0;

    explicit Map(int wantedSize) {
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &size);
        size = std::min(size, wantedSize);
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT24, size, size, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT,
                     nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        glGenFramebuffers(1, &framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, texture, 0);
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
    }
    static const Map& Of(ShadowQuality quality) {
        if (quality == ShadowQuality::Rough) {
            static const Map rough(1024);
            return rough;
        }
        static const Map fine(4096);
        return fine;
    }
};

}  // namespace

ShadowBox::ShadowBox(std::span<const Vector3> points) {
    const Vector3 back = Light::Main().toSun.Normalized();
    const Vector3 right = Cross(Vector3{0, 1, 0}, back).Normalized(), top = Cross(back, right);
    const auto seen = [&](Vector3 p) { return Vector3{Dot(p, right), Dot(p, top), Dot(p, back)}; };
    Vector3 low = seen(points[0]), high = low;
    for (const Vector3& point : points) {
        const Vector3 p = seen(point);
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }

    const Vector3 extent = high - low;
    size_ = std::ceil((std::max({extent.x, extent.y, extent.z}) + 2 * kSoftWidth) / kSizeStep) * kSizeStep;
    const float texel = size_ / kMostTexels;
    const float x = std::round((low.x + high.x) / 2 / texel) * texel,
                y = std::round((low.y + high.y) / 2 / texel) * texel;
    const float k = 2 / size_;
    toClip_ = {{right.x * k, top.x * k, -back.x * k, 0, right.y * k, top.y * k, -back.y * k, 0, right.z * k, top.z * k,
                -back.z * k, 0, -x * k, -y * k, (low.z + high.z) / 2 * k, 1}};
}

bool ShadowBox::Touches(const Bounds& bounds) const {
    const auto& m = toClip_.m;
    const Vector3 place = toClip_.TransformPoint(bounds.center);
    return std::abs(place.x) < 1 + bounds.ReachAlong({m[0], m[4], m[8]}) &&
           std::abs(place.y) < 1 + bounds.ReachAlong({m[1], m[5], m[9]});
}

void DrawShadowMap(const ShadowBox& box, const MeshList& list, WorldView& view, ShadowQuality quality) {
    const Map& map = Map::Of(quality);
    glBindFramebuffer(GL_FRAMEBUFFER, map.framebuffer);
    glViewport(0, 0, map.size, map.size);
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.5f, 4);
    glEnable(GL_DEPTH_CLAMP);  // whatever stands between the box and the sun counts as standing at its side
    list.DrawShadows(box.ToClip());
    glDisable(GL_DEPTH_CLAMP);
    glDisable(GL_POLYGON_OFFSET_FILL);

    glActiveTexture(GL_TEXTURE0 + kShadowMapUnit);
    glBindTexture(GL_TEXTURE_2D, map.texture);
    view.toShadowMap = Matrix4{{.5f, 0, 0, 0, 0, .5f, 0, 0, 0, 0, .5f, 0, .5f, .5f, .5f, 1}} * box.ToClip();
    view.toShadowMap.m[14] -= kGap / box.Size();
    view.shadowSoftness = kSoftWidth / kTaps / box.Size();
}

}  // namespace engine
