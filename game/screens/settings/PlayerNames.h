#pragma once
#include <string>
#include <string_view>

namespace game {

inline constexpr int kLongestPlayerName = 24;  // in characters

/// On one line, without tags, and no longer than allowed: a name may be shown in any text.
std::string CleanPlayerName(std::string_view name);

}  // namespace game
