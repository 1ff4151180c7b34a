#include "engine/render/SpriteRenderer.h"

namespace engine {

void SpriteRenderer::SetPicture(std::string name) {
    picture_ = std::move(name);
    Repaint();
}

void SpriteRenderer::SetTint(Color tint) {
    tint_ = tint;
    Repaint();
}

void SpriteRenderer::Paint(Painter& painter) {
    constexpr Rect kSquare{-0.5f, -0.5f, 1, 1};
    if (picture_.empty()) {
        painter.Box(kSquare, {.top = tint_});
    } else {
        painter.Picture(kSquare, picture_, {.tint = tint_});
    }
}

}  // namespace engine
