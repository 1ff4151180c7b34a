#include "engine/text/TextNames.h"

#include <charconv>
#include <map>
#include <sstream>
#include <string>

#include "engine/base/Log.h"
#include "engine/storage/Resources.h"

namespace engine::TextNames {
namespace {

constexpr std::string_view kFile = "styles/text.txt";

std::optional<Color> FromHex(std::string_view digits) {
    uint32_t value = 0;
    const char* end = digits.data() + digits.size();
    if (std::from_chars(digits.data(), end, value, 16).ptr != end) return {};
    switch (digits.size()) {
        case 3:
            return Color::Hex((value >> 8 & 15) * 0x110000 + (value >> 4 & 15) * 0x1100 + (value & 15) * 0x11);
        case 6:
            return Color::Hex(value);
        case 8:
            return Color::Hex(value >> 8, static_cast<float>(value & 255) / 255);
        default:
            return {};
    }
}

struct Names {
    std::map<std::string, Color, std::less<>> colors;
    std::map<std::string, std::string, std::less<>> styles;

    Names() {
        const std::optional<std::string> file = Resources::Text(kFile);
        if (!file) {
            Log::Error("The file " + std::string(kFile) + " is missing; texts have no named styles.");
            return;
        }
        std::istringstream lines(*file);
        std::string line;
        for (int number = 1; std::getline(lines, line); ++number) {
            if (line.empty() || line.front() == '#') continue;
            if (!Read(line))
                Log::Error(std::string(kFile) + ", line " + std::to_string(number) + " is no style: " + line);
        }
    }

    bool Read(const std::string& line) {
        std::istringstream words(line);
        std::string kind, name, value;
        words >> kind >> name >> value;
        if (value.empty()) return false;
        if (kind == "style") return styles.emplace(name, value).second;
        const std::optional<Color> color =
            value.front() == '#' ? FromHex(std::string_view(value).substr(1)) : std::nullopt;
        return kind == "color" && color && colors.emplace(name, *color).second;
    }
};

const Names& All() {
    static const Names names;
    return names;
}

}  // namespace

std::optional<Color> FindColor(std::string_view text) {
    if (!text.empty() && text.front() == '#') return FromHex(text.substr(1));
    const auto found = All().colors.find(text);
    return found == All().colors.end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::string_view> FindStyle(std::string_view name) {
    const auto found = All().styles.find(name);
    return found == All().styles.end() ? std::nullopt : std::optional<std::string_view>(found->second);
}

}  // namespace engine::TextNames
