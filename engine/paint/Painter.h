#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"

namespace engine {

class TextLayout;

/// One corner of a painted triangle. Boxes, pictures, glyphs and free triangles share this form, one shader and one
/// atlas, so that a whole screen is drawn in a few calls.
struct PaintVertex {
    Vector2 position;     // in the units of the canvas, y up
    Vector2 texture;      // in the atlas; for boxes, the place relative to the box's centre
    uint32_t color;       // RGBA, 8 bits each, premultiplied
    uint32_t rim;         // colour of a box's rim
    float halfSize[2];    // of the box; 0 for everything else
    float radius;         // of the box's corners
    float rimWidth;       // of the box; for glyphs, the width of the outline
};

/// How a box is filled. Equal colours above and below make a plain face.
struct BoxStyle {
    Color top, bottom;
    float radius = 0;
    float rimWidth = 0;
    Color rim{0, 0, 0, 0};
    float softness = 0;  // width of a shadow's soft edge
};

/// Turns shapes into vertices. What a widget paints stays valid until the widget changes, so the vertices are kept and
/// this is called only for what is dirty.
class Painter {
public:
    explicit Painter(std::vector<PaintVertex>& target) : vertices_(target) {}

    void Box(const Rect& rect, const BoxStyle& style);
    /// A picture of the atlas by name ("Food", "lock"); it keeps its proportions inside the rectangle unless stretched.
    void Picture(const Rect& rect, std::string_view name, Color tint = {}, bool stretch = false);
    /// `origin` is the lower left corner of the text's rectangle.
    void Text(const TextLayout& text, Vector2 origin, Color tint = {});
    void Triangle(Vector2 a, Vector2 b, Vector2 c, Color color);

private:
    std::vector<PaintVertex>& vertices_;
};

}  // namespace engine
