#include "engine/paint/PaintBatch.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/paint/PixelColor.h"

namespace engine {
namespace {

uint32_t LerpPixel(uint32_t a, uint32_t b, float t) {
    if (a == b) return a;
    const auto part = static_cast<uint32_t>(std::lround(t * 255));
    return Faded(a, 255 - part) + Faded(b, part);
}

PaintVertex Between(const PaintVertex& a, const PaintVertex& b, float t) {
    PaintVertex vertex = a;
    vertex.position = Lerp(a.position, b.position, t);
    vertex.texture = Lerp(a.texture, b.texture, t);
    vertex.color = LerpPixel(a.color, b.color, t);
    return vertex;
}

/// A quad cut at up to four lines has at most eight corners.
struct Polygon {
    std::array<PaintVertex, 8> corners;
    size_t count = 0;
    void Add(const PaintVertex& corner) { corners[count++] = corner; }
};

/// Keeps the side on which `depth` is not negative.
template <class Depth>
Polygon Cut(const Polygon& polygon, Depth depth) {
    Polygon result;
    for (size_t i = 0; i < polygon.count; ++i) {
        const PaintVertex& here = polygon.corners[i];
        const PaintVertex& next = polygon.corners[(i + 1) % polygon.count];
        const float a = depth(here.position), b = depth(next.position);
        if (a >= 0) result.Add(here);
        if ((a >= 0) != (b >= 0)) result.Add(Between(here, next, a / (a - b)));
    }
    return result;
}

}  // namespace

void AddClipped(const PaintVertex* quad, const Rect& clip, std::vector<PaintVertex>& target) {
    const std::span corners(quad, 4);
    const auto all = [&](auto condition) { return std::ranges::all_of(corners, condition, &PaintVertex::position); };
    if (all([&](Vector3 p) { return p.x <= clip.x; }) || all([&](Vector3 p) { return p.x >= clip.Right(); }) ||
        all([&](Vector3 p) { return p.y <= clip.y; }) || all([&](Vector3 p) { return p.y >= clip.Top(); })) {
        return;
    }
    if (all([&](Vector3 p) { return p.x >= clip.x && p.x <= clip.Right() && p.y >= clip.y && p.y <= clip.Top(); })) {
        target.insert(target.end(), corners.begin(), corners.end());
        return;
    }
    Polygon polygon;
    for (const PaintVertex& corner : corners) polygon.Add(corner);
    polygon = Cut(polygon, [&](Vector3 p) { return p.x - clip.x; });
    polygon = Cut(polygon, [&](Vector3 p) { return clip.Right() - p.x; });
    polygon = Cut(polygon, [&](Vector3 p) { return p.y - clip.y; });
    polygon = Cut(polygon, [&](Vector3 p) { return clip.Top() - p.y; });
    for (size_t i = 1; i + 1 < polygon.count; i += 2) {
        const size_t last = std::min(i + 2, polygon.count - 1);
        for (const size_t corner : {size_t{0}, i, i + 1, last}) target.push_back(polygon.corners[corner]);
    }
}

void PaintBatch::Add(const PaintBatch& other) {
    vertices_.insert(vertices_.end(), other.vertices_.begin(), other.vertices_.end());
}

void PaintBatch::Add(std::span<const PaintVertex> vertices, const PaintPlace& place, const std::optional<Rect>& clip) {
    const auto alpha = static_cast<uint32_t>(std::lround(Clamp01(place.alpha) * 255));
    if (alpha == 0) return;
    const auto placed = [&](const PaintVertex& vertex) {
        PaintVertex result = vertex;
        result.position = place.origin + place.right * vertex.position.x + place.up * vertex.position.y;
        result.color = Faded(vertex.color, alpha);
        result.rim = Faded(vertex.rim, alpha);
        return result;
    };
    for (size_t i = 0; i + 4 <= vertices.size(); i += 4) {
        const PaintVertex quad[4] = {placed(vertices[i]), placed(vertices[i + 1]), placed(vertices[i + 2]),
                                     placed(vertices[i + 3])};
        if (clip) {
            AddClipped(quad, *clip, vertices_);
        } else {
            vertices_.insert(vertices_.end(), quad, quad + 4);
        }
    }
}

}  // namespace engine
