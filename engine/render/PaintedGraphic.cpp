/*
 * Keeps the painted vertices between frames and paints anew only when the atlas has another
 * generation than the one noted, which Repaint brings about with -1. Bounds and AddTo both go
 * through PaintIfChanged, so whichever comes first does the work.
 */
#include "engine/render/PaintedGraphic.h"

#include <algorithm>

#include "engine/paint/Atlas.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

void PaintedGraphic::PaintIfChanged() {
    Atlas& atlas = Interface::Atlas();
    if (atlasGeneration_ == atlas.Generation()) return;
    // Noted before painting, so that a change of generation during Paint leads to another painting
    // next time.
    atlasGeneration_ = atlas.Generation();
    vertices_.clear();
    Painter painter(vertices_, atlas, pixelsPerUnit_);
    Paint(painter);
    if (vertices_.empty()) {
        bounds_ = {};
        return;
    }
    // Starting from zero would always draw the origin into the bounds.
    Vector3 low = vertices_.front().position, high = low;
    for (const PaintVertex& vertex : vertices_) {
        low = {std::min(low.x, vertex.position.x), std::min(low.y, vertex.position.y), 0};
        high = {std::max(high.x, vertex.position.x), std::max(high.y, vertex.position.y), 0};
    }
    bounds_ = {low.x, low.y, high.x - low.x, high.y - low.y};
}

const Rect& PaintedGraphic::Bounds() {
    PaintIfChanged();
    return bounds_;
}

void PaintedGraphic::AddTo(PaintBatch& batch, const Camera& camera) {
    const float alpha = AlphaFor(camera);
    if (alpha <= 0) return;
    PaintIfChanged();
    PaintPlace place = Place(camera);
    // Kept out of the vertices, so fading needs no repainting.
    place.alpha = alpha;
    batch.Add(vertices_, place);
}

PaintPlace PaintedGraphic::Place(const Camera&) const {
    const Matrix4& place = Object().LocalToWorld();
    return {Object().Position(), place.TransformDirection({1, 0, 0}), place.TransformDirection({0, 1, 0})};
}

}  // namespace engine
