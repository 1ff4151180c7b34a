#pragma once
#include <string>
#include <typeinfo>

namespace engine {

/// The class's name as written in the code, "game::GameController".
std::string TypeName(const std::type_info& type);

}  // namespace engine
