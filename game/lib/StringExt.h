#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// Small helpers on texts. Parts of a text stay valid as long as the text does.
namespace game::StringExt {

/// The first `count` bytes, or the whole text when it is shorter.
inline std::string_view Left(std::string_view text, size_t count) { return text.substr(0, count); }
std::string_view Trim(std::string_view text);

std::vector<std::string_view> Split(std::string_view text, std::string_view separator);
/// Parts between "\r\n", "\r" or "\n", empty ones too.
std::vector<std::string_view> SplitNewLines(std::string_view text);
std::vector<std::string_view> SplitWhiteSpace(std::string_view text);
/// "BuildingTypeTools" becomes "Building Type Tools".
std::string SplitAtCamelCase(std::string_view text);

std::string ReplaceAll(std::string text, std::string_view from, std::string_view to);
std::string RemoveVowels(std::string text);
std::string HexStringFromBytes(std::span<const uint8_t> bytes);

}  // namespace game::StringExt
