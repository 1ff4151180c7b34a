#pragma once
#include <optional>
#include <string_view>

#include "engine/paint/Painter.h"

namespace engine {

struct TemplateText;

/// How a block looks: a face that stands on a lip, with a lighter upper edge and a rim. Skins are data, the `skin`
/// lines of template files. A name may have variants, "card.selected"; a skin that lacks one takes that of the skin it
/// is made from, and in the end itself.
struct Skin {
    Color face;
    bool accent = false;          // the face takes the accent of the surface that it stands on, if that has one
    std::optional<Color> bottom;  // the face runs into this colour
    Corners radius;               // never more than half of the smaller side
    float lip = 0;                // height of the lip below the face
    Color lipColor;
    float light = 0;  // height of the lighter upper edge
    Color lightColor{1, 1, 1, 0.35f};
    float rim = 0;
    Color rimColor;
    float ridge = 0;  // how far an edge stands out above the face
    Color ridgeColor;
    float shadow = 0;  // how far a soft shadow reaches below
    /// The colour of texts and signs on the face; without one that of what lies below holds.
    std::optional<Color> content;

    /// `sink` lowers the face into its lip.
    void Paint(Painter& painter, const Rect& rect, float sink = 0) const;

    static const Skin& Find(std::string_view name, std::string_view variant = {});
    /// Takes the skins of the template files.
    static void Define(const TemplateText& text);
};

}  // namespace engine
