#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/ui/Label.h"
#include "game/app/BootFlags.h"
#include "game/app/GameController.h"
#include "game/app/GameScenes.h"
#include "game/app/LoadMainScene.h"
#include "tests/game/content/ContentFolder.h"

namespace game {
namespace {

class Loader : public testing::Test {
protected:
    Loader() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'700'000'000));
        GameScenes::Register();
        engine::Scenes::Load(0);
    }
    ~Loader() override {
        engine::Scenes::UnloadAll();
        engine::Preferences::Main().DeleteAll();
    }
    static void Play(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 60);
    }
    static bool Plays() { return GameController::Instance() && GameController::Instance()->IsRunning(); }
    /// Everything that can be read on the screen.
    static std::string Texts() {
        std::string texts;
        engine::Scenes::ForEachRoot([&](engine::SceneObject& root) {
            root.ForEachInChildren<engine::Label>([&](engine::Label& label) { texts += label.Text() + "\n"; });
        });
        return texts;
    }
};

TEST_F(Loader, StartsTheGame) {
    Play(60);
    EXPECT_TRUE(Plays());
    EXPECT_EQ(engine::Scenes::Count<LoadMainScene>(), 0);
}

TEST_F(Loader, SaysWhyTheGameCannotStart) {
    const ContentFolder empty;
    Play(60);
    EXPECT_FALSE(Plays());
    EXPECT_THAT(Texts(), testing::HasSubstr("The game has no balance data in"));
}

TEST_F(Loader, IsNoUnfinishedLoadWhenThePlayerLeaves) {
    while (BootFlags::DidFinishLoadingLastTime()) Play(1);
    engine::Scenes::TellQuit();
    EXPECT_TRUE(BootFlags::DidFinishLoadingLastTime());
}

}  // namespace
}  // namespace game
