#include "engine/Frame.h"
#include "engine/base/Guard.h"
#include "engine/base/Workers.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Template.h"
#include "game/app/GameController.h"
#include "game/entities/ContextsExt.h"
#include "game/widgets/UiController.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

class DeveloperMenu : public testing::Test {
protected:
    DeveloperMenu() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'800'000'000));
        engine::Preferences::Main().Open(engine::Files::DataFolder() / "developer-menu");
        engine::SceneObject::Create("Game")->Add<GameController>();
        engine::Template::Instantiate("Interface");
        Wait(5);
    }
    ~DeveloperMenu() override {
        engine::Scenes::UnloadAll();
        engine::Preferences::Main().DeleteAll();
        engine::Preferences::Main().Open({});
        EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(30)));
    }
    static void Wait(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 60);
    }
    static std::vector<engine::Button*> Buttons() {
        UiController::Instance()->ShowDmView();
        std::vector<engine::Button*> buttons;
        UiController::Instance()->CurrentView()->Object().ForEachInChildren<engine::Button>(
            [&](engine::Button& button) { buttons.push_back(&button); });
        return buttons;
    }
    static std::string TextOf(const engine::Button& button) {
        const auto* const label = button.Object().GetInChildren<engine::Label>();
        return label ? label->Text() : "";
    }
    static void Press(std::string_view text) {
        const auto buttons = Buttons();
        const auto found = std::ranges::find(buttons, text, [](const engine::Button* one) { return TextOf(*one); });
        ASSERT_NE(found, buttons.end()) << text;
        engine::Guarded("a button", [&] { (*found)->OnSubmit(); });
        Wait(5);
    }
};

TEST_F(DeveloperMenu, HasNoButtonThatBreaksTheGame) {
    const NoExceptions noExceptions;
    std::vector<std::string> texts;
    for (const engine::Button* button : Buttons()) texts.push_back(TextOf(*button));
    EXPECT_GE(texts.size(), 27u);
    for (const std::string& text : texts) {
        // Those that end the game, and saves, which have a test of their own.
        if (text == "Crash" || text == "ResetLoop" || text == "Delete Save" || text.starts_with("Load")) continue;
        if (text.empty() || text == "+8 h" || text == "+1 day") continue;  // as "+1 h", but long
        SCOPED_TRACE(text);
        Press(text);
        EXPECT_TRUE(GameController::Instance()->IsRunning());
    }
    Press("Load Map 6");
    EXPECT_EQ(GameContextExt::GetCurrentMapId(*Contexts::sharedInstance().game), 5);
}

TEST_F(DeveloperMenu, StopsTheGameWhenAsked) {
    Press("Crash");
    EXPECT_FALSE(GameController::Instance()->IsRunning());
    EXPECT_EQ(UiController::Instance()->CurrentView()->Object().Name(), "CrashUiView");
}

}  // namespace
}  // namespace game
