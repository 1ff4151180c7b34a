#pragma once
#include <string>

namespace engine::Clipboard {

/// Empty when it holds no text.
std::string Get();
void Set(const std::string& text);

}  // namespace engine::Clipboard
