#pragma once
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"
#include "engine/text/Fonts.h"

namespace engine {

enum class TextAlign { Left, Center, Right };
enum class TextAnchor { Top, Middle, Bottom };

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

/// The colour of a piece of text. Without one of its own it takes that of the label; the alpha always multiplies.
struct TextColor {
    Color color;
    bool own = false;
    friend bool operator==(const TextColor&, const TextColor&) = default;
};

/// Places are relative to the lower left corner of the text's box.
struct PlacedGlyph {
    Vector2 pen;  // on the baseline
    float size;
    uint32_t glyph;
    uint32_t source;  // where its character begins in the text, in bytes
    FontFace face;
    TextColor color;
};

struct PlacedSprite {
    Rect rect;
    std::string name;
    float alpha;
};

/// Underlines.
struct PlacedBar {
    Rect rect;
    TextColor color;
};

/// One piece for each line that the link touches.
struct PlacedLink {
    Rect rect;
    std::string id;
};

struct TextLine {
    float baseline;
    float left, width;
    float top, bottom;
    uint32_t begin, end;  // in the text, in bytes
};

/// A text with its tags, laid out in a box. Words are shaped once for the whole program; nothing is laid out or
/// allocated while text, style and box stay as they are. A text higher than its box runs over it, as its anchor says.
class TextLayout {
public:
    /// Answers whether anything changed.
    bool Set(std::string_view text, const TextStyle& style);
    /// Breaks the lines for this box and places everything. Answers whether anything changed.
    bool Fit(Vector2 box);

    /// The size that the text takes when its lines may be this wide.
    Vector2 PreferredSize(float maxWidth = std::numeric_limits<float>::infinity()) const;

    const std::string& Text() const { return text_; }
    const TextStyle& Style() const { return style_; }
    Vector2 Box() const { return box_; }

    // All of these are as the last `Fit` left them.
    std::span<const PlacedGlyph> Glyphs() const { return glyphs_; }
    std::span<const PlacedSprite> Sprites() const { return sprites_; }
    std::span<const PlacedBar> Bars() const { return bars_; }
    std::span<const PlacedLink> Links() const { return links_; }
    std::span<const TextLine> Lines() const { return lines_; }
    /// The size that was chosen between the style's two.
    float FittedSize() const { return fittedSize_; }

    /// The id of the link at this place, or none.
    const std::string* LinkAt(Vector2 point) const;
    /// For text inputs: the caret before this byte of the text (its width is 0), and the byte nearest to a place.
    Rect CaretAt(size_t byte) const;
    size_t ByteAt(Vector2 point) const;

private:
    std::string text_;
    TextStyle style_;
    Vector2 box_{-1, -1};
    float fittedSize_ = 0;
    std::vector<PlacedGlyph> glyphs_;
    std::vector<PlacedSprite> sprites_;
    std::vector<PlacedBar> bars_;
    std::vector<PlacedLink> links_;
    std::vector<TextLine> lines_;
};

/// The text with its tags taken out: for widths, logs and notifications.
std::string WithoutTags(std::string_view text);

}  // namespace engine
