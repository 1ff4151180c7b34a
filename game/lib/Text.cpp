#include "game/lib/Text.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>
#include <stdexcept>
#include <vector>

#include "engine/ui/Caption.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberFormat.h"
#include "game/lib/StringExt.h"

namespace game {

namespace {

/// The number of a placeholder "{NAME}" or "{NAME:format}" in the source text, and what stands for it there.
struct Placeholder {
    std::string_view text;
    std::string replacement;
};

/// The placeholders of the source text that the translation uses, numbered in the order of the source text.
std::vector<Placeholder> Number(std::string_view source, std::string_view translation) {
    std::vector<Placeholder> placeholders;
    for (size_t open = source.find('{'); open != std::string_view::npos; open = source.find('{', open)) {
        const size_t close = source.find('}', open);
        if (close == std::string_view::npos) break;
        const std::string_view text = source.substr(open, close + 1 - open);
        open = close;
        if (translation.find(text) == std::string_view::npos) continue;
        if (std::ranges::find(placeholders, text, &Placeholder::text) != placeholders.end()) continue;
        const size_t format = std::min(text.find(':'), text.size() - 1);
        placeholders.push_back({text, "{" + std::to_string(placeholders.size()) + std::string(text.substr(format))});
    }
    return placeholders;
}

/// Replaces all at once, so that a number that was just written is never taken for a placeholder.
std::string Replace(std::string_view translation, const std::vector<Placeholder>& placeholders) {
    std::string text;
    size_t done = 0;
    for (size_t open = 0; (open = translation.find('{', open)) != std::string_view::npos;) {
        const auto found = std::ranges::find_if(
            placeholders, [&](const Placeholder& one) { return translation.substr(open).starts_with(one.text); });
        if (found == placeholders.end()) {
            ++open;
            continue;
        }
        text.append(translation, done, open - done).append(found->replacement);
        done = open += found->text.size();
    }
    return text.append(translation.substr(done));
}

std::string WithIcons(std::string_view text) {
    return StringExt::ReplaceAll(StringExt::ReplaceAll(std::string(text), "{ICON_LAND}", "<sprite name=land>"),
                                 "{ICON_FOOD}", "<sprite name=\"Food\">");
}

std::string Finish(std::string_view source, std::string_view translation) {
    constexpr std::string_view kSoftHyphen = "\u00AD";
    std::string text = StringExt::ReplaceAll(std::string(translation), "--", kSoftHyphen);
    text = WithIcons(StringExt::ReplaceAll(std::move(text), "\u2014", kSoftHyphen));
    return Replace(text, Number(WithIcons(source), text));
}

std::string Write(const TextArgument& argument, std::string_view format) {
    using Kind = TextArgument::Kind;
    if (argument.kind == Kind::Text) return std::string(argument.text);
    const bool isInteger = argument.kind == Kind::Integer;
    if (isInteger && format.empty()) return std::to_string(argument.integer);
    if (isInteger) return FormatNumber(DecimalDigits::Of(argument.integer), format);
    return FormatNumber(argument.real, format.empty() ? "G" : format, argument.isFloat ? 7 : 15);
}

/// Templates name terms too: "@Button/Collect".
struct Captions {
    Captions() {
        engine::Caption::SetSource(
            [](std::string_view term) -> std::optional<std::string> {
                if (!Localisation::Main().Has(term)) return {};
                std::string text = T(term);
                // Listens later than T, which has forgotten its texts by then.
                static const engine::Subscription languageChanges =
                    Localisation::Main().onLanguageChanged.Subscribe([] { engine::Caption::Changed().Raise(); });
                return text;
            },
            "assets/locale/en.tsv");
    }
} captions;

}  // namespace

std::string T(std::string_view term, Plural plural) {
    static std::map<int, std::map<std::string, std::string, std::less<>>> textsByAmount;
    Localisation& store = Localisation::Main();
    static const engine::Subscription languageChanges =
        store.onLanguageChanged.Subscribe([] { textsByAmount.clear(); });

    auto& texts = textsByAmount[plural.amount];
    const auto known = texts.find(term);
    if (known != texts.end()) return known->second;

    const std::string* source = store.Source(term);
    if (!source) throw std::invalid_argument("Unknown loca key" + std::string(term));
    const std::string* translation = store.Translation(term);
    if (!translation) return {};
    return texts[std::string(term)] = Finish(*source, store.PluralForm(*translation, plural.amount));
}

std::string FormatWith(std::string_view pattern, std::initializer_list<TextArgument> arguments) {
    std::string text;
    size_t done = 0;
    for (size_t open = 0; (open = pattern.find('{', open)) != std::string_view::npos;) {
        const size_t close = pattern.find('}', open);
        if (close == std::string_view::npos) break;
        std::string_view inside = pattern.substr(open + 1, close - open - 1);
        size_t number = 0;
        const auto [end, error] = std::from_chars(inside.data(), inside.data() + inside.size(), number);
        inside.remove_prefix(static_cast<size_t>(end - inside.data()));
        if (error != std::errc{} || number >= arguments.size() || (!inside.empty() && inside[0] != ':')) {
            ++open;
            continue;
        }
        text.append(pattern, done, open - done);
        text += Write(arguments.begin()[number], inside.substr(inside.empty() ? 0 : 1));
        done = open = close + 1;
    }
    return text.append(pattern.substr(done));
}

}  // namespace game
