#include "engine/ui/Box.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Registered.h"

namespace engine {

void Box::SetSkin(std::string_view name) {
    if (name == skin_) return;
    skin_ = name;
    Change();
}
void Box::SetVariant(std::string_view variant) {
    if (variant == variant_) return;
    variant_ = variant;
    Change();
}
void Box::SetFace(std::optional<Color> face) {
    if (face == face_) return;
    face_ = face;
    Change();
}

void Box::SetAccent(std::optional<Color> accent) {
    if (accent == accent_) return;
    accent_ = accent;
    Change();
}

Color Box::Face() const {
    for (const Box* below = looks_.accent && !face_ ? this : nullptr; below; below = below->Ground())
        if (below->accent_) return *below->accent_;
    return looks_.face;
}

void Box::Change() {
    if (skin_.empty()) return;  // its name is still to come
    looks_ = Skin::Find(skin_, variant_);
    if (face_ && variant_ != "disabled") looks_.face = *face_;
    Repaint();
    Canvas* canvas = IsActiveAndEnabled() ? Transform().FindCanvas() : nullptr;
    if (canvas) canvas->RepaintOn(*this);
}

void Box::SetSink(float sink) {
    if (sink == sink_) return;
    sink_ = sink;
    Repaint();
}

void Box::Join(CanvasWalk& walk) {
    Graphic::Join(walk);
    walk.StandOn(*this);
}

void Box::Paint(Painter& painter, Vector2 size) {
    Skin skin = looks_;
    skin.face = Face();
    for (Color* color : {&skin.face, &skin.lipColor, &skin.rimColor})
        *color = {color->r * tint_.r, color->g * tint_.g, color->b * tint_.b, color->a * tint_.a};
    skin.Paint(painter, {0, 0, size.x, size.y}, sink_);
}

const Registered<Box> kBox{"Box",
                           {{"skin", &Box::SetSkin},
                            {"variant", &Box::SetVariant},
                            {"face", [](Box& box, Color color) { box.SetFace(color); }},
                            {"accent", [](Box& box, Color color) { box.SetAccent(color); }},
                            {"tint", &Box::SetTint},
                            {"touch", &Box::SetTakesTouches}}};

}  // namespace engine
