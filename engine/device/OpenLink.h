#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace engine {

/// Opens a web page or a new mail in the program that the player has for it. Links may come from texts that players or
/// servers wrote, so only http, https and mailto are followed, and nothing but the address reaches the other program.
/// Answers whether the link was passed on.
bool OpenLink(std::string_view address);

/// Shows a file or folder of our own in the program that the player has for it. Never one that a text from outside
/// names.
bool OpenFile(const std::filesystem::path& file);

/// A text as a part of an address. Letters, digits, "-_.~" and those of `more` stand as they are.
std::string EscapeForLink(std::string_view text, std::string_view more = {});

/// Whether OpenLink would follow it.
bool IsSafeLink(std::string_view address);

}  // namespace engine
