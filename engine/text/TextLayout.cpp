#include "engine/text/TextLayout.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kTolerance = 0.04f;  // less than what a line may be too long before it is shortened

/// How much of the free room lies before the text.
float Share(TextAlign align) { return align == TextAlign::Left ? 0 : align == TextAlign::Center ? 0.5f : 1; }
float Share(TextAnchor anchor) { return anchor == TextAnchor::Top ? 0 : anchor == TextAnchor::Middle ? 0.5f : 1; }

}  // namespace

TextLayout::TextLayout() = default;
TextLayout::~TextLayout() = default;

std::span<const PlacedGlyph> TextLayout::Glyphs() const { return glyphs_; }
std::span<const PlacedSprite> TextLayout::Sprites() const { return sprites_; }
std::span<const PlacedBar> TextLayout::Bars() const { return bars_; }
std::span<const PlacedLink> TextLayout::Links() const { return links_; }

bool TextLayout::Set(std::string_view text, const TextStyle& style) {
    if (text == text_ && style == style_) return false;
    text_ = text;
    style_ = style;
    ReadPieces(text_, style.face, style.align, style.literal, pieces_);
    box_.reset();
    return true;
}

bool TextLayout::Fit(Vector2 box) {
    if (box_ == box) return false;
    box_ = box;
    limits_ = {style_.size, box.x, style_.wrap, style_.lineSpacing};
    ChooseSize(box);
    if (style_.ellipsis) lines_.Shorten(pieces_, limits_, box.y);
    Place();
    return true;
}

Vector2 TextLayout::PreferredSize(float maxWidth) const {
    static TextLines scratch;  // keeps its memory
    scratch.Break(pieces_, {style_.size, maxWidth, style_.wrap, style_.lineSpacing});
    return scratch.Size();
}

/// Half units are fine enough: nobody sees the step, and texts of one kind mostly agree.
void TextLayout::ChooseSize(Vector2 box) {
    const auto fits = [&](float size) {
        limits_.size = size;
        lines_.Break(pieces_, limits_);
        return lines_.Size().x <= box.x + kTolerance && lines_.Size().y <= box.y + kTolerance && !lines_.BrokeWord();
    };
    if (fits(style_.size) || style_.minSize <= 0 || style_.minSize >= style_.size) return;
    int tooLarge = static_cast<int>(std::ceil((style_.size - style_.minSize) * 2));
    int good = 0;
    while (tooLarge - good > 1) {
        const int middle = (good + tooLarge) / 2;
        (fits(style_.minSize + static_cast<float>(middle) / 2) ? good : tooLarge) = middle;
    }
    fits(style_.minSize + static_cast<float>(good) / 2);
}

float TextLayout::LeftOf(const TextLine& line) const { return (box_->x - line.width) * Share(line.align); }

float TextLayout::TopOfText() const { return box_->y - (box_->y - lines_.Size().y) * Share(style_.anchor); }

void TextLayout::Place() {
    glyphs_.clear();
    sprites_.clear();
    bars_.clear();
    links_.clear();
    for (const TextLine& line : lines_.Lines()) PlaceLine(line, LeftOf(line), TopOfText() - line.baseline);
}

void TextLayout::PlaceLine(const TextLine& line, float left, float baseline) {
    // A bar or a link runs on through the blanks between its words.
    bool barRuns = false, linkRuns = false;
    ForEachPart(pieces_, limits_, line, [&](const LinePart& part) {
        const TextLook& look = part.look;
        barRuns = barRuns && look.underlined;
        linkRuns = linkRuns && look.link == links_.back().id;
        if (!part.piece.IsVisible()) return;

        const float x = left + part.x, right = left + part.after;
        if (look.underlined) {
            const float width = Fonts::kUnderlineWidth * part.size;
            const float y = baseline - Fonts::kUnderlineOffset * part.size - width / 2;
            if (!std::exchange(barRuns, true)) bars_.push_back({{x, y, 0, width}, look.underline});
            bars_.back().rect.width = right - bars_.back().rect.x;
        }
        if (!look.link.empty()) {
            const Rect start{x, baseline + line.baseline - line.bottom, 0, line.bottom - line.top};
            if (!std::exchange(linkRuns, true)) links_.push_back({start, look.link});
            links_.back().rect.width = right - links_.back().rect.x;
        }
        const Vector2 pen{x, baseline + look.raise.In(part.size, Fonts::kLineHeight * part.size)};
        if (part.piece.kind == TextPiece::Sprite) {
            const float side = Fonts::kLineHeight * part.size;
            const Rect rect{pen.x + kSpriteGap * part.size, pen.y - Fonts::kDescent * part.size, side, side};
            sprites_.push_back({rect, part.piece.name, look.color.color.a});
        } else {
            PlaceWord(*part.piece.word, part.firstGlyph, part.endGlyph, pen, part.size, look.color);
        }
    });
    if (!line.tail) return;
    const TextLook& look = pieces_.looks[line.tailLook];
    const float size = look.Size(limits_.size);
    const float x = left + line.width - line.tail->width * size;
    PlaceWord(*line.tail, 0, static_cast<uint32_t>(line.tail->glyphs.size()), {x, baseline}, size, look.color);
}

void TextLayout::PlaceWord(const ShapedWord& word, uint32_t first, uint32_t end, Vector2 pen, float size,
                           const TextColor& color) {
    for (uint32_t i = first; i < end; ++i) {
        const ShapedWord::Glyph& glyph = word.glyphs[i];
        glyphs_.push_back({pen + Vector2{glyph.x, glyph.y} * size, size, glyph.glyph, word.face, color});
        pen.x += glyph.advance * size;
    }
}

std::optional<std::string_view> TextLayout::LinkAt(Vector2 point) const {
    const auto link = std::ranges::find_if(links_, [&](const PlacedLink& link) { return link.rect.Contains(point); });
    return link == links_.end() ? std::nullopt : std::optional(link->id);
}

template <class Use>
void TextLayout::ForEachCaret(const TextLine& line, Use use) const {
    const float left = LeftOf(line);
    float end = left;
    ForEachPart(pieces_, limits_, line, [&](const LinePart& part) {
        float x = left + part.x;
        if (!part.piece.word) use(part.piece.begin, x);
        for (uint32_t i = part.firstGlyph; i < part.endGlyph; ++i) {
            const ShapedWord::Glyph& glyph = part.piece.word->glyphs[i];
            use(part.piece.begin + glyph.source, x);
            x += glyph.advance * part.size;
        }
        end = left + part.after;
    });
    const bool wraps = line.end.piece < pieces_.pieces.size();
    const TextPiece* next = wraps ? &pieces_.pieces[line.end.piece] : nullptr;
    const uint32_t inside = next && line.end.glyph > 0 ? next->word->glyphs[line.end.glyph].source : 0;
    use(next ? next->begin + inside : static_cast<uint32_t>(text_.size()), end);
}

Rect TextLayout::CaretAt(size_t byte) const {
    Rect caret;
    for (const TextLine& line : lines_.Lines()) {
        ForEachCaret(line, [&](uint32_t at, float x) {
            if (at <= byte) caret = {x, TopOfText() - line.bottom, 0, line.bottom - line.top};
        });
    }
    return caret;
}

size_t TextLayout::ByteAt(Vector2 point) const {
    const float depth = TopOfText() - point.y;
    const auto& lines = lines_.Lines();
    auto line = std::ranges::find_if(lines, [depth](const TextLine& line) { return depth < line.bottom; });
    if (line == lines.end()) --line;

    size_t nearest = 0;
    float distance = std::numeric_limits<float>::infinity();
    ForEachCaret(*line, [&](uint32_t at, float x) {
        if (std::abs(x - point.x) >= distance) return;
        distance = std::abs(x - point.x);
        nearest = at;
    });
    return nearest;
}

}  // namespace engine
