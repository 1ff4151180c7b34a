#include "engine/render/SpriteRenderer.h"

#include "engine/paint/Atlas.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

void SpriteRenderer::SetPicture(std::string name) {
    picture_ = std::move(name);
    Paint();
}

void SpriteRenderer::SetTint(Color tint) {
    tint_ = tint;
    Paint();
}

void SpriteRenderer::Paint() {
    constexpr float kPixels = 96;  // how finely the picture is drawn
    constexpr Rect kSquare{-0.5f, -0.5f, 1, 1};
    vertices_.clear();
    Painter painter(vertices_, Interface::Atlas(), kPixels);
    if (picture_.empty()) {
        painter.Box(kSquare, {.top = tint_});
    } else {
        painter.Picture(kSquare, picture_, {.tint = tint_});
    }
    atlasGeneration_ = Interface::Atlas().Generation();
}

void SpriteRenderer::AddTo(PaintBatch& batch, const Camera&) {
    if (atlasGeneration_ != Interface::Atlas().Generation()) Paint();
    const Matrix4& place = Object().LocalToWorld();
    batch.Add(vertices_,
              {Object().Position(), place.TransformDirection({1, 0, 0}), place.TransformDirection({0, 1, 0})});
}

}  // namespace engine
