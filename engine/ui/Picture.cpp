#include "engine/ui/Picture.h"

#include "engine/paint/Atlas.h"
#include "engine/paint/Pictures.h"
#include "engine/ui/Box.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"

namespace engine {

bool FromText(std::string_view text, Edge& edge) {
    constexpr std::string_view kNames[] = {"left", "top", "right", "bottom"};
    const auto found = std::ranges::find(kNames, text);
    edge = static_cast<Edge>(found - std::begin(kNames));
    return found != std::end(kNames);
}

/// A chest or a coffer would only be a dark blob.
static bool IsPlain(std::string_view sprite) {
    constexpr size_t kColorsOfASign = 2;
    const VectorPicture* drawing = Pictures::Find(sprite);
    return !drawing || drawing->ColorCount() <= kColorsOfASign;
}

template <class Value>
void Picture::Change(Value& member, const std::type_identity_t<Value>& value) {
    if (member == value) return;
    member = value;
    Repaint();
}

void Picture::SetSprite(std::string_view name) {
    if (name == sprite_) return;
    sprite_ = name;
    Repaint();
    if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
}
void Picture::SetFillAmount(float share) { Change(fill_, Clamp01(share)); }
void Picture::SetFillFrom(Edge edge) { Change(fillFrom_, edge); }
void Picture::SetGrey(bool grey) { Change(grey_, grey); }
void Picture::SetSign(bool sign) { Change(sign_, sign); }
void Picture::SetStretched(bool stretched) { Change(stretched_, stretched); }

void Picture::OnEnabled() {
    Enter(Transform());
    Graphic::OnEnabled();
}
void Picture::OnDisabled() {
    Leave(Transform());
    Graphic::OnDisabled();
}

Extent Picture::Measure(Axis axis, float) const {
    if (sprite_.empty()) return {};
    const Vector2 size = Interface::Atlas().PictureSize(sprite_);
    const float length = axis == Axis::Horizontal ? size.x : size.y;
    return {length, length};
}

PictureStyle Picture::Style() const {
    PictureStyle style{.tint = tint_, .grey = grey_ ? 1.0f : 0.0f, .stretch = stretched_};
    const Box* ground = Ground();
    if (!sign_ || !ground) return style;
    if (ground->Variant() == "disabled") {
        style.grey = 1;
        style.tint.a *= 0.5f;
    } else if (const auto content = ground->Looks().content; content && content->g < 0.5f && IsPlain(sprite_)) {
        style.tint = content->WithAlpha(tint_.a);  // a dark colour makes a silhouette
    }
    return style;
}

void Picture::Paint(Painter& painter, Vector2 size) {
    if (sprite_.empty() || fill_ <= 0) return;
    Rect shown{0, 0, size.x, size.y};
    if (fillFrom_ == Edge::Left || fillFrom_ == Edge::Right) {
        shown.width *= fill_;
        if (fillFrom_ == Edge::Right) shown.x = size.x - shown.width;
    } else {
        shown.height *= fill_;
        if (fillFrom_ == Edge::Top) shown.y = size.y - shown.height;
    }
    if (fill_ < 1) painter.Clip(shown);
    painter.Picture({0, 0, size.x, size.y}, sprite_, Style());
    painter.Clip({});
}

const Registered<Picture> kPicture{"Picture",
                                   {{"sprite", &Picture::SetSprite},
                                    {"tint", &Picture::SetTint},
                                    {"fillAmount", &Picture::SetFillAmount},
                                    {"fillFrom", &Picture::SetFillFrom},
                                    {"grey", &Picture::SetGrey},
                                    {"sign", &Picture::SetSign},
                                    {"stretched", &Picture::SetStretched},
                                    {"touch", &Picture::SetTakesTouches}}};

}  // namespace engine
