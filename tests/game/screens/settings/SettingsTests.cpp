#include "engine/storage/Preferences.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/TextInput.h"
#include "engine/ui/Toggle.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberExt.h"
#include "game/screens/settings/PlayerNames.h"
#include "game/widgets/UiViewBehaviour.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"
#include "tests/game/screens/Below.h"

namespace game {
namespace {

using engine::SceneObject;
using engine::Toggle;

class SettingsTests : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        engine::Preferences::Main().DeleteAll();
        Restart();
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        realm.reset();
        engine::Preferences::Main().DeleteAll();
        EXPECT_THAT(errors, testing::IsEmpty());
    }
    /// What was chosen before is known from the preferences alone.
    void Restart() {
        if (view) view->DestroyNow();
        realm.reset();
        realm = std::make_unique<Realm>();
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &realm->contexts});
        view = engine::Template::Instantiate("SettingsView", canvas);
        view->SetActive(true);
        View().OnPostShow();
        engine::RunFrame();
    }
    void Close() { View().OnPostHide(); }

    UiViewBehaviour& View() const { return *view->Get<UiViewBehaviour>(); }
    Toggle& At(const char* path) const { return *Below(*view, path)->Get<Toggle>(); }
    const SystemSettings& Settings() const { return realm->contexts.appState->systemSettings(); }

    std::unique_ptr<Realm> realm;
    SceneObject* view = nullptr;
};

TEST_F(SettingsTests, ChoicesHoldAtOnceSwitchesWhenTheViewClosesAndAllAfterARestart) {
    EXPECT_TRUE(At("smooth").IsOn());
    EXPECT_TRUE(At("confirmMaxUpgrade").IsOn());
    At("saveEnergy").SetOn(true);
    Below(*view, "sides")->Child(0)->Get<Toggle>()->SetOn(true);
    for (const char* path : {"scientific", "hideCartLoad", "hideFlying"}) At(path).SetOn(true);
    At("confirmMaxUpgrade").SetOn(false);
    EXPECT_TRUE(Settings().EnergySave);
    EXPECT_EQ(Settings().LandscapeUiOrientation, LandscapeUiOrientation::Left);
    EXPECT_FALSE(Settings().ScientificNotation);
    Close();
    EXPECT_EQ(NumberExt::ToIdleNum(12345), "1.23e4");

    Restart();
    EXPECT_TRUE(At("saveEnergy").IsOn());
    EXPECT_FALSE(At("smooth").IsOn());
    for (const char* path : {"scientific", "hideCartLoad", "hideFlying"}) EXPECT_TRUE(At(path).IsOn()) << path;
    EXPECT_FALSE(At("hideStored").IsOn());
    EXPECT_TRUE(Settings().SkipConfirmMaxUpgrade);
    At("scientific").SetOn(false);
    View().OnQuit();  // the game may be closed with the view open
    realm->contexts.appState->isLoading(true);
    At("hideFlying").SetOn(false);
    View().OnQuit();  // or before the view has ever been shown
    Restart();
    EXPECT_EQ(NumberExt::ToIdleNum(12345), "12.35K");
    EXPECT_TRUE(At("hideFlying").IsOn());
}

TEST_F(SettingsTests, TheWindowTurnsWithThePlayersChoice) {
    const auto orientation = [] { return engine::Window::Main().CurrentOrientation(); };
    At("portrait").SetOn(false);
    EXPECT_TRUE(At("landscape").IsOn()) << "one of the two is always on";
    EXPECT_EQ(Settings().AllowedOrientation, AllowedOrientation::Landscape);
    EXPECT_EQ(orientation(), engine::Orientation::Landscape);
    At("portrait").SetOn(true);
    EXPECT_EQ(Settings().AllowedOrientation, AllowedOrientation::LandScapeAndPortrait);
    EXPECT_EQ(orientation(), engine::Orientation::Landscape) << "both are fine now";
    At("landscape").SetOn(false);
    EXPECT_EQ(orientation(), engine::Orientation::Portrait);
}

TEST_F(SettingsTests, NewsAndHelpOpenInTheSamePlace) {
    EXPECT_TRUE(Below(*view, "changeLog")->IsActive()) << "a version that was never seen";
    At("help").SetOn(true);
    EXPECT_TRUE(Below(*view, "faq")->IsActive());
    EXPECT_FALSE(Below(*view, "changeLog")->IsActive());
    At("news").SetOn(true);
    EXPECT_FALSE(Below(*view, "faq")->IsActive());
}

TEST_F(SettingsTests, OnlyAfterAnUpdateDoTheNewsComeBeforeTheRest) {
    const auto place = [this] {
        for (int i = 0; i < 5; ++i) engine::RunFrame();
        return Below(*view, "list")->Get<engine::ScrollView>()->VerticalPosition();
    };
    EXPECT_FLOAT_EQ(place(), 1) << "a new player looks for his language";
    Localisation::Main().SetCurrent("de");
    EXPECT_FLOAT_EQ(place(), 1);
    Localisation::Main().SetCurrent("en");
    Close();
    Restart();
    EXPECT_FLOAT_EQ(place(), 1);
    At("news").SetOn(true);
    EXPECT_LT(place(), 0.5f);
    Close();
    engine::Preferences::Main().SetString("LastChangeLogVersion", "0.1");
    Restart();
    EXPECT_LT(place(), 0.5f);
}

TEST_F(SettingsTests, TypedNamesWaitForTheirConfirmation) {
    auto& name = *Below(*view, "name")->Get<engine::TextInput>();
    EXPECT_EQ(name.Text(), "guest");
    name.SetText("Queen <b>Mira");
    realm->contexts.appState->ReplacePlayerName("somebody");
    EXPECT_EQ(name.Text(), "Queen <b>Mira") << "what is being written stays";
    Below(*view, "takeName")->Get<engine::Button>()->OnSubmit();
    EXPECT_EQ(name.Text(), "Queen <b>Mira");
    Restart();
    EXPECT_EQ(realm->contexts.appState->playerName().Name, "Queen <b>Mira");
    EXPECT_EQ(CleanPlayerName("a\nb  c " + std::string(40, 'x')), "ab  c " + std::string(18, 'x'));
}

TEST_F(SettingsTests, AReportNeedsWords) {
    const SceneObject* report = engine::Template::Instantiate("UserReporting", canvas);
    const auto* send = Below(*report, "send")->Get<engine::Button>();
    auto* description = Below(*report, "description")->Get<engine::TextInput>();
    EXPECT_FALSE(send->IsInteractable());
    description->SetText("The carts go round in circles");
    EXPECT_TRUE(send->IsInteractable());
    description->SetText("");
    EXPECT_FALSE(send->IsInteractable());
}

TEST_F(SettingsTests, TheCategoriesOfAReportOpenOverItsForm) {
    const SceneObject* report = engine::Template::Instantiate("UserReporting", canvas);
    Below(*report, "form")->SetActive(true);
    auto* category = Below(*report, "category")->Get<engine::DropDown>();
    category->SetOptions({"Problem", "Idea"});
    category->SetOpen(true);
    engine::RunFrame();
    EXPECT_TRUE(engine::EventSystem::Main().CanBeTouched(*Below(*report, "list")->Child(2)));
}

}  // namespace
}  // namespace game
