#pragma once
#include <cmath>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"
#include "engine/text/Fonts.h"

namespace engine {

enum class TextAlign : uint8_t { Left, Center, Right };

/// The colour of a piece of text. Without one of its own it takes that of the label; the alpha always multiplies.
struct TextColor {
    Color color;
    bool own = false;
    friend bool operator==(const TextColor&, const TextColor&) = default;
};

/// A length as tags write it: "24", "0.9em", "15%".
struct TextLength {
    enum Unit : uint8_t { None, Units, Ems, Percent };
    float value = 0;
    Unit unit = None;

    explicit operator bool() const { return unit != None; }
    float In(float em, float whole) const {
        if (unit == Percent) return std::isfinite(whole) ? value / 100 * whole : 0;
        return unit == Ems ? value * em : value;
    }
};

/// All that tags say about a piece of text. Sizes follow the size of the label, which may change to fit its box.
struct TextLook {
    float sizeFactor = 1, sizeOffset = 0, capsFactor = 1;
    FontFace face = FontFace::Bold;
    TextAlign align = TextAlign::Left;
    bool underlined = false, unbroken = false;
    TextColor color, underline;
    TextLength raise, indent, lineHeight;
    std::string_view link;

    float Size(float labelSize) const { return std::max(1.0f, sizeFactor * labelSize + sizeOffset) * capsFactor; }
};

struct TextPiece {
    enum Kind : uint8_t { Word, Blanks, Sprite, Jump, SoftHyphen, NewLine };
    Kind kind;
    bool breakAfter = false;  // a line may end behind it
    uint16_t look = 0;
    uint32_t begin = 0, end = 0;             // in the text, in bytes
    std::shared_ptr<const ShapedWord> word;  // of words and blanks
    std::string_view name;                   // of a sprite
    TextLength to;                           // of a jump

    bool IsVisible() const { return kind == Word || kind == Sprite; }
};

/// A text taken apart at its tags and blanks. Names point into the text that it was made from.
struct TextPieces {
    std::vector<TextPiece> pieces;
    std::vector<TextLook> looks;

    const TextLook& LookOf(const TextPiece& piece) const { return looks[piece.look]; }
};

/// Reads a text with its tags; `literal` texts have none. Tags may stand unclosed, closed twice and in any order.
void ReadPieces(std::string_view text, FontFace face, TextAlign align, bool literal, TextPieces& result);

/// Makes a text that players or servers wrote safe to stand inside a text with tags: it is shown as it is.
std::string Literal(std::string_view text);

}  // namespace engine
