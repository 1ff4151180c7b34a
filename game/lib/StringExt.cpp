#include "game/lib/StringExt.h"

#include <algorithm>
#include <cctype>

namespace game {

namespace {
constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";
}

std::string_view StringExt::Trim(std::string_view text) {
    const size_t first = text.find_first_not_of(kWhiteSpace);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(kWhiteSpace) + 1 - first);
}

std::vector<std::string_view> StringExt::Split(std::string_view text, std::string_view separator) {
    std::vector<std::string_view> parts;
    size_t start = 0;
    for (size_t end; (end = text.find(separator, start)) != std::string_view::npos; start = end + separator.size()) {
        parts.push_back(text.substr(start, end - start));
    }
    parts.push_back(text.substr(start));
    return parts;
}

std::vector<std::string_view> StringExt::SplitNewLines(std::string_view text) {
    std::vector<std::string_view> lines;
    size_t start = 0;
    for (size_t end; (end = text.find_first_of("\r\n", start)) != std::string_view::npos;) {
        lines.push_back(text.substr(start, end - start));
        start = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
    }
    lines.push_back(text.substr(start));
    return lines;
}

std::vector<std::string_view> StringExt::SplitWhiteSpace(std::string_view text) {
    std::vector<std::string_view> words;
    for (text = Trim(text); !text.empty(); text = Trim(text)) {
        words.push_back(text.substr(0, text.find_first_of(kWhiteSpace)));
        text.remove_prefix(words.back().size());
    }
    return words;
}

std::string StringExt::SplitAtCamelCase(std::string_view text) {
    const auto isCapital = [](char letter) { return letter >= 'A' && letter <= 'Z'; };
    const auto isPartOfWord = [](char letter) {
        return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_';
    };
    std::string words;
    for (size_t i = 0; i < text.size();) {
        size_t end = i;
        while (end < text.size() && isCapital(text[end])) ++end;
        if (end == i || end == text.size()) {
            end = std::max(end, i + 1);
            words.append(text.substr(i, end - i));
        } else {
            // A row of capitals: its last one begins a word, and so does the first that stands behind a letter.
            const size_t first = i > 0 && isPartOfWord(text[i - 1]) ? i : i + 1;
            for (size_t k = i; k < end; ++k) {
                if (k == first || (k == end - 1 && k > first)) words += ' ';
                words += text[k];
            }
        }
        i = end;
    }
    return words;
}

std::string StringExt::ReplaceAll(std::string text, std::string_view from, std::string_view to) {
    for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size()) {
        text.replace(at, from.size(), to);
    }
    return text;
}

std::string StringExt::RemoveVowels(std::string text) {
    std::erase_if(text, [](char letter) { return std::string_view("aeiou").find(letter) != std::string_view::npos; });
    return text;
}

std::string StringExt::HexStringFromBytes(std::span<const uint8_t> bytes) {
    constexpr std::string_view kDigits = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const uint8_t byte : bytes) (text += kDigits[byte >> 4]) += kDigits[byte & 15];
    return text;
}

}  // namespace game
