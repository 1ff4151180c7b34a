#pragma once
#include <string_view>

namespace engine {

/// Opens a web page or a new mail in the program that the player has for it. Links may come from texts that players or
/// servers wrote, so only http, https and mailto are followed, and nothing but the address reaches the other program.
/// Answers whether the link was passed on.
bool OpenLink(std::string_view address);

/// Whether OpenLink would follow it.
bool IsSafeLink(std::string_view address);

}  // namespace engine
