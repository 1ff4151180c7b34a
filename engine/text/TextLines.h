#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/base/Math.h"
#include "engine/text/TextPieces.h"

namespace engine {

/// Sprites are as high as a line and keep this part of the size free on both sides.
inline constexpr float kSpriteGap = 0.07f;

/// Between two glyphs of a text in pieces.
struct TextCursor {
    uint32_t piece = 0, glyph = 0;
    friend auto operator<=>(const TextCursor&, const TextCursor&) = default;
};

/// What lines are broken for. The size is the label's; pieces may have their own.
struct LineLimits {
    float size = 0, width = 0;
    bool wrap = true;
    float spacing = 1;
};

/// One line, measured from the text's top downwards.
struct TextLine {
    TextCursor begin, end;
    float width = 0;  // with its tail, without the blanks at its end
    float top = 0, baseline = 0, bottom = 0;
    TextAlign align = TextAlign::Left;
    std::shared_ptr<const ShapedWord> tail;  // a hyphen or "…" that the text itself does not have
    uint16_t tailLook = 0;
};

/// A piece of text, or a part of a word, in its place on a line.
struct LinePart {
    const TextPiece& piece;
    const TextLook& look;
    uint32_t index;  // of the piece
    uint32_t firstGlyph, endGlyph;
    float size, x, after;
};

/// A text broken into lines.
class TextLines {
public:
    void Break(const TextPieces& text, const LineLimits& limits);
    /// Leaves out what does not fit into the box, and ends each shortened line in "…".
    void Shorten(const TextPieces& text, const LineLimits& limits, float height);

    const std::vector<TextLine>& Lines() const { return lines_; }
    Vector2 Size() const { return size_; }
    /// Whether something had to be broken that should stay whole, as the box is narrower.
    bool BrokeWord() const { return brokeWord_; }

private:
    void AddLine(const TextPieces& text, const LineLimits& limits, TextCursor begin, TextCursor end);

    std::vector<TextLine> lines_;
    Vector2 size_;
    bool brokeWord_ = false;
};

/// The part of a piece between two glyphs, when it begins at `x`.
LinePart PartOf(const TextPieces& text, const LineLimits& limits, uint32_t piece, TextCursor begin, TextCursor end,
                float x);
/// Where a line begins that starts with this piece.
float IndentAt(const TextPieces& text, const LineLimits& limits, uint32_t piece);

template <class Use>
void ForEachPart(const TextPieces& text, const LineLimits& limits, const TextLine& line, Use use) {
    float x = IndentAt(text, limits, line.begin.piece);
    for (uint32_t i = line.begin.piece; TextCursor{i, 0} < line.end; ++i) {
        const LinePart part = PartOf(text, limits, i, line.begin, line.end, x);
        use(part);
        x = part.after;
    }
}

}  // namespace engine
