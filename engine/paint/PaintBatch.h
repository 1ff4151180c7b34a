#pragma once
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Math.h"
#include "engine/paint/Painter.h"

namespace engine {

/// Where a list of vertices appears: its origin, and where its two axes point. Over the screen that is a move and
/// perhaps a scale or a turn; for a canvas in the world, a plane in it.
struct PaintPlace {
    Vector3 origin;
    Vector3 right{1, 0, 0}, up{0, 1, 0};
    float alpha = 1;
};

/// Everything that one draw call shows, in painting order. It may be kept and drawn again while nothing changes.
class PaintBatch {
public:
    void Clear() { vertices_.clear(); }
    /// `clip` is in the units of the batch; only its x and y are looked at.
    void Add(std::span<const PaintVertex> vertices, const PaintPlace& place, const std::optional<Rect>& clip = {});
    /// What stands in its place already.
    void Add(const PaintBatch& other);
    std::span<const PaintVertex> Vertices() const { return vertices_; }

private:
    std::vector<PaintVertex> vertices_;
};

/// Adds what of a quad lies inside the rectangle, as quads again.
void AddClipped(const PaintVertex* quad, const Rect& clip, std::vector<PaintVertex>& target);

}  // namespace engine
