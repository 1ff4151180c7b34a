#include <cctype>
#include <map>

#include "engine/ui/Label.h"
#include "game/lib/EnumNames.h"
#include "game/lib/Localisation.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/widgets/UiController.h"
#include "tests/game/app/WholeGame.h"

namespace game {
namespace {

class LanguageChange : public WholeGame {
protected:
    LanguageChange() : WholeGame("language") { Kingdom::Wanted().tiles = 60; }
    ~LanguageChange() override {
        Kingdom::Wanted() = {};
        Localisation::Main().SetCurrent("en");
    }

    /// What is left of a text without its tags and numbers.
    static std::string WordsOf(std::string_view text) {
        std::string words;
        bool isTag = false;
        for (const char c : text) {
            if (c == '<') isTag = true;
            if (!isTag && (c < 0 || std::isalpha(c))) words += c;
            if (c == '>') isTag = false;
        }
        constexpr size_t kUnit = 3;  // as in "12K/s"
        return words.size() > kUnit ? words : "";
    }

    /// What the player reads in the panels and on the map, by its place.
    using Texts = std::map<std::string, std::string>;
    static Texts ReadAll() {
        Texts texts;
        const auto read = [&](std::string_view view) {
            for (int i = 0; i < 40; ++i) engine::RunFrame(1.0 / 60);
            engine::Scenes::Find("Interface")->ForEachInChildren<engine::Label>([&](const engine::Label& label) {
                texts[std::string(view) + ": " + label.Object().Path()] = WordsOf(label.Text());
            });
        };
        for (const BuildingType kind : {BuildingType::Foodgatherer, BuildingType::FoodStore, BuildingType::Castle}) {
            Kingdom::Select(kind);
            read(ToString(kind));
        }
        UiController& ui = *UiController::Instance();
        for (const char* view :
             {"ShopAndStashView", "ResourceProductionListView", "GuideQuestOverviewUiView", "AdBoostView",
              "TechTreeView", "GovernorInventoryView", "GlobalBuildListView", "DailyRewardView", "SettingsView"}) {
            EXPECT_TRUE(ui.ShowByName(view));
            read(view);
        }
        ui.HideCurrent();
        read("map");
        return texts;
    }
    static Texts ReadNewGame(std::string_view language) {
        Localisation::Main().SetCurrent(language);
        Begin();
        return ReadAll();
    }
};

TEST_F(LanguageChange, ReachesEveryTextThatWasShownBefore) {
    const Texts german = ReadNewGame("de");
    Forget();
    const Texts english = ReadNewGame("en");
    Localisation::Main().SetCurrent("de");
    int translated = 0;
    for (const auto& [place, words] : ReadAll()) {
        const auto before = english.find(place), wanted = german.find(place);
        if (before == english.end() || wanted == german.end() || before->second == wanted->second) continue;
        ++translated;
        EXPECT_TRUE(words.empty() || words != before->second) << place << ": " << words;
    }
    EXPECT_GT(translated, 100);
}

}  // namespace
}  // namespace game
