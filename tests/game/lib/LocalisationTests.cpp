#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <sstream>
#include <utility>

#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace game {
namespace {

/// The game's English beside a little Polish: three plural forms, and placeholders in another order. Its code stays
/// free for the game's own Polish.
class SecondLanguage : public testing::Test {
protected:
    static void SetUpTestSuite() {
        static bool isAdded = false;
        if (std::exchange(isAdded, true)) return;
        Localisation::Main().AddLanguage({"pl-test", "Polski"},
                                         "Label/QuestClaimALandStep\tpole||{AMOUNT} pola||{AMOUNT} pól\n"
                                         "GuideQuest/Upgrade\tPoziom {1}: {0}\tNote.\n"
                                         "Building/Farm\tGospodarstwo -- rolne\n"
                                         "Label/NextLand\t{ICON_LAND}\\n{0}{ICON_FOOD}\n");
    }
    void TearDown() override { texts.SetCurrent("en"); }

    Localisation& texts = Localisation::Main();
};

TEST_F(SecondLanguage, IsShownFromTheChangeOn) {
    const auto tiles = [](int count) { return T("Label/QuestClaimALandStep", Plural{count}, count); };
    EXPECT_EQ(tiles(1), "Obtain 1 village tile.");
    EXPECT_EQ(tiles(5), "Obtain 5 village tiles.");
    EXPECT_EQ(T("GuideQuest/Upgrade", "Farm", 3), "Upgrade Farm to <nobr>lvl 3</nobr>");

    int changes = 0;
    const auto listening = texts.onLanguageChanged.Subscribe([&] { ++changes; });
    EXPECT_TRUE(texts.SetCurrent("pl-test"));
    EXPECT_TRUE(texts.SetCurrent("pl-test"));
    EXPECT_FALSE(texts.SetCurrent("xx"));
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(tiles(1), "pole");
    EXPECT_EQ(tiles(22), "22 pola");
    EXPECT_EQ(tiles(12), "12 pól");
    EXPECT_EQ(T("GuideQuest/Upgrade", "Farm", 3), "Poziom 3: Farm");
    EXPECT_EQ(T("Building/Farm"), "Gospodarstwo \u00AD rolne");
    EXPECT_EQ(T("Label/NextLand", 5), "<sprite name=land>\n5<sprite name=\"Food\">");
    EXPECT_EQ(T("Building/Castle"), "");
    EXPECT_THROW(T("Building/Unheard"), std::invalid_argument);
    texts.CheckLoca();
}

TEST(Localisation, RefusesDamagedFiles) {
    Localisation texts;
    texts.AddLanguage({"en", "English"}, "Label/Gift\t{0} of {GIVER}\n");
    const auto adding = [&](const char* file) {
        return [&texts, file] { texts.AddLanguage({"de", "Deutsch"}, file); };
    };
    EXPECT_THAT(adding("Label/Gift\tvon {0}\n\nLabel/Gift"),
                ThrowsMessage<std::runtime_error>("de.tsv, line 3: no term and text"));
    EXPECT_THAT(adding("Label/Gitf\tvon {0}"), ThrowsMessage<std::runtime_error>(HasSubstr("lacks this term")));
    EXPECT_THAT(adding("Label/Gift\tvon {GIVER}\nLabel/Gift\tvon {GIVER}"),
                ThrowsMessage<std::runtime_error>(HasSubstr("has a text already")));
    EXPECT_EQ(texts.Languages().size(), 1u);

    texts.AddLanguage({"de", "Deutsch"}, "Label/Gift\tvon {GIVER}");
    EXPECT_THAT([&] { texts.CheckLoca(); },
                ThrowsMessage<std::runtime_error>("Unused variable in Label/Gift: {0} Langs en de"));
}

bool IsPartOfTerm(char letter) { return std::isalnum(static_cast<unsigned char>(letter)) || letter == '/'; }

/// Everything behind a quotation mark, an equals sign, a bracket or an "@" that looks like a term, "Label/ETA". One that
/// ends in a slash begins the terms of a family.
std::set<std::string> TermsIn(const std::filesystem::path& folder, const std::set<std::string>& families) {
    std::set<std::string> terms;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        std::stringstream content;
        if (file.is_regular_file()) content << std::ifstream(file.path()).rdbuf();
        const std::string text = content.str();
        for (size_t at = 0; (at = text.find_first_of("\"=@(", at)) != std::string::npos;) {
            const size_t end = std::ranges::find_if_not(text.begin() + ++at, text.end(), IsPartOfTerm) - text.begin();
            const std::string term = text.substr(at, end - at);
            const size_t slash = term.find('/');
            if (slash != std::string::npos && families.contains(term.substr(0, slash))) terms.insert(term);
        }
    }
    return terms;
}

/// All that the code, the rules and the templates name.
std::set<std::string> UsedTerms() {
    std::set<std::string> families, used;
    for (const std::string_view term : Localisation::Main().Terms()) families.emplace(term.substr(0, term.find('/')));
    for (const char* folder : {"game", "assets/content", "assets/templates"}) {
        if (std::filesystem::exists(folder)) used.merge(TermsIn(folder, families));
    }
    return used;
}

TEST(Texts, EveryTermInUseExists) {
    const Localisation& texts = Localisation::Main();
    texts.CheckLoca();
    const std::set<std::string> used = UsedTerms();
    EXPECT_FALSE(used.empty());
    for (const std::string& term : used) {
        const bool isFamily = term.ends_with('/');
        EXPECT_TRUE(isFamily || texts.Has(term)) << term;
    }
}

/// The tags of a text in any order. Which words must stay on one line is for each language to say.
std::multiset<std::string> TagsIn(std::string_view text) {
    std::multiset<std::string> tags;
    text = text.substr(0, text.find("||"));
    for (size_t open = 0; (open = text.find('<', open)) != text.npos; ++open) {
        const std::string_view tag = text.substr(open, text.find('>', open) - open);
        if (!tag.ends_with("nobr")) tags.emplace(tag);
    }
    return tags;
}

/// Translators move tags, but lose none.
TEST(Texts, LookTheSameInEveryLanguage) {
    Localisation& texts = Localisation::Main();
    int compared = 0;
    for (const auto& [code, name, isEnabled] : texts.Languages()) {
        if (!texts.SetCurrent(code)) continue;
        for (const std::string_view term : texts.Terms()) {
            const std::string* translation = texts.Translation(term);
            if (!translation) {
                EXPECT_EQ(code, "pl-test") << "lacks " << term;  // that one belongs to the tests above
                continue;
            }
            EXPECT_EQ(TagsIn(*translation), TagsIn(*texts.Source(term))) << code << " " << term;
            ++compared;
        }
    }
    texts.SetCurrent("en");
    EXPECT_GT(compared, 1000);
}

/// A text that nothing shows was forgotten, or the place that should show it was.
TEST(Texts, EveryTermIsInUse) {
    std::set<std::string> used = UsedTerms();
    used.insert("Tech/");  // made of the ids of researches
    for (const std::string_view term : Localisation::Main().Terms()) {
        const auto names = [&](std::string_view use) {
            return use == term || (use.ends_with('/') && term.starts_with(use));
        };
        EXPECT_TRUE(std::ranges::any_of(used, names)) << term;
    }
}

}  // namespace
}  // namespace game
