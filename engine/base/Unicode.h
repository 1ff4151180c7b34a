#pragma once
#include <string>
#include <string_view>

namespace engine {

/// Takes the first character off the text. Damaged bytes come out as U+FFFD, one by one; the text must not be empty.
char32_t TakeCharacter(std::string_view& utf8);
void AppendCharacter(std::string& utf8, char32_t character);
char32_t ToUpper(char32_t character);

}  // namespace engine
