#include "engine/text/TextLines.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kTolerance = 0.05f;  // so that a text fits the size that it asked for

/// The look at a line's end decides the way to the next line.
const TextLook& LookAt(const TextPieces& text, TextCursor cursor) {
    static const TextLook kPlain;
    if (text.pieces.empty()) return kPlain;
    return text.LookOf(text.pieces[std::min<size_t>(cursor.piece, text.pieces.size() - 1)]);
}

/// The first glyph of the part that would pass the line's end.
uint32_t GlyphThatPasses(const LinePart& part, float lineEnd) {
    float x = part.x;
    uint32_t glyph = part.firstGlyph;
    while (glyph < part.endGlyph && (x += part.piece.word->glyphs[glyph].advance * part.size) <= lineEnd) ++glyph;
    return glyph;
}

float VisibleWidth(const TextPieces& text, const LineLimits& limits, const TextLine& line) {
    float width = 0;
    ForEachPart(text, limits, line, [&](const LinePart& part) {
        if (part.piece.IsVisible()) width = std::max(width, part.after);
    });
    return width;
}

/// Whether a line that is wrapped here shows a hyphen.
bool EndsInSoftHyphen(const TextPieces& text, TextCursor end) {
    if (end.piece == 0 || end.glyph > 0 || end.piece >= text.pieces.size()) return false;
    return text.pieces[end.piece - 1].kind == TextPiece::SoftHyphen &&
           text.pieces[end.piece].kind != TextPiece::NewLine;
}

/// Answers how wide the tail is.
float AddTail(const TextPieces& text, const LineLimits& limits, TextLine& line, std::string_view tail) {
    const TextLook& look = LookAt(text, line.begin);
    line.tail = Fonts::Shape(look.face, tail);
    line.tailLook = static_cast<uint16_t>(&look - text.looks.data());
    return line.tail->width * look.Size(limits.size);
}

void ShortenLine(const TextPieces& text, const LineLimits& limits, TextLine& line) {
    const float tailWidth = AddTail(text, limits, line, "…");

    TextCursor end = line.begin;
    bool full = false;
    ForEachPart(text, limits, line, [&](const LinePart& part) {
        if (full) return;
        full = part.after > limits.width - tailWidth;
        if (!full) end = std::min(line.end, {part.index + 1, 0});
        if (full && part.piece.word) end = {part.index, GlyphThatPasses(part, limits.width - tailWidth)};
    });
    line.end = end;
    line.width = VisibleWidth(text, limits, line) + tailWidth;
}

}  // namespace

float IndentAt(const TextPieces& text, const LineLimits& limits, uint32_t piece) {
    const TextLook& look = LookAt(text, {piece, 0});
    return look.indent.In(look.Size(limits.size), limits.width);
}

LinePart PartOf(const TextPieces& text, const LineLimits& limits, uint32_t index, TextCursor begin, TextCursor end,
                float x) {
    const TextPiece& piece = text.pieces[index];
    const TextLook& look = text.LookOf(piece);
    const float size = look.Size(limits.size);
    LinePart part{piece, look, index, 0, 0, size, x, x};
    if (piece.word) {
        part.firstGlyph = index == begin.piece ? begin.glyph : 0;
        part.endGlyph = index == end.piece ? end.glyph : static_cast<uint32_t>(piece.word->glyphs.size());
        for (uint32_t i = part.firstGlyph; i < part.endGlyph; ++i) part.after += piece.word->glyphs[i].advance * size;
    } else if (piece.kind == TextPiece::Sprite) {
        part.after += (Fonts::kLineHeight + 2 * kSpriteGap) * size;
    } else if (piece.kind == TextPiece::Jump) {
        const bool unknown = piece.to.unit == TextLength::Percent && !std::isfinite(limits.width);
        if (!unknown) part.after = piece.to.In(size, limits.width);
    }
    return part;
}

void TextLines::Break(const TextPieces& text, const LineLimits& limits) {
    lines_.clear();
    size_ = {};
    brokeWord_ = false;

    const auto count = static_cast<uint32_t>(text.pieces.size());
    const float lineEnd = limits.wrap ? limits.width + kTolerance : std::numeric_limits<float>::infinity();
    const TextCursor textEnd{count, 0};
    TextCursor begin, chance, lastResort;  // where this line begins and where it may end
    float x = IndentAt(text, limits, 0);
    const auto startLine = [&](TextCursor at) {
        begin = chance = lastResort = at;
        x = IndentAt(text, limits, at.piece);
    };

    for (uint32_t i = 0; i < count;) {
        const TextPiece& piece = text.pieces[i];
        if (piece.kind == TextPiece::NewLine) {
            AddLine(text, limits, begin, {i, 0});
            startLine({++i, 0});
            continue;
        }
        const LinePart part = PartOf(text, limits, i, begin, textEnd, x);
        if (!piece.IsVisible() || part.after <= lineEnd) {
            x = part.after;
            ++i;
            if (piece.breakAfter) chance = {i, 0};
            if (piece.kind == TextPiece::Blanks) lastResort = {i, 0};
            continue;
        }
        brokeWord_ = brokeWord_ || chance == begin;
        TextCursor end = chance > begin ? chance : lastResort;
        if (end == begin) {
            end = {i, piece.word ? GlyphThatPasses(part, lineEnd) : 0};
            if (end == begin) ++(piece.word ? end.glyph : end.piece);  // even the narrowest line takes something
            if (piece.word && end.glyph == piece.word->glyphs.size()) end = {i + 1, 0};
        }
        AddLine(text, limits, begin, end);
        startLine(end);
        i = end.piece;
    }
    const bool afterNewLine = count == 0 || text.pieces.back().kind == TextPiece::NewLine;
    if (begin < textEnd || afterNewLine) AddLine(text, limits, begin, textEnd);
}

void TextLines::AddLine(const TextPieces& text, const LineLimits& limits, TextCursor begin, TextCursor end) {
    TextLine line{begin, end};
    line.align = LookAt(text, end).align;
    line.width = VisibleWidth(text, limits, line);
    float largest = 0;
    ForEachPart(text, limits, line, [&](const LinePart& part) {
        if (part.piece.word || part.piece.IsVisible()) largest = std::max(largest, part.size);
        if (part.piece.IsVisible()) line.align = part.look.align;
    });
    const bool empty = largest == 0;
    if (empty) largest = LookAt(text, end).Size(limits.size);

    const float ascent = Fonts::kAscent * largest;
    line.baseline = ascent;
    if (!lines_.empty()) {
        const TextLine& above = lines_.back();
        const TextLook& look = LookAt(text, above.end);
        const float size = look.Size(limits.size);
        const float distance = look.lineHeight ? look.lineHeight.In(size, Fonts::kLineHeight * size)
                                               : (above.bottom - above.baseline + ascent) * limits.spacing;
        line.baseline = above.baseline + distance;
    }
    line.top = line.baseline - ascent;
    line.bottom = line.baseline + Fonts::kDescent * largest;
    if (EndsInSoftHyphen(text, end)) line.width += AddTail(text, limits, line, "-");
    size_.x = std::max(size_.x, line.width);
    if (!empty) size_.y = std::max(size_.y, line.bottom);
    lines_.push_back(std::move(line));
}

void TextLines::Shorten(const TextPieces& text, const LineLimits& limits, float height) {
    const size_t before = lines_.size();
    while (lines_.size() > 1 && lines_.back().bottom > height + kTolerance) lines_.pop_back();
    const bool cut = lines_.size() < before;

    size_ = {};
    for (TextLine& line : lines_) {
        const bool ends = cut && &line == &lines_.back();
        if (ends || line.width > limits.width + kTolerance) ShortenLine(text, limits, line);
        size_ = {std::max(size_.x, line.width), std::max(size_.y, line.bottom)};
    }
}

}  // namespace engine
