#include "engine/paint/Painter.h"

#include <algorithm>
#include <cmath>

#include "engine/paint/Atlas.h"
#include "engine/paint/Contrast.h"
#include "engine/paint/PaintBatch.h"
#include "engine/paint/PixelColor.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

/// The colour of a piece of text on its surface, worked out anew only where it changes.
class TextColors {
public:
    explicit TextColors(const TextPaint& paint) : paint_(paint), pixel_(ToPixel(paint.color)) {}

    uint32_t Of(const TextColor& color) {
        if (color == last_) return pixel_;
        last_ = color;
        Color shown = color.own ? color.color : paint_.color;
        if (color.own && paint_.surface) shown = Readable(shown, *paint_.surface);
        return pixel_ = ToPixel(shown.WithAlpha(paint_.color.a * color.color.a));
    }

private:
    const TextPaint& paint_;
    TextColor last_;
    uint32_t pixel_;
};

}  // namespace

void Painter::Copy(std::span<const PaintVertex> painted) {
    vertices_.insert(vertices_.end(), painted.begin(), painted.end());
}

void Painter::Add(const PaintVertex (&quad)[4]) {
    if (clip_) {
        AddClipped(quad, *clip_, vertices_);
    } else {
        vertices_.insert(vertices_.end(), quad, quad + 4);
    }
}

void Painter::Box(const Rect& rect, const BoxStyle& style) {
    if (rect.width <= 0 || rect.height <= 0) return;
    const Vector2 center = rect.Center(), half{rect.width / 2, rect.height / 2};
    const float margin = 1 / scale_ + style.softness / 2;  // for the smooth edge
    const Vector2 outer = half + Vector2{margin, margin};
    const Color bottom = style.bottom.value_or(style.top);
    const auto part = [&](Vector2 min, Vector2 max, float radius) {
        const auto corner = [&](float x, float y) {
            const Color color = Lerp(bottom, style.top, Clamp01((y + half.y) / rect.height));
            return PaintVertex{.position = {center.x + x, center.y + y, 0},
                               .texture = {x, y},
                               .color = ToPixel(color),
                               .rim = ToPixel(style.rim),
                               .halfSize = half,
                               .radius = std::min({radius, half.x, half.y}),
                               .rimWidth = style.rimWidth,
                               .softness = style.softness};
        };
        Add({corner(min.x, min.y), corner(max.x, min.y), corner(max.x, max.y), corner(min.x, max.y)});
    };
    const Corners& r = style.radius;
    if (r == Corners(r.topLeft)) {
        part(Vector2{} - outer, outer, r.topLeft);
        return;
    }
    part({-outer.x, 0}, {0, outer.y}, r.topLeft);
    part({0, 0}, outer, r.topRight);
    part(Vector2{} - outer, {0, 0}, r.bottomLeft);
    part({0, -outer.y}, {outer.x, 0}, r.bottomRight);
}

/// A piece of the atlas with its lower left corner at a whole pixel.
struct Painter::Sprite {
    const Atlas::Piece& piece;
    float x, y;  // in pixels
    uint32_t color;
    float grey = 0;
};

void Painter::AddSprite(const Sprite& sprite) {
    const Atlas::Piece& piece = sprite.piece;
    if (piece.size.x <= 0 || piece.size.y <= 0) return;
    const auto corner = [&](float right, float up) {
        return PaintVertex{
            .position = {(sprite.x + right * piece.size.x) / scale_, (sprite.y + up * piece.size.y) / scale_, 0},
            .texture = {piece.corner.x + right * piece.size.x, piece.corner.y + (1 - up) * piece.size.y},
            .color = sprite.color,
            .softness = sprite.grey};
    };
    Add({corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)});
}

void Painter::Picture(const Rect& rect, std::string_view name, const PictureStyle& style) {
    if (rect.width <= 0 || rect.height <= 0) return;
    Vector2 size{rect.width, rect.height};
    if (!style.stretch) {
        const Vector2 own = atlas_.PictureSize(name);
        size = own * std::min(size.x / own.x, size.y / own.y);
    }
    const auto pixels = [this](float units) { return static_cast<int>(std::max(1.0f, std::round(units * scale_))); };
    const Atlas::Piece& piece = atlas_.Picture(name, pixels(size.x), pixels(size.y));
    const Vector2 corner = (rect.Center() - size / 2) * scale_;
    AddSprite({piece, std::round(corner.x), std::round(corner.y), ToPixel(style.tint), style.grey});
}

void Painter::Text(const TextLayout& text, Vector2 origin, const TextPaint& paint) {
    if (paint.shadow != Vector2{}) {
        const Color color = paint.shadowColor.WithAlpha(paint.shadowColor.a * paint.color.a);
        Glyphs(text, origin + paint.shadow, paint, paint.outline, color);
        if (paint.outline > 0) Glyphs(text, origin + paint.shadow, paint, 0, color);
    }
    if (paint.outline > 0) Glyphs(text, origin, paint, paint.outline, paint.outlineColor);
    for (const PlacedSprite& sprite : text.Sprites()) {
        const Rect rect{origin.x + sprite.rect.x, origin.y + sprite.rect.y, sprite.rect.width, sprite.rect.height};
        Picture(rect, sprite.name, {.tint = Color{}.WithAlpha(paint.color.a * sprite.alpha)});
    }
    TextColors colors(paint);
    for (const PlacedBar& bar : text.Bars()) {
        const Vector2 a = origin + Vector2{bar.rect.x, bar.rect.y}, b = a + Vector2{bar.rect.width, bar.rect.height};
        const uint32_t color = colors.Of(bar.color);
        Plain({a, {b.x, a.y}, b, {a.x, b.y}}, color, color);
    }
    Glyphs(text, origin, paint, 0, {});
}

void Painter::Glyphs(const TextLayout& text, Vector2 origin, const TextPaint& paint, float outline,
                     const std::optional<Color>& only) {
    TextColors colors(paint);
    for (const PlacedGlyph& glyph : text.Glyphs()) {
        const Vector2 pen = (origin + glyph.pen) * scale_;
        const float quarters = std::round(pen.x * 4);
        const float x = std::floor(quarters / 4);
        const Atlas::Piece& piece = atlas_.Glyph(glyph.face, glyph.glyph, glyph.size * scale_,
                                                 static_cast<int>(quarters - x * 4), outline * scale_);
        const uint32_t color =
            only ? Faded(ToPixel(*only), std::lround(glyph.color.color.a * 255)) : colors.Of(glyph.color);
        AddSprite({piece, x - piece.pen.x, std::round(pen.y) - piece.pen.y, color});
    }
}

/// The first two corners have one colour, the others the second.
void Painter::Plain(const Vector2 (&corners)[4], uint32_t color, uint32_t farColor) {
    const auto corner = [](Vector2 p, uint32_t color) {
        return PaintVertex{.position = {p.x, p.y, 0}, .texture = {-1, -1}, .color = color};
    };
    Add({corner(corners[0], color), corner(corners[1], color), corner(corners[2], farColor),
         corner(corners[3], farColor)});
}

void Painter::Triangle(Vector2 a, Vector2 b, Vector2 c, const Color& color) {
    const uint32_t pixel = ToPixel(color);
    Plain({a, b, c, c}, pixel, pixel);
    // Half a pixel on either side of each edge would be right; a soft pixel outside looks the same and is simpler.
    const bool clockwise = (b.x - a.x) * (c.y - a.y) < (b.y - a.y) * (c.x - a.x);
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
        const Vector2 along = to - from;
        const Vector2 out =
            Vector2{along.y, -along.x} * ((clockwise ? -1 : 1) / (scale_ * std::max(along.Length(), 1e-6f)));
        Plain({from, to, to + out, from + out}, pixel, 0);
    }
}

void Painter::Line(Vector2 from, Vector2 to, float width, const Color& color) {
    const Vector2 along = to - from;
    const float length = along.Length();
    if (length <= 0) return;
    const Vector2 half{length / 2, width / 2}, middle = (from + to) / 2, right = along / length;
    const Vector2 outer = half + Vector2{1, 1} / scale_;
    const auto corner = [&](float x, float y) {
        const Vector2 p = middle + right * x + Vector2{-right.y, right.x} * y;
        return PaintVertex{.position = {p.x, p.y, 0}, .texture = {x, y}, .color = ToPixel(color), .halfSize = half};
    };
    Add({corner(-outer.x, -outer.y), corner(outer.x, -outer.y), corner(outer.x, outer.y), corner(-outer.x, outer.y)});
}

}  // namespace engine
