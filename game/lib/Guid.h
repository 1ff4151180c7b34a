#pragma once
#include <string>

namespace game {

/// A name that nobody else has: "3f2504e0-4f89-41d3-9a0c-0305e82c3301". Main thread only.
std::string NewGuid();

}  // namespace game
