#pragma once
#include <string>

namespace engine {

/// What the maker calls this machine; "PC" where nobody says.
std::string DeviceModel();

}  // namespace engine
