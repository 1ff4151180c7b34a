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
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/frame/IdleTimeCalculator.h"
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

TEST_F(DeveloperMenu, DoesWhatItsButtonsSay) {
    Contexts& contexts = Contexts::sharedInstance();
    GameContext& game = *contexts.game;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    GameEntity& village =
        *GridEntityExt::GetGridEntitySafe(game, BalanceTools::Data().GetMap(0)->VillageId.begin()->first);
    GameEntity& shrine = *game.GetGroup(GameMatcher::Hidden)->GetEntities().front();
    const IdleTimeCalculator& time = *contexts.appState->ntpTimeHandler().TimeCalculator;
    const auto trustedTime = time.GetCurrentTimeClamped();
    const auto governors = [&] {
        return std::ranges::count_if(meta.GetGroup(GameMetaStateMatcher::GovernorTraits)->GetEntities(),
                                     [](const GameMetaStateEntity* one) { return !one->hasGovernorEphemeral(); });
    };
    village.isPlayerOwned(true);
    shrine.ReplaceBuilding(BuildingType::UnlockShrine);
    shrine.isPlayerOwned(true);
    meta.ReplacePrestige(1);

    const struct {
        const char* button;
        std::function<bool()> isDone;
    } rows[] = {
        {"Roll Gov", [&] { return governors() == 1; }},
        {"Clear Govs", [&] { return governors() == 0; }},
        {"Reset Shrines", [&] { return !shrine.isPlayerOwned(); }},
        {"Reset NVCs", [&] { return !village.isPlayerOwned() && village.hasLockState(); }},
        {"Clear FOW", [&] { return game.GetGroup(GameMatcher::Hidden)->count() == 0; }},
        {"Get Next Reset Prestige", [&] { return meta.prestige().Value > 1; }},
        {"World Completion To Map 5",
         [&] { return meta.mapCampaignState().Data.size() == 4 && meta.mapCampaignState().Data[3] == 155; }},
        {"BData 23", [&] { return meta.contentVersion().BdValue == 23; }},
        {"Clamp Walltime",
         [&] { return trustedTime - time.GetCurrentTimeClamped() > engine::TimeSpan::FromSeconds(86'000); }},
    };
    for (const auto& [button, isDone] : rows) {
        EXPECT_FALSE(isDone()) << "before " << button;
        Press(button);
        EXPECT_TRUE(isDone()) << button;
    }
}

TEST_F(DeveloperMenu, StopsTheGameWhenAsked) {
    Press("Crash");
    EXPECT_FALSE(GameController::Instance()->IsRunning());
    EXPECT_EQ(UiController::Instance()->CurrentView()->Object().Name(), "CrashUiView");
}

}  // namespace
}  // namespace game
