#pragma once
#include <string>
#include <string_view>

// Texts from outside, as they are shown, logged and stored. Nobody knows how long they are.

namespace backend {

inline constexpr int kLongestName = 64, kLongestLine = 200;  // in characters

/// As others may see it, in a list or in the log.
std::string Plain(std::string_view text, int longest = kLongestName);

/// As it is stored. One that can be packed well was packed on its way, and takes no more of the disk than it did then.
std::string Stored(std::string text);
std::string Restored(std::string text);

}  // namespace backend
