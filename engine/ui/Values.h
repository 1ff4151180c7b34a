#pragma once
#include <array>
#include <string>
#include <string_view>

#include "engine/base/Math.h"
#include "engine/text/TextLayout.h"
#include "engine/tween/Ease.h"

namespace engine {

// The values of attributes in templates. Each function answers whether the text is such a value; an enumeration or
// another type joins by an overload beside the type.

bool FromText(std::string_view text, std::string& value);
bool FromText(std::string_view text, std::string_view& value);
bool FromText(std::string_view text, float& value);
bool FromText(std::string_view text, int& value);
bool FromText(std::string_view text, bool& value);
/// "#rrggbb", "#rrggbbaa" or a name of `assets/styles/text.txt`, with an alpha if need be: "black/0.25".
bool FromText(std::string_view text, Color& value);
/// "16", which stands for both, or "16,12".
bool FromText(std::string_view text, Vector2& value);
bool FromText(std::string_view text, Vector3& value);
bool FromText(std::string_view text, FontFace& value);
bool FromText(std::string_view text, TextAlign& value);
bool FromText(std::string_view text, TextAnchor& value);

/// Distances from the four edges of a rectangle: "16", "16,12" (sides, above and below) or "left,top,right,bottom".
struct Edges {
    float left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const Edges&, const Edges&) = default;
    Vector2 Sum() const { return {left + right, top + bottom}; }
};
bool FromText(std::string_view text, Edges& value);

/// One of nine points of a rectangle, in shares of it: "center", "top", "bottomleft".
struct Spot {
    Vector2 share{0.5f, 0.5f};
    friend bool operator==(const Spot&, const Spot&) = default;
};
bool FromText(std::string_view text, Spot& value);

}  // namespace engine
