#include <gtest/gtest.h>

#include "engine/Frame.h"
#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/ui/Template.h"
#include "game/app/GameController.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/prestige/GameReset.h"
#include "game/saves/GameSaveSystem.h"
#include "game/screens/start/CrashUiView.h"
#include "game/uplink/BackendChoice.h"
#include "tests/game/ContentFolder.h"
#include "tests/game/app/WholeGame.h"

namespace game {
namespace {

class RunningGame : public testing::Test {
protected:
    RunningGame() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'700'000'000));
        controller = engine::SceneObject::Create("Game")->Add<GameController>();
        engine::Template::Instantiate("Interface");
    }
    ~RunningGame() override { engine::Scenes::UnloadAll(); }

    static void Play(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 64);
    }
    static int Ticks() {
        return Contexts::sharedInstance().gameEvents->GetGroup(GameEventsMatcher::TickEvent)->count();
    }
    static float Time() { return Contexts::sharedInstance().game->currentTime().Time; }

    engine::Handle<GameController> controller;
};

TEST_F(RunningGame, StartsAndTicks) {
    AppStateContext& appState = *Contexts::sharedInstance().appState;
    EXPECT_TRUE(appState.isLoading());
    EXPECT_FALSE(controller->IsRunning());
    Play(5);
    EXPECT_TRUE(controller->IsRunning());
    EXPECT_FALSE(appState.isLoading());
    EXPECT_EQ(Ticks(), 0);
    Play(64);
    EXPECT_EQ(Ticks(), 1);

    const float time = Time();
    appState.ReplaceFreezeSimForSaving(1);
    Play(64);
    EXPECT_EQ(Time(), time) << "the clock stands still while a save is written";
    EXPECT_EQ(Ticks(), 2);
}

TEST_F(RunningGame, TheClockKeepsTimeForWeeksAndBeginsAnewOnceTheTimeIsTrusted) {
    Play(5);
    GameContext& game = *Contexts::sharedInstance().game;
    game.ReplaceCurrentTime(2'000'000);
    GameEntity* timer = game.CreateEntity();
    timer->AddTimestamp(2'000'000, 0, 2'000'100);
    Play(64 * 10);
    EXPECT_EQ(Time(), 2'000'010);

    IdleTimeCalculator& calculator = *Contexts::sharedInstance().appState->ntpTimeHandler().TimeCalculator;
    calculator.SetNewTimeFromTrustedSource(engine::DateTimeOffset::FromUnixSeconds(1'800'000'000));
    Play(64 * 10);
    EXPECT_EQ(Time(), 10);
    EXPECT_EQ(GameClock::TimeLeft(timer->timestamp(), game.currentTime()), 80);
    EXPECT_EQ(calculator.WriteTimeInfoToSaveGame().WallTime.ToUnixSeconds(), 1'702'000'010) << "played, not owed";
}

TEST_F(RunningGame, AnExceptionStopsTheGameForGood) {
    Play(5);
    const float time = Time();
    for (int i = 0; i < 2; ++i) engine::Guarded("a button", [] { throw std::runtime_error("no such building"); });
    Play(64 * 3);
    EXPECT_EQ(Time(), time);
    EXPECT_GE(Ticks(), 2);
    EXPECT_EQ(engine::Scenes::Count<CrashUiView>(), 1);
    const auto suppressed = Contexts::sharedInstance().appState->GetGroup(AppStateMatcher::SaveSuppressed);
    EXPECT_EQ(suppressed->GetSingleEntity()->saveSuppressed().Reason, "Exception");
}

TEST_F(RunningGame, HalfAResetIsNeverSaved) {
    Play(5);
    Contexts& contexts = Contexts::sharedInstance();
    ASSERT_TRUE(GameReset::Begin(contexts));
    {
        const ContentFolder withoutMaps;
        Play(1);
    }
    EXPECT_FALSE(contexts.game->hasMapVersion());
    EXPECT_GT(contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->count(), 0);
}

TEST_F(RunningGame, TheCrashViewStartsTheGameAnew) {
    engine::Scenes::Register("Loader", [](engine::SceneObject& root) {
        engine::SceneObject::Create("Game", &root)->Add<GameController>();
        engine::Template::Instantiate("Interface", &root);
    });
    Play(5);
    engine::Guarded("a button", [] { throw std::runtime_error("no such building"); });
    Play(2);
    engine::Scenes::FindFirst<CrashUiView>()->Object().GetInChildren<engine::Button>()->OnSubmit();
    Play(10);
    EXPECT_EQ(engine::Scenes::Count<CrashUiView>(), 0);
    EXPECT_FALSE(controller);
    EXPECT_TRUE(GameController::Instance()->IsRunning());
    const float time = Time();
    Play(1);
    EXPECT_GT(Time(), time);
}

struct KeptGame : WholeGame {
    KeptGame() : WholeGame("kept-game") {}
    ~KeptGame() override { Kingdom::Wanted() = {}; }
    static void BeginWithKingdom(int tiles) {
        Kingdom::Wanted() = {tiles, 2};
        Begin();
    }
    static int Land() { return GameContextExt::GetTotalLandAmount(*Contexts::sharedInstance().game); }
};

TEST_F(KeptGame, GoesOnWhereAKingdomIsAskedFor) {
    BeginWithKingdom(10);
    EXPECT_EQ(Land(), 10);
    EXPECT_TRUE(GovernorTime::IsGovernorTimeInitialized(*Contexts::sharedInstance().gameMetaState))
        << "or the free tool chest never comes again";
    ASSERT_TRUE(GameSaveSystem::Save(Contexts::sharedInstance(), GameSaveSystem::On::ThisThread));
    const int exceptions = engine::Log::ExceptionCount();
    BeginWithKingdom(30);
    EXPECT_EQ(Land(), 10);
    EXPECT_EQ(engine::Log::ExceptionCount(), exceptions);
}

TEST_F(KeptGame, IsSavedOnceWhileItWaitsForAServer) {
    BeginWithKingdom(10);
    int saves = 0;
    const engine::Subscription listening = Contexts::sharedInstance()
                                               .gameEvents->GetGroup(GameEventsMatcher::GameSavedEvent)
                                               ->OnEntityAdded.Subscribe([&saves](auto&&...) { ++saves; });
    BackendChoice::SetBuiltIn([](const BackendRequest&) { return BackendReply(); });
    Contexts::sharedInstance().appState->isCloudSaveUnderWay(true);
    for (int frame = 0; frame < 24; ++frame) engine::RunFrame(0.25);  // who leaves at once has nothing to save
    for (int frame = 0; frame < 300; ++frame) {
        EXPECT_TRUE(GameController::Instance()->IsFinishing());
        engine::RunFrame(1.0 / 60);
    }
    EXPECT_EQ(saves, 1);
    BackendChoice::SetBuiltIn({});
    EXPECT_FALSE(GameController::Instance()->IsFinishing()) << "without a network";
}

TEST_F(KeptGame, IsSavedOnceAfterEachActOfThePlayer) {
    BeginWithKingdom(10);
    Contexts& contexts = Contexts::sharedInstance();
    const auto* saved = contexts.gameEvents->GetGroup(GameEventsMatcher::GameSavedEvent);
    for (int acts = 1; acts <= 2; ++acts) {
        ContextsExt::NotePlayersAct(contexts);
        for (int leaves = 0; leaves < 2; ++leaves) GameController::Instance()->SaveImmediate();
        EXPECT_EQ(saved->count(), acts);
    }
}

TEST_F(KeptGame, KeepsWhatWasDoneBeforeTheMachineSlept) {
    BeginWithKingdom(10);
    for (int frame = 0; frame < 24; ++frame) engine::RunFrame(0.25);
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    meta.ReplacePrestige(5);
    engine::RunFrame(3600);
    GameEventsContext& events = *Contexts::sharedInstance().gameEvents;
    while (!events.hasFastforwardResultEvent()) engine::RunFrame(1.0 / 60);
    EXPECT_FALSE(GameSaveSystem::Save(Contexts::sharedInstance(), GameSaveSystem::On::ThisThread))
        << "before the goods are collected";
    Begin();
    EXPECT_EQ(Contexts::sharedInstance().gameMetaState->prestige().Value, 5);
}

TEST_F(KeptGame, BreaksTwiceAndThenGoesOnFromAnOlderSaveOrAnew) {
    BeginWithKingdom(10);
    const auto prestige = [] {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        return meta.hasPrestige() ? meta.prestige().Value : 0;
    };
    for (const double value : {3.0, 4.0}) {
        Contexts::sharedInstance().gameMetaState->ReplacePrestige(value);
        ASSERT_TRUE(GameSaveSystem::Save(Contexts::sharedInstance(), GameSaveSystem::On::ThisThread));
    }
    const struct {
        double prestige;
        size_t buttons;
    } starts[] = {{4, 1}, {4, 2}, {3, 2}, {0, 0}};
    for (const auto& [expected, count] : starts) {
        Begin();
        EXPECT_EQ(prestige(), expected);
        if (count == 0) break;
        engine::Guarded("the game", [] { throw std::runtime_error("no such building"); });
        engine::RunFrame(1.0 / 60);
        std::vector<engine::Button*> buttons;
        engine::Scenes::FindFirst<CrashUiView>()->Object().ForEachInChildren<engine::Button>(
            [&](engine::Button& button) { buttons.push_back(&button); });
        ASSERT_EQ(buttons.size(), count) << expected;
        if (count < 2) continue;
        buttons.back()->OnSubmit();
        do {
            engine::RunFrame(1.0 / 60);
        } while (!GameController::Instance() || !GameController::Instance()->IsRunning());
    }
}

}  // namespace
}  // namespace game
