#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"

namespace engine {

class Atlas;
class TextLayout;

/// One corner of a painted quad; every four in a row, counter-clockwise, are one. Boxes, pictures and glyphs share this
/// form, one shader and one atlas, so that a whole screen is one draw call.
struct PaintVertex {
    Vector3 position;  // in the units of the canvas, y up; z is 0 until a batch places it in the world
    Vector2 texture;   // in pixels of the atlas; for boxes, the place relative to the box's centre
    uint32_t color;    // premultiplied, red in the lowest byte
    uint32_t rim;      // colour of a box's rim, likewise
    Vector2 halfSize;  // of the box; 0 for everything else
    float radius;      // of the box's corners
    float rimWidth;
    float softness;  // width of a shadow's soft edge; for pictures, how grey they are
};

/// Radii of a box's corners; one number rounds all of them.
struct Corners {
    float topLeft = 0, topRight = 0, bottomLeft = 0, bottomRight = 0;
    Corners() = default;
    Corners(float all) : Corners(all, all) {}
    Corners(float top, float bottom) : topLeft(top), topRight(top), bottomLeft(bottom), bottomRight(bottom) {}
    friend bool operator==(const Corners&, const Corners&) = default;
};

/// How a box is filled. Without a colour below it is plain.
struct BoxStyle {
    Color top;
    std::optional<Color> bottom;
    Corners radius;
    float rimWidth = 0;  // inside the rectangle
    Color rim{0, 0, 0, 0};
    float softness = 0;  // the edge fades over this width, half of it outside the rectangle: for shadows
};

struct PictureStyle {
    Color tint;            // multiplies: black makes a silhouette
    float grey = 0;        // 1 takes all colour out
    bool stretch = false;  // else the picture keeps its proportions, in the middle of the rectangle
};

/// The colours of a painted text.
struct TextPaint {
    Color color;
    float outline = 0;  // width of a line drawn around the letters, half of it outside them
    Color outlineColor = Color::Hex(0x2A1A1D);
    Vector2 shadow;  // offset of a copy in `shadowColor` behind the text; 0 for none
    Color shadowColor{0, 0, 0, 0.35f};
    /// What the text stands on: colours that its tags bring are made readable on it.
    std::optional<Color> surface;
};

/// Turns shapes into vertices. What a widget paints stays valid until the widget changes, so the vertices are kept and
/// this is called only for what is dirty; fading, moving and clipping happen when kept vertices join a `PaintBatch`.
class Painter {
public:
    /// Glyphs and pictures are drawn at `pixelsPerUnit` and sit on whole pixels as seen from the list's origin.
    Painter(std::vector<PaintVertex>& target, Atlas& atlas, float pixelsPerUnit)
        : vertices_(target), atlas_(atlas), scale_(pixelsPerUnit) {}

    void Box(const Rect& rect, const BoxStyle& style);
    /// A picture of the atlas by name: "Food", "lock".
    void Picture(const Rect& rect, std::string_view name, const PictureStyle& style = {});
    /// `origin` is the lower left corner of the text's box.
    void Text(const TextLayout& text, Vector2 origin, const TextPaint& paint = {});
    void Triangle(Vector2 a, Vector2 b, Vector2 c, const Color& color);
    void Line(Vector2 from, Vector2 to, float width, const Color& color);

    /// Something that has been painted before, as it is.
    void Copy(std::span<const PaintVertex> painted);

    /// What is painted from here on is cut to this rectangle: the fill amount of an image, for one.
    void Clip(std::optional<Rect> rect) { clip_ = rect; }

private:
    struct Sprite;

    void Add(const PaintVertex (&quad)[4]);
    void Plain(const Vector2 (&corners)[4], uint32_t color, uint32_t farColor);
    void AddSprite(const Sprite& sprite);
    void Glyphs(const TextLayout& text, Vector2 origin, const TextPaint& paint, float outline,
                const std::optional<Color>& only);

    std::vector<PaintVertex>& vertices_;
    Atlas& atlas_;
    float scale_;
    std::optional<Rect> clip_;
};

}  // namespace engine
