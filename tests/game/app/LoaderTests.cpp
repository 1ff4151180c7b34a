#include <gtest/gtest.h>

#include "engine/Frame.h"
#include "engine/base/Workers.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/app/GameController.h"
#include "game/app/GameScenes.h"
#include "game/saves/BootFlags.h"
#include "game/screens/start/CrashUiView.h"
#include "game/screens/start/LoadMainScene.h"
#include "tests/game/ContentFolder.h"

namespace game {
namespace {

class Loader : public testing::Test {
protected:
    Loader() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'700'000'000));
        GameScenes::Register();
        engine::Scenes::Load("Loader");
    }
    ~Loader() override {
        LoadMainScene::SetWatched(true);
        engine::Scenes::UnloadAll();
        engine::Preferences::Main().DeleteAll();
        EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(30)));
    }
    static void Play(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 60);
    }
    static bool Plays() { return GameController::Instance() && GameController::Instance()->IsRunning(); }
};

TEST_F(Loader, StartsTheGame) {
    Play(60);
    EXPECT_TRUE(Plays());
    EXPECT_EQ(engine::Scenes::Count<LoadMainScene>(), 0);
}

TEST_F(Loader, WaitsForNobodyWhereNobodyWatches) {
    LoadMainScene::SetWatched(false);
    BootFlags::SetSaveFailed();
    Play(60);
    EXPECT_TRUE(Plays());
}

TEST_F(Loader, StartsNoGameWithoutContent) {
    const ContentFolder empty;
    Play(60);
    EXPECT_FALSE(Plays());
    EXPECT_EQ(engine::Scenes::Count<CrashUiView>(), 1);
}

TEST_F(Loader, IsNoUnfinishedLoadWhenThePlayerLeaves) {
    while (BootFlags::DidFinishLoadingLastTime()) Play(1);
    engine::Scenes::TellQuit();
    EXPECT_TRUE(BootFlags::DidFinishLoadingLastTime());
}

}  // namespace
}  // namespace game
