#include "engine/ui/Values.h"

#include <charconv>
#include <optional>
#include <span>

#include "engine/text/TextNames.h"

namespace engine {
namespace {

template <class Number>
bool ReadNumber(std::string_view text, Number& value) {
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && stop == end;
}

/// Reads numbers between commas, and answers how many there are; -1 when one of them is none or there are too many.
int ReadList(std::string_view text, std::span<float> values) {
    int count = 0;
    for (;;) {
        const size_t comma = text.find(',');
        if (count == static_cast<int>(values.size())) return -1;
        if (!ReadNumber(text.substr(0, comma), values[static_cast<size_t>(count++)])) return -1;
        if (comma == text.npos) return count;
        text.remove_prefix(comma + 1);
    }
}

template <class Value>
using Words = std::initializer_list<std::pair<std::string_view, Value>>;

template <class Value>
bool ReadWord(std::string_view text, Value& value, std::type_identity_t<Words<Value>> words) {
    for (const auto& [word, meaning] : words) {
        if (word != text) continue;
        value = meaning;
        return true;
    }
    return false;
}

}  // namespace

bool FromText(std::string_view text, std::string& value) {
    value = text;
    return true;
}
bool FromText(std::string_view text, std::string_view& value) {
    value = text;
    return true;
}
bool FromText(std::string_view text, float& value) { return ReadNumber(text, value); }
bool FromText(std::string_view text, int& value) { return ReadNumber(text, value); }

bool FromText(std::string_view text, bool& value) {
    return ReadWord(text, value, {{"true", true}, {"on", true}, {"false", false}, {"off", false}, {"", false}});
}

bool FromText(std::string_view text, Color& value) {
    const size_t slash = text.find('/');
    const std::optional<Color> color = TextNames::FindColor(text.substr(0, slash));
    if (!color) return false;
    value = *color;
    return slash == text.npos || ReadNumber(text.substr(slash + 1), value.a);
}

bool FromText(std::string_view text, Vector2& value) {
    std::array<float, 2> n{};
    const int count = ReadList(text, n);
    value = {n[0], count == 1 ? n[0] : n[1]};
    return count > 0;
}

bool FromText(std::string_view text, Vector3& value) {
    std::array<float, 3> n{};
    const int count = ReadList(text, n);
    value = count == 1 ? Vector3{n[0], n[0], n[0]} : Vector3{n[0], n[1], n[2]};
    return count == 1 || count == 3;
}

bool FromText(std::string_view text, FontFace& value) {
    return ReadWord(text, value,
                    {{"bold", FontFace::Bold},
                     {"black", FontFace::Black},
                     {"bolditalic", FontFace::BoldItalic},
                     {"blackitalic", FontFace::BlackItalic}});
}
bool FromText(std::string_view text, TextAlign& value) {
    return ReadWord(text, value,
                    {{"left", TextAlign::Left}, {"center", TextAlign::Center}, {"right", TextAlign::Right}});
}
bool FromText(std::string_view text, TextAnchor& value) {
    return ReadWord(text, value,
                    {{"top", TextAnchor::Top}, {"middle", TextAnchor::Middle}, {"bottom", TextAnchor::Bottom}});
}

bool FromText(std::string_view text, Edges& value) {
    std::array<float, 4> n{};
    switch (ReadList(text, n)) {
        case 1:
            value = {n[0], n[0], n[0], n[0]};
            return true;
        case 2:
            value = {n[0], n[1], n[0], n[1]};
            return true;
        case 4:
            value = {n[0], n[1], n[2], n[3]};
            return true;
        default:
            return false;
    }
}

bool FromText(std::string_view text, Spot& value) {
    return ReadWord(text, value.share,
                    {{"topleft", {0, 1}},
                     {"top", {0.5f, 1}},
                     {"topright", {1, 1}},
                     {"left", {0, 0.5f}},
                     {"center", {0.5f, 0.5f}},
                     {"right", {1, 0.5f}},
                     {"bottomleft", {0, 0}},
                     {"bottom", {0.5f, 0}},
                     {"bottomright", {1, 0}}});
}

}  // namespace engine
