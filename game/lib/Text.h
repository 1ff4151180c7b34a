#pragma once
#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>

namespace game {

/// A value that fills a placeholder.
class TextArgument {
public:
    enum class Kind { Integer, Real, Text };

    TextArgument(std::integral auto value) : kind(Kind::Integer), integer(static_cast<int64_t>(value)) {}
    TextArgument(std::floating_point auto value) : kind(Kind::Real), isFloat(sizeof(value) == 4), real(value) {}
    TextArgument(std::string_view value) : kind(Kind::Text), text(value) {}
    TextArgument(const std::string& value) : TextArgument(std::string_view(value)) {}
    TextArgument(const char* value) : TextArgument(std::string_view(value)) {}

    Kind kind;
    bool isFloat = false;
    int64_t integer = 0;
    double real = 0;
    std::string_view text;
};

std::string FormatWith(std::string_view pattern, std::initializer_list<TextArgument> arguments);

/// Fills {0}, {1} ... A placeholder may say how its number is written: {0:F1}, {0:N0}, {0:P0}, {0:00}, {0:0.##}.
template <class... Arguments>
std::string Format(std::string_view pattern, const Arguments&... arguments) {
    return FormatWith(pattern, {TextArgument(arguments)...});
}

/// Chooses the form of a text that speaks of an amount.
struct Plural {
    int amount;
};

/// The text of a term in the player's language, with placeholders {0}, {1} ... in the order of the English text.
/// Empty when the language has no such text; an unknown term is an error. Main thread only.
std::string T(std::string_view term, Plural plural = {1});

/// The text with its placeholders filled: T("GuideQuest/Upgrade", building, level).
template <class First, class... Arguments>
requires(!std::same_as<First, Plural>) std::string
    T(std::string_view term, const First& first, const Arguments&... arguments) {
    return Format(T(term), first, arguments...);
}

/// T("Label/QuestClaimALandStep", Plural{count}, count)
template <class First, class... Arguments>
std::string T(std::string_view term, Plural plural, const First& first, const Arguments&... arguments) {
    return Format(T(term, plural), first, arguments...);
}

}  // namespace game
