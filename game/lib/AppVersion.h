#pragma once
#include <string_view>

namespace game {

inline constexpr std::string_view kAppVersion = "1.0.347";
/// Rises with every release. A save that was written by a higher one is refused.
inline constexpr int kAppPackageVersion = 347;

}  // namespace game
