/*
 * Runs the game's systems without views, on preferences and a clock that belong to the test. Saves
 * prepares the clock, the preferences file and the balance data, and a StoredGame built afterwards
 * starts its systems on them. A test can drop one StoredGame and build another to see what a new
 * start makes of the stored data.
 */
#pragma once
#include <memory>

#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/saves/GameLoadSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameTools.h"
#include "tests/game/Realm.h"

namespace game {

/// A game that saves and loads, without anything to see. It begins with what the preferences hold.
class StoredGame {
public:
    StoredGame() {
        BalanceTools::InitForContext(contexts);
        contexts.appState->SetNtpTimeHandler(&calculator);
        systems = SystemTree::Create(contexts, {.simulationOnly = true});
        systems->Initialize();
        Play(4);
    }
    ~StoredGame() { systems->TearDown(); }

    // Each frame moves the game's time by a thirtieth of a second, so 30 frames make one second.
    // The engine clock stands still here; Tick moves that one.
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) {
            MainThreadDispatcher::Main().ProcessQueue();
            contexts.game->ReplaceCurrentTime(contexts.game->currentTime().Time + 1.0f / 30);
            systems->Execute();
            systems->Cleanup();
        }
    }
    /// A second passes, for the clock that saves follow.
    void Tick(double seconds = 1) {
        // The clock moves before the event is raised, so whoever answers the tick reads the new
        // time. However many seconds pass, there is one event.
        engine::Clock::Main().Advance(seconds);
        contexts.gameEvents->CreateEntity()->AddTickEvent(1);
        Play(1);
    }
    // Saving on this thread means the result is known when the call returns.
    bool Save() { return GameSaveSystem::Save(contexts, GameSaveSystem::On::ThisThread); }
    int Cells() { return contexts.game->GetGroup(GameMatcher::Terrain)->count(); }

    Contexts contexts;
    IdleTimeCalculator calculator{[] { return engine::Clock::Main().Now(); },
                                  [] { return engine::Clock::Main().RealTimeSinceStart(); }};
    // Declared last and so destroyed first, while the contexts its systems work on still exist.
    std::unique_ptr<Feature> systems;
};

/// Each test has preferences of its own.
class Saves : public testing::Test {
protected:
    Saves() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'780'000'000));
        engine::Preferences::Main().Open(file);
        SaveGameTools::EndEpoch();
        GameData::LoadLastOrLatestBalanceDataFromResources();
    }
    ~Saves() override {
        // The preferences leave the file before its folder is deleted.
        engine::Preferences::Main().Open({});
        std::filesystem::remove_all(file.parent_path());
    }

    static std::string Stored(const char* key) { return engine::Preferences::Main().GetString(key); }
    static void Store(const char* key, std::string save) {
        engine::Preferences::Main().SetString(key, std::move(save));
    }
    void Reopen() { engine::Preferences::Main().Open(file); }

    // The folder bears the name of the running test, which keeps tests apart.
    const std::filesystem::path file =
        engine::Files::DataFolder() / testing::UnitTest::GetInstance()->current_test_info()->name() / "preferences";

private:
    // Members are initialised before the constructor's body runs, so this takes the shared balance
    // before the body loads another.
    const BalanceTools::Using before_{BalanceTools::Share()};
};

}  // namespace game
