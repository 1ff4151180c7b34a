#include <map>

#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/Selectable.h"
#include "game/app/GameScenes.h"
#include "game/lib/Localisation.h"
#include "game/saves/ConsentWrapper.h"
#include "game/screens/start/Consent.h"
#include "game/screens/start/LoadMainScene.h"
#include "game/screens/start/PageView.h"
#include "game/services/Services.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using engine::Button;
using engine::Scenes;

class FirstStart : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        engine::Preferences::Main().DeleteAll();
        GameScenes::Register();
        Consent::SetAsked(true);
    }
    void TearDown() override {
        Localisation::Main().SetCurrent("en");
        Consent::SetAsked(false);
        engine::Files::SetDataFolder({});
        InterfaceFixture::TearDown();
        engine::Preferences::Main().DeleteAll();
    }
    static void Start() {
        Scenes::Load("Start");
        Wait(5);
    }
    static void Wait(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 60);
    }
    static bool IsThere(const char* name) { return Scenes::Find(name) != nullptr; }
    static void Press(const char* name) {
        engine::SceneObject* const object = Scenes::Find(name);
        ASSERT_TRUE(object) << name;
        object->Get<Button>()->OnSubmit();
        Wait(5);
    }
    static std::map<std::string, Button*> Languages() {
        std::map<std::string, Button*> buttons;
        Scenes::Find("language")->Parent()->ForEachInChildren<Button>([&](Button& button) {
            buttons[button.Object().GetInChildren<engine::Label>()->Text()] = &button;
        });
        return buttons;
    }
    static void PressLanguage(const char* name) {
        Button* const button = Languages()[name];
        ASSERT_TRUE(button) << name;
        button->OnSubmit();
        Wait(5);
    }
};

TEST_F(FirstStart, StartsNoGameWhereNothingCanBeKept) {
    const auto file = engine::Files::DataFolder() / "file";
    ASSERT_TRUE(engine::Files::Write(file, "no folder"));
    engine::Files::SetDataFolder(file / "below");
    engine::Preferences::Main().SetInt("PRIVACYPOLICYACCEPTED", 89);
    Start();
    Press("accept");
    Press("no");
    Wait(30);
    EXPECT_EQ(Scenes::Count<LoadMainScene>(), 1);
    EXPECT_EQ(Scenes::Find("text")->Get<engine::Label>()->Text(), "<style=missingresource>Not enough space on device!");
}

TEST_F(FirstStart, AsksForThePolicyThenTheTermsAndNeverAgain) {
    engine::Preferences::Main().SetInt("PRIVACYPOLICYACCEPTED", 1);
    Start();
    EXPECT_TRUE(IsThere("language"));
    EXPECT_FALSE(IsThere("loading"));
    EXPECT_FALSE(IsThere("terms"));
    PressLanguage("Deutsch");
    EXPECT_THAT(Scenes::Find("page")->GetInChildren<engine::Label>()->Text(), testing::HasSubstr("Datenschutz"));
    Press("accept");

    EXPECT_TRUE(IsThere("terms"));
    Wait(30);
    EXPECT_EQ(Scenes::Count<LoadMainScene>(), 1) << "the loader waits";
    EXPECT_EQ(PageView::FileOf("terms"), "terms_de.html") << "in the language that he has chosen";
    Press("accept");
    EXPECT_TRUE(ConsentWrapper::GetDate().has_value());
    Press("no");
    EXPECT_EQ(Services::GetNotes(), Services::Notes::Refused);
    EXPECT_TRUE(Consent::AreTermsAnswered() && Consent::AreNotesAnswered());

    Start();
    EXPECT_FALSE(IsThere("language") || IsThere("terms"));
}

TEST_F(FirstStart, CanBeAnsweredInAWideWindow) {
    engine::Window::Main().Open({.title = "Test", .width = 1600, .height = 900, .headless = true});
    Start();
    Play("tap accept");
    EXPECT_TRUE(IsThere("terms"));
}

TEST_F(FirstStart, OffersEachLanguageThatIsReady) {
    Localisation::Main().AddLanguage({"eo", "Esperanto"}, "Consent/Accept\tAkceptu");
    Localisation::Main().AddLanguage({"la", "Latina", false}, "");
    Start();
    const auto ready = std::ranges::count(Localisation::Main().Languages(), true, &Localisation::Language::enabled);
    EXPECT_EQ(std::ssize(Languages()), ready);
    PressLanguage("Esperanto");
    EXPECT_EQ(Scenes::Find("accept")->GetInChildren<engine::Label>()->Text(), "Akceptu");
    EXPECT_EQ(PageView::FileOf("privacy"), "privacy_en.html") << "it has no page of its own";
    Press("accept");
    EXPECT_TRUE(IsThere("terms"));
}

TEST_F(FirstStart, ADamagedDateStillCountsAsConsent) {
    engine::Preferences::Main().SetString("AdConsent.Date", "yesterday");
    EXPECT_TRUE(Consent::AreTermsAnswered());
    EXPECT_EQ(ConsentWrapper::GetDate(), std::nullopt);
}

TEST_F(FirstStart, PagesKeepTheirWordsAndLinks) {
    EXPECT_EQ(
        PageView::ToRichText("<html><head><title>x</title></head><body>\n<h1>A title</h1>\n<p>Two\n  lines, and "
                             "<a href=\"https://a.b/c\">a link</a>.</p>\n<ul>\n<li>One</li>\n</ul></body></html>"),
        "<size=36><b>A title</b></size>\n\nTwo lines, and <link=\"https://a.b/c\"><u>a link</u></link>.\n\n• One");
    EXPECT_EQ(PageView::FileOf("privacy"), "privacy_en.html");
}

}  // namespace
}  // namespace game
