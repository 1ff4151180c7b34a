#include "game/map/signs/SignText.h"

#include "engine/ui/Registered.h"

namespace game {

void SignText::SetText(std::string_view text) {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 22, .align = engine::TextAlign::Center, .wrap = false};
    if (layout_.Set(text, style)) Repaint();
}

void SignText::Fade(bool hasRoom, float seconds) {
    constexpr float kFadeTime = 0.2f;
    alpha_ = engine::Clamp01(alpha_ + (hasRoom ? seconds : -seconds) / kFadeTime);
}

void SignText::Paint(engine::Painter& painter) {
    layout_.Fit({0, 0});
    painter.Text(layout_, {0, 0}, {.outline = 6});
}

const engine::Registered<SignText> kSignText{
    "SignText", {{"order", [](SignText& text, int order) { text.SetSortingOrder(order); }}}};

}  // namespace game
