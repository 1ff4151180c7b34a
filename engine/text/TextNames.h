#pragma once
#include <optional>
#include <string_view>

#include "engine/base/Math.h"

namespace engine::TextNames {

/// "#rgb", "#rrggbb", "#rrggbbaa", or a name from `assets/styles/text.txt`.
std::optional<Color> FindColor(std::string_view text);
/// The tags that a named style stands for, from the same file.
std::optional<std::string_view> FindStyle(std::string_view name);

}  // namespace engine::TextNames
