#include "engine/ui/Label.h"

#include <cmath>

#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr Color kPaper = Color::Hex(0xFFF4E0);

template <auto Member>
constexpr auto kStyle = [](Label& label, std::decay_t<decltype(std::declval<TextStyle>().*Member)> value) {
    TextStyle style = label.Style();
    style.*Member = value;
    label.SetStyle(style);
};

}  // namespace

void Label::SetText(std::string_view text) {
    languageChange_.End();
    Write(text);
}

void Label::SetCaption(const Caption& caption) {
    SetText(caption.text);
    if (caption.term.empty()) return;
    languageChange_ = Caption::Changed().Subscribe(
        [this, term = caption.term] { Write(Caption::Find(term).value_or(std::string())); });
}

void Label::Write(std::string_view text) {
    if (layout_.Set(text, style_)) MarkRoomChanged();
}

void Label::SetStyle(const TextStyle& style) {
    style_ = style;
    if (layout_.Set(std::string(layout_.Text()), style_)) MarkRoomChanged();
}

void Label::MarkRoomChanged() {
    Repaint();
    if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
}

void Label::SetColor(std::optional<Color> color) {
    if (color == color_) return;
    color_ = color;
    Repaint();
}

Color Label::Tint() const {
    Color color = color_.value_or(kPaper);
    for (const Box* ground = color_ ? nullptr : Ground(); ground; ground = ground->Ground()) {
        if (!ground->Looks().content) continue;
        color = *ground->Looks().content;
        break;
    }
    return color;
}

void Label::SetAlpha(float alpha) {
    if (alpha == alpha_) return;
    alpha_ = alpha;
    Repaint();
}
void Label::SetOutline(float width) {
    outline_ = width;
    Repaint();
}
void Label::SetOutlineColor(Color color) {
    outlineColor_ = color;
    Repaint();
}
void Label::SetShadow(bool shadow) {
    shadow_ = shadow;
    Repaint();
}

Vector2 Label::TextSize() {
    layout_.Fit(Transform().Size());
    return layout_.TextSize();
}

std::optional<Vector2> Label::PlaceOf(Vector2 pixel) const {
    const Canvas* canvas = Transform().FindCanvas();
    const auto place = canvas ? canvas->PixelToLocal(Object(), pixel) : std::nullopt;
    const Rect rect = Transform().LocalRect();
    return place ? std::optional(*place - Vector2{rect.x, rect.y}) : std::nullopt;
}

std::optional<std::string_view> Label::LinkAt(Vector2 pixel) const {
    const auto place = PlaceOf(pixel);
    return place ? layout_.LinkAt(*place) : std::nullopt;
}

size_t Label::ByteAt(Vector2 pixel) const { return layout_.ByteAt(PlaceOf(pixel).value_or(Vector2{})); }

float Label::LeftOf(size_t byte) {
    layout_.Fit(Transform().Size());
    return layout_.CaretAt(byte).x;
}

void Label::OnEnabled() {
    Enter(Transform());
    Graphic::OnEnabled();
    Layout::MarkDirty(Transform());
}
void Label::OnDisabled() {
    Leave(Transform());
    Graphic::OnDisabled();
}

Extent Label::Measure(Axis axis, float width) const {
    // Rounded up, so that a text that gets what it asked for is not broken.
    if (axis == Axis::Horizontal) {
        const float all = std::ceil(layout_.PreferredSize().x);
        if (style_.ellipsis || style_.minSize > 0) return {0, all};
        // What may be broken into lines is not broken into letters.
        return {style_.wrap ? std::min(all, 3 * style_.size) : all, all};
    }
    const float height = std::ceil(layout_.PreferredSize(style_.wrap ? width : INFINITY).y);
    if (!style_.wrap || !style_.ellipsis || style_.minSize <= 0) return {height, height};
    // What may be cut gives way first, down to its smallest letters.
    TextStyle smallest = style_;
    smallest.size = style_.minSize;
    TextLayout small;
    small.Set(layout_.Text(), smallest);
    return {std::min(height, std::ceil(small.PreferredSize(width).y)), height};
}

void Label::Paint(Painter& painter, Vector2 size) {
    layout_.Fit(size);
    TextPaint paint{.color = Tint(), .outline = outline_};
    if (outlineColor_) paint.outlineColor = *outlineColor_;
    for (Color* part : {&paint.color, &paint.outlineColor, &paint.shadowColor}) part->a *= alpha_;
    if (shadow_) paint.shadow = {0, -2};
    for (const Box* ground = Ground(); ground && !paint.surface; ground = ground->Ground())
        if (ground->Face().a == 1) paint.surface = ground->Face();
    painter.Text(layout_, {0, 0}, paint);
}

const Registered<Label> kLabel{"Label",
                               {{"text", &Label::SetCaption},
                                {"size", kStyle<&TextStyle::size>},
                                {"face", kStyle<&TextStyle::face>},
                                {"align", kStyle<&TextStyle::align>},
                                {"anchor", kStyle<&TextStyle::anchor>},
                                {"minSize", kStyle<&TextStyle::minSize>},
                                {"wrap", kStyle<&TextStyle::wrap>},
                                {"ellipsis", kStyle<&TextStyle::ellipsis>},
                                {"literal", kStyle<&TextStyle::literal>},
                                {"spacing", kStyle<&TextStyle::lineSpacing>},
                                {"color", [](Label& label, Color color) { label.SetColor(color); }},
                                {"alpha", &Label::SetAlpha},
                                {"outline", &Label::SetOutline},
                                {"outlineColor", &Label::SetOutlineColor},
                                {"shadow", &Label::SetShadow},
                                {"touch", &Label::SetTakesTouches}}};

}  // namespace engine
