#include "engine/render/PaintedGraphic.h"

#include "engine/paint/Atlas.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

void PaintedGraphic::AddTo(PaintBatch& batch, const Camera& camera) {
    const float alpha = AlphaFor(camera);
    if (alpha <= 0) return;
    Atlas& atlas = Interface::Atlas();
    if (atlasGeneration_ != atlas.Generation()) {
        atlasGeneration_ = atlas.Generation();
        vertices_.clear();
        Painter painter(vertices_, atlas, pixelsPerUnit_);
        Paint(painter);
    }
    PaintPlace place = Place(camera);
    place.alpha = alpha;
    batch.Add(vertices_, place);
}

PaintPlace PaintedGraphic::Place(const Camera&) const {
    const Matrix4& place = Object().LocalToWorld();
    return {Object().Position(), place.TransformDirection({1, 0, 0}), place.TransformDirection({0, 1, 0})};
}

}  // namespace engine
