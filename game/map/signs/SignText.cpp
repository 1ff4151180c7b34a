#include "game/map/signs/SignText.h"

#include "engine/ui/Registered.h"

namespace game {

void SignText::SetText(std::string_view text) {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 22, .align = engine::TextAlign::Center, .wrap = false};
    if (layout_.Set(text, style)) Repaint();
}

void SignText::Paint(engine::Painter& painter) {
    layout_.Fit({0, 0});
    painter.Text(layout_, {0, 0}, {.outline = 6});
}

const engine::Registered<SignText> kSignText{
    "SignText", {{"order", [](SignText& text, int order) { text.SetSortingOrder(order); }}}};

}  // namespace game
