#include "engine/render/TextRenderer.h"

namespace engine {

void TextRenderer::SetText(std::string_view text) {
    static const TextStyle style{.face = FontFace::Black, .size = 24, .align = TextAlign::Center, .wrap = false};
    if (layout_.Set(text, style)) Repaint();
}

void TextRenderer::Paint(Painter& painter) {
    layout_.Fit({0, 0});
    painter.Text(layout_, {0, 0}, {.outline = 6});
}

}  // namespace engine
