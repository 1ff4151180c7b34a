#include "engine/render/TextRenderer.h"

#include "engine/paint/Atlas.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

void TextRenderer::SetText(std::string_view text) {
    static const TextStyle style{.face = FontFace::Black, .size = 24, .align = TextAlign::Center, .wrap = false};
    if (layout_.Set(text, style)) Paint();
}

void TextRenderer::Paint() {
    constexpr float kPixels = 2;  // how finely the letters are drawn
    vertices_.clear();
    layout_.Fit({0, 0});
    Painter(vertices_, Interface::Atlas(), kPixels).Text(layout_, {0, 0}, {.outline = 6});
    atlasGeneration_ = Interface::Atlas().Generation();
}

void TextRenderer::AddTo(PaintBatch& batch, const Camera&) {
    if (atlasGeneration_ != Interface::Atlas().Generation()) Paint();
    const Matrix4& place = Object().LocalToWorld();
    batch.Add(vertices_,
              {Object().Position(), place.TransformDirection({1, 0, 0}), place.TransformDirection({0, 1, 0})});
}

}  // namespace engine
