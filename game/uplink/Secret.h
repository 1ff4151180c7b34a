#pragma once
#include <string>

namespace game {

/// So many hexadecimal digits that nobody can guess. A repeatable run takes them from its seed, but only where they are
/// of no use to anybody: when it keeps nothing and calls no server. Main thread only.
std::string NewSecret(int digits);

}  // namespace game
