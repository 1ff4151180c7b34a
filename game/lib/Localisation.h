#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"

namespace game {

/// The texts of the game in every language; assets/locale/README.md describes their files. The first language is the
/// source: it has every term, and its placeholders say in which order the game fills them.
/// Used by the main thread alone.
class Localisation {
public:
    struct Language {
        std::string code, name;
        bool enabled = true;
    };

    /// How a language writes what its texts cannot say.
    struct Grammar {
        std::string_view languages;   // that share it, by their codes
        int (*formFor)(int amount);   // which of the plural forms in a text
        std::string_view date;        // {0} is the day, {1} the month, {2} the year
        bool hasTwelveHours = false;  // twice a day
        bool hasCapitalNouns = false;
    };

    /// The game's texts, read at first use from the languages that assets/locale/languages.tsv lists. The player's
    /// choice of language is kept in the preferences.
    static Localisation& Main();

    /// `file` holds the texts. Throws at the first line that is damaged or translates an unknown term.
    void AddLanguage(Language language, std::string_view file);

    const std::vector<Language>& Languages() const { return languages_; }
    const Language& Current() const { return languages_[current_]; }
    const Grammar& CurrentGrammar() const;
    /// Answers whether the language is there and enabled; otherwise the current one stays.
    bool SetCurrent(std::string_view code);
    engine::Event<> onLanguageChanged;

    std::vector<std::string_view> Terms() const;
    bool Has(std::string_view term) const { return terms_.contains(term); }
    /// The text of a term in the source language, with all its plural forms; none for an unknown term.
    const std::string* Source(std::string_view term) const { return Find(term, 0); }
    /// The same in the current language; none also when it lacks the text.
    const std::string* Translation(std::string_view term) const { return Find(term, current_); }
    /// The form of a translation that the current language uses for the amount.
    std::string_view PluralForm(std::string_view translation, int amount) const;

    /// Throws at the first term whose braces are unbalanced or whose placeholders differ between enabled languages.
    void CheckLoca() const;

private:
    const std::string* Find(std::string_view term, size_t language) const;

    std::vector<Language> languages_;
    std::map<std::string, std::vector<std::string>, std::less<>> terms_;  // a text for each language, maybe empty
    size_t current_ = 0;
};

}  // namespace game
