#include "game/lib/Localisation.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <stdexcept>

#include "engine/storage/Preferences.h"
#include "engine/storage/Resources.h"
#include "game/lib/StringExt.h"
#include "game/lib/Text.h"

namespace game {

namespace {

constexpr std::string_view kChosenLanguage = "Language";  // a preference

int OneOrMany(int n) { return n != 1; }
int UpToOneOrMany(int n) { return n > 1; }
int SameForAll(int) { return 0; }
int Czech(int n) { return n == 1 ? 0 : n >= 2 && n <= 4 ? 1 : 2; }
int Russian(int n) {
    if (n % 10 == 1 && n % 100 != 11) return 0;
    return n % 10 >= 2 && n % 10 <= 4 && (n % 100 < 12 || n % 100 > 14) ? 1 : 2;
}
int Polish(int n) { return n == 1 ? 0 : std::max(Russian(n), 1); }

constexpr std::string_view kDots = "{0}.{1}.{2}", kSlashes = "{0}/{1}/{2}", kMonthFirst = "{1}/{0}/{2}",
                           kYearFirst = "{2}/{1}/{0}";

/// A language that is not here is like the last.
constexpr Localisation::Grammar kGrammars[] = {
    {"en", OneOrMany, kMonthFirst, true},
    {"de", OneOrMany, kDots, false, true},
    {"es it", OneOrMany, kSlashes},
    {"fr pt", UpToOneOrMany, kSlashes},
    {"th vi id ms", SameForAll, kSlashes},
    {"ja ko zh", SameForAll, kYearFirst},
    {"cs sk", Czech, kDots},
    {"ru uk be sr hr bs", Russian, kDots},
    {"pl", Polish, kDots},
    {"", OneOrMany, kDots},
};

std::set<std::string_view> PlaceholdersOf(std::string_view text) {
    std::set<std::string_view> placeholders;
    for (size_t open = 0; (open = text.find('{', open)) != std::string_view::npos; ++open) {
        const size_t close = text.find('}', open);
        if (close == std::string_view::npos) break;
        placeholders.insert(text.substr(open, close + 1 - open));
        open = close;
    }
    return placeholders;
}

}  // namespace

Localisation& Localisation::Main() {
    static const std::unique_ptr<Localisation> main = [] {
        auto texts = std::make_unique<Localisation>();
        const std::string languages = engine::Resources::Text("locale/languages.tsv").value_or("");
        for (const std::string_view line : StringExt::SplitNewLines(languages)) {
            if (line.empty()) continue;
            const auto fields = StringExt::Split(line, "\t");
            const std::string code(fields[0]);
            const auto file = engine::Resources::Text("locale/" + code + ".tsv");
            if (!file || fields.size() < 2) throw std::runtime_error("locale/languages.tsv: no texts for " + code);
            texts->AddLanguage({code, std::string(fields[1]), fields.size() < 3 || fields[2] != "off"}, *file);
        }
        if (texts->languages_.empty()) throw std::runtime_error("locale/languages.tsv lists no language");
        texts->SetCurrent(engine::Preferences::Main().GetString(kChosenLanguage));
        return texts;
    }();
    static const engine::Subscription remembering = main->onLanguageChanged.Subscribe(
        [] { engine::Preferences::Main().SetString(kChosenLanguage, main->Current().code); });
    return *main;
}

void Localisation::AddLanguage(Language language, std::string_view file) {
    const size_t column = languages_.size();
    auto terms = terms_;
    for (auto& [term, texts] : terms) texts.emplace_back();

    int number = 0;
    for (const std::string_view line : StringExt::SplitNewLines(file)) {
        ++number;
        if (line.empty()) continue;
        const auto fail = [&](const char* what) {
            throw std::runtime_error(language.code + ".tsv, line " + std::to_string(number) + ": " + what);
        };
        const auto fields = StringExt::Split(line, "\t");
        if (fields.size() < 2 || fields[0].empty()) fail("no term and text");
        if (column > 0 && !Has(fields[0])) fail("the first language lacks this term");
        std::vector<std::string>& texts = terms[std::string(fields[0])];
        texts.resize(column + 1);
        if (!texts[column].empty()) fail("the term has a text already");
        texts[column] = StringExt::ReplaceAll(std::string(fields[1]), "\\n", "\n");
    }
    terms_ = std::move(terms);
    languages_.push_back(std::move(language));
}

std::vector<std::string_view> Localisation::Terms() const {
    std::vector<std::string_view> terms;
    for (const auto& [term, texts] : terms_) terms.push_back(term);
    return terms;
}

const Localisation::Grammar& Localisation::CurrentGrammar() const {
    const std::string_view code = std::string_view(Current().code).substr(0, 2);
    const auto isItsOwn = [code](const Grammar& grammar) {
        return grammar.languages.empty() || grammar.languages.find(code) != std::string_view::npos;
    };
    return *std::ranges::find_if(kGrammars, isItsOwn);
}

bool Localisation::SetCurrent(std::string_view code) {
    const auto language = std::ranges::find(languages_, code, &Language::code);
    if (language == languages_.end() || !language->enabled) return false;
    const auto place = static_cast<size_t>(language - languages_.begin());
    if (place == current_) return true;
    current_ = place;
    onLanguageChanged.Raise();
    return true;
}

const std::string* Localisation::Find(std::string_view term, size_t language) const {
    const auto found = terms_.find(term);
    return found == terms_.end() || found->second[language].empty() ? nullptr : &found->second[language];
}

std::string_view Localisation::PluralForm(std::string_view translation, int amount) const {
    const auto forms = StringExt::Split(translation, "||");
    const auto wanted = static_cast<size_t>(CurrentGrammar().formFor(amount));
    return forms[std::min(wanted, forms.size() - 1)];
}

void Localisation::CheckLoca() const {
    for (const auto& [term, texts] : terms_) {
        std::set<std::string_view> expected;
        for (size_t i = 0; i < languages_.size(); ++i) {
            if (!languages_[i].enabled) continue;
            const std::string& text = texts[i].empty() ? texts[0] : texts[i];
            if (std::ranges::count(text, '{') != std::ranges::count(text, '}')) {
                throw std::runtime_error(Format("Mismatch in {0} for {1}", term, text));
            }
            const auto placeholders = PlaceholdersOf(text);
            if (i == 0) expected = placeholders;
            std::vector<std::string_view> different;
            std::ranges::set_symmetric_difference(expected, placeholders, std::back_inserter(different));
            if (different.empty()) continue;
            std::string names;
            for (const std::string_view name : different) (names += names.empty() ? "" : ", ") += name;
            throw std::runtime_error(Format("Unused variable in {0}: {1} Langs {2} {3}", term, names,
                                            languages_[0].code, languages_[i].code));
        }
    }
}

}  // namespace game
