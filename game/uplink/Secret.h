#pragma once
#include <string>

namespace game {

/// So many hexadecimal digits that nobody can guess. Runs that must be repeatable take them from their seed. Main
/// thread only.
std::string NewSecret(int digits);

}  // namespace game
