#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

namespace engine {

/// The faces of the game's typeface. Those after them stand in for characters that it lacks, as far as the system has
/// them.
enum class FontFace : uint8_t { Bold, Black, BoldItalic, BlackItalic, Fallback };

/// A word as its font writes it, with lengths as parts of the font's size, so that it serves every size.
struct ShapedWord {
    struct Glyph {
        uint32_t glyph;
        uint32_t source;  // where its character begins in the word, in bytes
        float advance;
        float x, y;  // offset from the pen
    };
    std::vector<Glyph> glyphs;
    float width = 0;
    FontFace face = FontFace::Bold;
};

/// The system's fonts, found by their file names. A face that is missing or damaged is logged by name, and Bold,
/// another font or, in the end, boxes stand in for it. Used by the main thread alone.
namespace Fonts {

// Lengths of all faces, as parts of the size. Lines are as high as the typeface asks, and half of a capital letter's
// height is in their middle: a number sits in the centre of its button.
inline constexpr float kLineHeight = 1.2f;
inline constexpr float kCapHeight = 0.723f;
inline constexpr float kAscent = (kLineHeight + kCapHeight) / 2;
inline constexpr float kDescent = kLineHeight - kAscent;
inline constexpr float kUnderlineOffset = 0.12f, kUnderlineWidth = 0.075f;

/// Every word is shaped once and then shared; words that nobody holds are let go when there are too many.
std::shared_ptr<const ShapedWord> Shape(FontFace face, std::string_view word);

/// For drawing glyphs; none when boxes stand in for the face.
FT_FaceRec_* Drawable(FontFace face);
FT_LibraryRec_* Library();

}  // namespace Fonts
}  // namespace engine
