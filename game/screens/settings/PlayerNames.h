#pragma once
#include <string>
#include <string_view>

namespace game {

inline constexpr int kLongestPlayerName = 24;  // in characters

/// On one line and no longer than allowed. It may hold what looks like tags: whoever shows it does so literally.
std::string CleanPlayerName(std::string_view name);

}  // namespace game
