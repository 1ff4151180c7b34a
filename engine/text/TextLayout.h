#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"
#include "engine/text/Fonts.h"
#include "engine/text/TextLines.h"
#include "engine/text/TextPieces.h"

namespace engine {

enum class TextAnchor : uint8_t { Top, Middle, Bottom };

/// How a text is set, before its own tags change that. Lengths are units of the canvas. Colours are chosen when the
/// text is painted, so a change of colour lays nothing out.
struct TextStyle {
    FontFace face = FontFace::Bold;
    float size = 26;
    float minSize = 0;  // above 0: the text takes the largest size from here to `size` at which it fits its box
    TextAlign align = TextAlign::Left;
    TextAnchor anchor = TextAnchor::Middle;
    bool wrap = true;
    bool ellipsis = false;  // what does not fit the box ends in "…"
    bool literal = false;   // tags are shown as they stand: for everything that players or servers wrote
    float lineSpacing = 1;
    friend bool operator==(const TextStyle&, const TextStyle&) = default;
};

/// Places are relative to the lower left corner of the text's box.
struct PlacedGlyph {
    Vector2 pen;  // on the baseline
    float size;
    uint32_t glyph;
    FontFace face;
    TextColor color;
};

struct PlacedSprite {
    Rect rect;
    std::string_view name;
    float alpha;
};

/// An underline.
struct PlacedBar {
    Rect rect;
    TextColor color;
};

/// What of a link stands on one line.
struct PlacedLink {
    Rect rect;
    std::string_view id;
};

/// A text with its tags, laid out in a box. Words are shaped once for the whole program; nothing is laid out or
/// allocated while text, style and box stay as they are. A text higher than its box runs over it, as its anchor says.
class TextLayout {
public:
    TextLayout();
    ~TextLayout();
    TextLayout(const TextLayout&) = delete;
    TextLayout& operator=(const TextLayout&) = delete;

    /// Answers whether anything changed.
    bool Set(std::string_view text, const TextStyle& style);
    /// Breaks the lines for this box and places everything. Answers whether anything changed.
    bool Fit(Vector2 box);

    /// The size that the text takes when its lines may be this wide.
    Vector2 PreferredSize(float maxWidth = std::numeric_limits<float>::infinity()) const;

    const std::string& Text() const { return text_; }
    const TextStyle& Style() const { return style_; }

    // All of these are as the last `Fit` left them.
    std::span<const PlacedGlyph> Glyphs() const;
    std::span<const PlacedSprite> Sprites() const;
    std::span<const PlacedBar> Bars() const;
    std::span<const PlacedLink> Links() const;
    Vector2 TextSize() const { return lines_.Size(); }
    size_t LineCount() const { return lines_.Lines().size(); }
    /// The size that was chosen between the style's two.
    float FittedSize() const { return limits_.size; }

    /// The id of the link at this place.
    std::optional<std::string_view> LinkAt(Vector2 point) const;
    /// For text inputs: the caret before this byte of the text (its width is 0), and the byte nearest to a place.
    Rect CaretAt(size_t byte) const;
    size_t ByteAt(Vector2 point) const;

private:
    void ChooseSize(Vector2 box);
    void Place();
    void PlaceLine(const TextLine& line, float left, float baseline);
    void PlaceWord(const ShapedWord& word, uint32_t first, uint32_t end, Vector2 pen, float size,
                   const TextColor& color);
    float LeftOf(const TextLine& line) const;
    float TopOfText() const;

    /// Calls `use(byte, x)` for every place on a line where a caret may stand.
    template <class Use>
    void ForEachCaret(const TextLine& line, Use use) const;

    std::string text_;
    TextStyle style_;
    TextPieces pieces_;
    std::optional<Vector2> box_;
    LineLimits limits_;
    TextLines lines_;
    std::vector<PlacedGlyph> glyphs_;
    std::vector<PlacedSprite> sprites_;
    std::vector<PlacedBar> bars_;
    std::vector<PlacedLink> links_;
};

}  // namespace engine
