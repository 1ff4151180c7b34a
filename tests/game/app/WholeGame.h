#pragma once
#include <gtest/gtest.h>
#include <stdexcept>
#include <string>

#include "engine/Frame.h"
#include "engine/base/Workers.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/ui/EventSystem.h"
#include "game/app/GameController.h"
#include "game/app/GameScenes.h"

namespace game {

/// The game as a player meets it, in a window that nobody sees. It keeps its saves in a folder of its own.
class WholeGame : public testing::Test {
protected:
    explicit WholeGame(const std::string& folder) {
        Open(720, 1280);
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'800'000'000));
        engine::EventSystem::Main() = {};  // nobody has tapped yet
        engine::Preferences::Main().Open(engine::Files::DataFolder() / folder);
        GameScenes::Register();
    }
    ~WholeGame() override {
        Forget();
        engine::Preferences::Main().Open({});
    }

    static void Open(int width, int height) {
        engine::Window::Main().Open({.title = "Test", .width = width, .height = height, .headless = true});
    }
    static void Begin() {
        engine::Scenes::Load("Loader");
        int frames = 0;
        do {
            if (++frames > 3600) throw std::runtime_error("the game does not begin");
            engine::RunFrame(1.0 / 60);
        } while (!GameController::Instance() || !GameController::Instance()->IsRunning());
    }
    /// Ends the game, and leaves no save behind.
    static void Forget() {
        engine::Scenes::UnloadAll();
        EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(30)));
        engine::Preferences::Main().DeleteAll();
        engine::Preferences::Main().Save();
    }
};

}  // namespace game
