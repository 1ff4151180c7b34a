#include <random>

#include "engine/input/InputScript.h"
#include "engine/ui/RectTransform.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/QuestContext.h"
#include "game/lib/Notices.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/screens/quests/TutorialInputBlocker.h"
#include "game/widgets/UiController.h"
#include "tests/game/Realm.h"
#include "tests/game/app/WholeGame.h"

namespace game {
namespace {

using engine::SceneObject;
using engine::Vector2;

/// A new player who only taps where the hand points, and reads what is said.
class FirstMinutes : public WholeGame {
protected:
    FirstMinutes() : WholeGame("tutorial") {}

    static bool IsOver() { return CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance()); }
    static double Now() { return engine::Clock::Main().RealTimeSinceStart(); }

    /// Where the player taps next; none while there is nothing to do.
    static std::optional<Vector2> Target() {
        const UiController* ui = UiController::Instance();
        if (ui->CurrentView() && ui->CurrentView() == ui->SettingsView.Get())
            return Middle("SettingsView/header/close");
        if (const auto ok = Middle("fullscreen/Column/ok")) return ok;
        if (const auto button = Middle("Tutorial/frame")) return button;
        const SceneObject* hand = engine::Scenes::Find("Tutorial/arrow");  // stands on a tile
        return hand ? std::optional(Vector2{hand->Position().x, hand->Position().y}) : std::nullopt;
    }
    static std::optional<Vector2> Middle(std::string_view path) {
        const SceneObject* object = engine::Scenes::Find(path);
        return object ? std::optional(Middle(*object)) : std::nullopt;
    }
    static Vector2 Middle(const SceneObject& object) {
        const auto corners = object.Get<engine::RectTransform>()->WorldCorners();
        return (Vector2{corners[0].x, corners[0].y} + Vector2{corners[2].x, corners[2].y}) * 0.5f;
    }

    static void Tap(Vector2 pixel) { Play("tap " + Written(pixel)); }
    static void Swipe(Vector2 from, Vector2 to) {
        Play("drag " + Written(from) + " " + Written(to) + " 0.1\nwait 0.5");
    }
    static std::string Written(Vector2 pixel) {
        const float height = static_cast<float>(engine::Window::Main().Height());
        return std::to_string(pixel.x) + " " + std::to_string(height - pixel.y);
    }
    static void Play(const std::string& text) {
        engine::InputScript script(text);
        while (!script.IsDone()) {
            script.Step(1.0f / 60);
            engine::RunFrame(1.0 / 60);
        }
        EXPECT_EQ(script.Problem(), "") << Step();
    }

    /// Plays to the end, or for so many taps. `atEachStep` is called whenever the hand has something new to say.
    void Follow(const std::function<void()>& atEachStep = {}, int taps = 2000) {
        constexpr int kThinking = 15;  // frames between two taps
        std::string step;
        double last = Now();
        for (; !IsOver() && taps > 0; --taps) {
            for (int i = 0; i < kThinking; ++i) engine::RunFrame(1.0 / 60);
            const std::optional<Vector2> target = Target();
            if (target) longestWait = std::max(longestWait, Now() - std::exchange(last, Now()));
            ASSERT_LT(Now() - last, 60) << "nothing to do at " << Step();
            if (atEachStep && Step() != step) {
                step = Step();
                atEachStep();
            } else if (target) {
                Tap(*target);
            }
        }
    }

    static Vector2 PlaceOf(HexCoord cell) {
        return TutorialInputBlocker::PixelsOf(*FindView(Contexts::sharedInstance(), cell)).Center();
    }
    static bool IsBehindGoals(HexCoord cell) {
        const auto* goals = engine::Scenes::Find("MainScreen/top/goals")->Get<engine::RectTransform>();
        return TutorialInputBlocker::PixelsOf(*goals).Contains(PlaceOf(cell));
    }

    /// The step that waits now.
    static std::string Step() {
        QuestContext& quests = *Contexts::sharedInstance().quest;
        for (const QuestEntity* step :
             quests.GetGroup(QuestMatcher::AllOf(QuestMatcher::StepId, QuestMatcher::Listening))->GetEntities())
            if (step->questIdRef().Value == "NQQ_1") return step->stepId().Value;
        return "";
    }

    double longestWait = 0;
    const NoExceptions noExceptions;
};

struct Tutorial : FirstMinutes {};  // takes longest, so it has a process of its own

TEST_F(Tutorial, LeadsThroughTheFirstMinutesInEveryWindow) {
    for (const auto& [width, height] : {std::pair{720, 1280}, {1600, 900}, {480, 800}, {1024, 768}, {960, 1010}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        Open(width, height);
        Begin();
        ASSERT_FALSE(IsOver());
        const double begin = Now();
        longestWait = 0;
        Follow();
        ASSERT_TRUE(IsOver()) << Step();
        EXPECT_LT(Now() - begin, 200);
        EXPECT_LE(longestWait, 10);
        Play("key Back\nwait 1.5");
        const Vector2 before = PlaceOf({0, 0});
        Play("wait 4");
        for (const HexCoord building : {HexCoord{-1, 0}, HexCoord{-1, 1}})
            EXPECT_FALSE(IsBehindGoals(building)) << building.x << ", " << building.y;
        const bool hasRoomBesideGoals = width > 1.5 * height;
        if (hasRoomBesideGoals) {
            EXPECT_NEAR(PlaceOf({0, 0}).y, before.y, 1) << "the map moved for nothing";
        }
        Forget();
    }
}

TEST_F(FirstMinutes, SwipesOverTheHighlightLeadNowhereAndLaterOnesMoveTheMap) {
    Begin();
    Follow([&] {
        for (const float way : {-250.0f, 250.0f}) {
            const auto target = Target();
            if (!target) return;
            const float x = std::clamp(target->x, 260.0f, 450.0f);
            Swipe({x, target->y}, {x + way, target->y});
        }
    });
    EXPECT_TRUE(IsOver()) << Step();

    Play("key Back\nwait 0.5");
    Swipe({360, 400}, {360, 600});
    const float moved = PlaceOf({0, 0}).y;
    Play("wait 3");
    EXPECT_NEAR(PlaceOf({0, 0}).y, moved, 20) << "nothing else moves it then";
}

TEST_F(FirstMinutes, NoTapsBesideTheHandCanStrandAPlayer) {
    constexpr int kTaps = 200;
    std::mt19937 random(1);
    const auto at = [&](int size) { return static_cast<float>(random() % static_cast<unsigned>(size)); };
    Begin();
    Follow([&] {
        for (int i = 0; i < kTaps; ++i) Tap({at(720), at(1280)});
    });
    EXPECT_TRUE(IsOver()) << Step();
}

TEST_F(FirstMinutes, GoesOnInATurnedWindowAndBeginsAgainAfterItWasLeft) {
    bool isWide = false;
    const auto turn = [&] {
        isWide = !isWide;
        engine::Window::Main().Resize(isWide ? 1280 : 720, isWide ? 720 : 1280);
    };
    Begin();
    for (const int taps : {20, 45, 70}) {
        Follow(turn, taps);
        EXPECT_FALSE(IsOver());
        Begin();
    }
    Follow(turn);
    EXPECT_TRUE(IsOver()) << Step();
}

/// They say that food is collected while the game is closed, and that all is saved.
TEST_F(FirstMinutes, WhoLeavesAtTheLastWordsComesBackToHisKingdom) {
    Begin();
    while (!Step().starts_with("NQQ_1.13")) Follow({}, 1);
    Play("wait 6");
    Begin();
    Play("wait 1");
    EXPECT_TRUE(IsOver()) << Step();
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(*Contexts::sharedInstance().game), 3);
}

TEST_F(FirstMinutes, TheBackKeyLeavesNoMessageWithoutAnAnswer) {
    const auto leavesTheGame = [] { return UiController::Instance()->NoEscapeKeyHandlers(); };
    Begin();
    Play("wait fullscreen/Column/ok");
    EXPECT_FALSE(leavesTheGame());
    Forget();

    Kingdom::Wanted().tiles = 0;
    Begin();
    Kingdom::Wanted() = {};
    Play("sleep 3600\nwait FastForwardResultView\nwait 1\ntap doubleButton\nwait notNow");
    EXPECT_FALSE(leavesTheGame());
    Play("key Back\nwait 0.5");
    EXPECT_FALSE(engine::Scenes::Find("notNow")) << "that was the answer";
    EXPECT_TRUE(leavesTheGame()) << "from the goods, which stay to be collected";

    Play("tap okButton\nwait 0.5");
    UiController::Instance()->ShowSettingsView();
    Notices::Announce("News", "Only to read");
    Play("wait MessagePopup/mainView\nkey Back\nwait 0.5");
    EXPECT_FALSE(leavesTheGame());
    EXPECT_TRUE(UiController::Instance()->CurrentView()) << "nothing closes behind it";
    Play("tap MessagePopup/mainView/popup/Row/ok\nwait 0.5\nkey Back\nwait 0.5");
    EXPECT_TRUE(leavesTheGame());
}

/// They take the place of whatever the next step needs, also of panels that were just about to open.
TEST_F(FirstMinutes, LeadsOnAfterEveryLookAtTheSettings) {
    Begin();
    Follow([&] {
        UiController* ui = UiController::Instance();
        Play("key Back\nwait 0.1");
        ui->ShowSettingsView();
        Play("wait 0.5");
        ui->ShowSaveSlotListView();
        Play("wait 0.5\ntap SaveSlotListView/header/close\nwait 0.5");
        EXPECT_NE(ui->CurrentView(), ui->SaveSlotListView.Get()) << Step();
    });
    EXPECT_TRUE(IsOver()) << Step();
}

}  // namespace
}  // namespace game
