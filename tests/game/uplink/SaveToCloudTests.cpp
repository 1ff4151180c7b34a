#include "game/entities/ContextsExt.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Notices.h"
#include "game/rules/economy/network/SolveProblem.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/uplink/PlayersGame.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/SlotSwitch.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/saves/StoredGame.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* kVersion = "20270203T0405060";

struct WithContent {
    WithContent() { GameData::LoadLastOrLatestBalanceDataFromResources(); }
};

/// A running game that saves to a backend, which takes every save until told otherwise.
class SaveToCloudTests : public UplinkFixture, WithContent {
protected:
    SaveToCloudTests() {
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &contexts()});
        StartGame();
        cloud.Initialize();
        listening_ = contexts()
                         .gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                         ->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) {
                             results.push_back(event.manualSaveResultEvent().Result);
                         });
        ServerSaves::EnsureInstance();
        AnswerSavesWith(
            [this](SaveGameResponseData& answer) { answer.VersionCode = kVersion + std::to_string(++saves); });
        Play(3);
        EXPECT_TRUE(Link().IsReady());
    }
    ~SaveToCloudTests() override {
        EndGame();
        cloud.TearDown();
        Contexts::SetSharedInstance(nullptr);
    }

    Contexts& contexts() { return game.contexts; }
    SaveGameInfo& Info() { return GameSaveSystem::EnsureSaveGameInfo(contexts()); }
    void Play(double seconds) {
        for (; seconds > 0; seconds -= 0.25) {
            Pass(0.25);
            game.Play(1);
            for (GameEventsEntity* loaded :
                 contexts().gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->GetEntities())
                contexts().gameEvents->DestroyEntity(loaded);
        }
    }
    void AnswerSavesWith(std::function<void(SaveGameResponseData&)> fill) {
        backend.usualAnswer = [this, fill](const Request& request) -> std::shared_ptr<ResponseData> {
            if (request.Type == RequestType::LoadGame) return std::make_shared<LoadGameResponseData>(onServer);
            if (request.Type != RequestType::SaveGame) return nullptr;
            auto answer = std::make_shared<SaveGameResponseData>();
            fill(*answer);
            return answer;
        };
    }
    /// What the backend holds from now on is this game as it is now.
    void KeepOnServer(std::string version) {
        onServer.SaveGame = SaveText::Pack(SaveText::ToJson(*GameSaveSystem::TakeSnapshot(contexts())));
        onServer.VersionId = std::move(version);
        onServer.Time = engine::Clock::Main().Now();
    }

    StoredGame game;
    SaveToCloudSystem cloud{game.contexts};
    LoadGameResponseData onServer;
    std::vector<std::string> results;
    int saves = 0;

private:
    engine::Subscription listening_;
};

TEST_F(SaveToCloudTests, OnlyGamesWorthKeepingGoThereByThemselvesOnceADay) {
    const auto uploadsAfterSave = [this](double secondsLater) {
        engine::Clock::Main().Advance(secondsLater);
        saves = 0;
        EXPECT_TRUE(game.Save());
        Play(2);
        return saves;
    };
    EXPECT_EQ(uploadsAfterSave(0), 0);
    contexts().gameMetaState->ReplacePrestige(3);
    EXPECT_EQ(uploadsAfterSave(0), 1);
    EXPECT_EQ(uploadsAfterSave(23 * 3600), 0);
    EXPECT_EQ(uploadsAfterSave(2 * 3600), 1);
    Info().CloudSaveTime = engine::Clock::Main().Now() + engine::TimeSpan::FromSeconds(600);
    EXPECT_EQ(uploadsAfterSave(100), 0) << "a clock was set back a little";
    Info().CloudSaveTime = engine::Clock::Main().Now() + engine::TimeSpan::FromSeconds(1e9);
    EXPECT_EQ(uploadsAfterSave(100), 1) << "it was never so late";
    game.calculator.SetNewTimeFromTrustedSource(engine::Clock::Main().Now() + engine::TimeSpan::FromSeconds(1e6));
    contexts().appState->isForceCloudSyncAfterNextLocalSave(true);
    EXPECT_EQ(uploadsAfterSave(1), 1);
    EXPECT_EQ(uploadsAfterSave(100), 0) << "the device's clock is late";
    contexts().appState->isForceCloudSyncAfterNextLocalSave(true);
    EXPECT_EQ(uploadsAfterSave(1), 1);
    contexts().appState->isAppSuspended(true);
    EXPECT_EQ(uploadsAfterSave(48 * 3600), 0);
}

TEST_F(SaveToCloudTests, AnAnswerThatIsNotStoredHoldsNoUploadBack) {
    contexts().gameMetaState->ReplacePrestige(3);
    const std::pair<const char*, std::function<void()>> meanwhile[] = {
        {"nothing may be saved", [this] { contexts().appState->CreateEntity()->AddSaveSuppressed("Resetting"); }},
        {"another save comes first",
         [this] {
             MainThreadDispatcher::Main().Enqueue([this] {
                 backend.answers = {[](const auto&) { return BackendReply{500, ""}; }};
                 GameSaveSystem::RequestManualSave(contexts());
             });
         }},
    };
    for (const auto& [what, happens] : meanwhile) {
        std::function<void()> next = happens;
        const engine::Subscription stored = contexts()
                                                .gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                                                ->OnEntityAdded.Subscribe([&](auto&&...) {
                                                    if (next) std::exchange(next, nullptr)();
                                                });
        EXPECT_TRUE(game.Save());
        Play(4);
        EXPECT_FALSE(next) << what;
        for (AppStateEntity* reset : contexts().appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities())
            contexts().appState->DestroyEntity(reset);
        saves = 0;
        engine::Clock::Main().Advance(25 * 3600);
        EXPECT_TRUE(game.Save());
        Play(2);
        EXPECT_EQ(saves, 1) << what;
        engine::Clock::Main().Advance(25 * 3600);
    }
}

TEST_F(SaveToCloudTests, AnotherBackendGetsTheGameAtOnceAndAnotherPlayersSlotAfterADay) {
    const auto uploadsAfterSave = [this](double secondsLater) {
        engine::Clock::Main().Advance(secondsLater);
        saves = 0;
        EXPECT_TRUE(game.Save());
        Play(12);
        return saves;
    };
    contexts().gameMetaState->ReplacePrestige(3);
    EXPECT_EQ(uploadsAfterSave(0), 1);
    engine::Preferences::Secrets().SetString("AwsU.UploadedTo", "https://elsewhere.org");
    EXPECT_EQ(uploadsAfterSave(100), 1);
    EXPECT_EQ(uploadsAfterSave(100), 0);

    key = std::string(32, 'a');
    AccountHandler::Instance()->GplayLogin(true, false);
    engine::Preferences::Secrets().Delete("AwsU.UploadedTo");
    EXPECT_EQ(uploadsAfterSave(100), 0) << "the machine with that key goes first";
    EXPECT_EQ(uploadsAfterSave(25 * 3600), 1);
}

TEST_F(SaveToCloudTests, TheDeviceIsKnownOnDiskBeforeTheBackendHearsOfIt) {
    SaveGameTools::ResetDeviceId();
    contexts().appState->isForceCloudSyncAfterNextLocalSave(true);
    EXPECT_TRUE(game.Save());
    const std::string sent = SaveGameTools::GetDeviceId();
    ReopenPreferences();  // the program has died
    EXPECT_EQ(SaveGameTools::GetDeviceId(), sent);
}

TEST_F(SaveToCloudTests, WhoAsksForASaveHearsHowItWent) {
    GameSaveSystem::RequestManualSave(contexts());
    GameSaveSystem::RequestManualSave(contexts());
    EXPECT_THAT(results, ElementsAre("Saving...", "Still saving..."));
    Play(2);
    EXPECT_EQ(results.back(), "Saved.");
    EXPECT_EQ(Info().VersionId, kVersion + std::string("1"));
    EXPECT_TRUE(SaveGameInfoExt::HasSuccessfulCloudSave(Info()));

    results.clear();
    backend.answers = {[](const auto&) { return BackendReply{500, "secret"}; }};
    GameSaveSystem::RequestManualSave(contexts());
    Play(2);
    GameSaveSystem::RequestManualSave(contexts());
    Queue().DiscardTransmissions();
    EXPECT_THAT(results, ElementsAre("Saving...", "Server error.", "Saving...", "Discarded."));
}

TEST_F(SaveToCloudTests, TheGameOfAnotherMachineTakesThePlaceOfThisOne) {
    contexts().gameMetaState->ReplacePrestige(7);
    KeepOnServer("20270203T04050699");
    contexts().gameMetaState->ReplacePrestige(1);
    const std::string before = contexts().gameMetaState->saveGameRuntimeId().Id;
    bool isRefused = false;
    AnswerSavesWith([&](SaveGameResponseData& answer) {
        answer.OutOfSyncError = !std::exchange(isRefused, true);
        answer.OtherDevice = "Other";
        answer.VersionCode = "20270203T04050700";
    });
    GameSaveSystem::RequestManualSave(contexts());
    Play(4);
    EXPECT_EQ(contexts().gameMetaState->prestige().Value, 7);
    EXPECT_NE(contexts().gameMetaState->saveGameRuntimeId().Id, before);
    EXPECT_EQ(Info().VersionId, "20270203T04050700");  // the loaded game was saved there at once
    EXPECT_TRUE(Notices::TakeAnnouncement());
}

TEST_F(SaveToCloudTests, ASaveThatCannotBeReadChangesNothing) {
    contexts().gameMetaState->ReplacePrestige(1);
    Info().VersionId = "20270203T04050600";
    KeepOnServer("20270203T04050699");
    onServer.SaveGame.resize(onServer.SaveGame.size() / 2);
    const std::string before = contexts().gameMetaState->saveGameRuntimeId().Id;
    ServerSaves::Instance()->ForceDownloadServerSave(true);
    Play(3);
    EXPECT_EQ(contexts().gameMetaState->saveGameRuntimeId().Id, before);
    EXPECT_EQ(Info().VersionId, "20270203T04050600");
    EXPECT_TRUE(game.Save());
}

TEST_F(SaveToCloudTests, TheGameOfAPlayerWhoHasLeftMeanwhileIsNotLoaded) {
    contexts().gameMetaState->ReplacePrestige(7);
    KeepOnServer("20270203T04050699");
    contexts().gameMetaState->ReplacePrestige(1);
    key = std::string(32, 'a');
    const HeardEvents silent;  // takes the services back at the end
    bool hasCome = false;
    Analytics::SetServices({.event = [&](auto, auto& parameters) {
        for (const auto& [name, value] : parameters) {
            const auto* text = std::get_if<std::string>(&value.Get());
            if (!text || *text != "DownloadedSave.Unpack") continue;
            hasCome = true;  // what is queued now runs before the answer of the thread that reads it
            MainThreadDispatcher::Main().Enqueue([] { AccountHandler::Instance()->GplayLogin(true, false); });
        }
    }});
    ServerSaves::Instance()->ForceDownloadServerSave(false);
    Play(1.5);
    EXPECT_TRUE(hasCome);
    EXPECT_EQ(contexts().gameMetaState->prestige().Value, 1);
}

TEST_F(SaveToCloudTests, OnlyTheSlotThatWasChosenLastIsLoaded) {
    const std::string own = Link().SavePw();
    contexts().gameMetaState->ReplacePrestige(7);
    KeepOnServer("20270203T04050699");
    contexts().gameMetaState->ReplacePrestige(1);
    SlotSwitch slots;
    std::string problem;
    const auto chooseAgain = [&] {
        if (std::exchange(onServer.SaveGame, "").empty()) return;  // that was the answer to the second choice
        slots.Start(contexts(), "22222222", [&problem](const std::string& why) { problem = why; });
        EXPECT_EQ(problem, "");
    };
    const HeardEvents silent;  // takes the services back at the end
    Analytics::SetServices({.event = [&](auto, auto& parameters) {
        for (const auto& [key, value] : parameters) {
            const auto* text = std::get_if<std::string>(&value.Get());
            // The save has come. What is queued now runs before the answer of the thread that reads it.
            if (text && *text == "LoadedSaveFromSlotList") MainThreadDispatcher::Main().Enqueue(chooseAgain);
        }
    }});
    slots.Start(contexts(), "11111111", [](const std::string&) { FAIL() << "another one has taken its place"; });
    Play(10);
    EXPECT_NE(problem, "");
    EXPECT_EQ(contexts().gameMetaState->prestige().Value, 1);
    EXPECT_EQ(Link().SavePw(), own);
}

TEST_F(SaveToCloudTests, AnotherGameThatComesWhileARunEndsIsNotLoaded) {
    KeepOnServer("20270203T04050699");
    const std::string own = Link().SavePw();
    SlotSwitch slots;
    std::string problem;
    slots.Start(contexts(), "11111111", [&problem](const std::string& why) { problem = why; });
    contexts().gameEvents->CreateEntity()->AddResetGameEvent(0);
    const int cells = game.Cells();
    Play(10);
    EXPECT_EQ(game.Cells(), cells);
    EXPECT_NE(problem, "");
    EXPECT_EQ(Link().SavePw(), own);
}

TEST_F(SaveToCloudTests, AMissingSaveBringsThePasswordOfAnotherOne) {
    onServer.Error = LoadGameResponseData::ErrorCode::NotFound;
    AnswerSavesWith([](SaveGameResponseData& answer) {
        answer.OutOfSyncError = answer.SavegameMissing = true;
        answer.ReplacementPw = "77777777";
    });
    GameSaveSystem::RequestManualSave(contexts());
    Play(15);
    EXPECT_EQ(Link().SavePw(), "77777777");
    EXPECT_EQ(backend.bundles.back().Pw, "77777777");
    const auto told = Notices::TakeAnnouncement();
    ASSERT_TRUE(told);
    EXPECT_THAT(told->text, testing::HasSubstr(T("SaveManager/KeptBeside")));
    EXPECT_TRUE(game.Save());
}

TEST_F(SaveToCloudTests, ALoginTellsWhetherAnotherMachineHasPlayedOn) {
    const auto loadsAfter = [this](LoginResponseData login) {
        onServer.Error = LoadGameResponseData::ErrorCode::NotFound;
        const size_t before = backend.bundles.size();
        contexts().appState->isForceCloudSyncAfterNextLocalSave(false);
        ServerSaves::Instance()->CheckForSavegameConflict(login);
        Play(2);
        return backend.bundles.size() - before;
    };
    Info().VersionId = "20270203T04050600";
    const std::string device = SaveGameTools::GetDeviceId(), later = "20270203T04050700";
    LoginResponseData login;
    EXPECT_EQ(loadsAfter(login), 0u);  // there is no save
    login.SaveGameStart = Info().SaveStart;
    login.SaveGameDeviceId = device;
    login.SaveGameVersionCode = later;
    EXPECT_EQ(loadsAfter(login), 0u);
    EXPECT_TRUE(contexts().appState->isForceCloudSyncAfterNextLocalSave());
    login.SaveGameVersionCode = "20270203T04050500";
    EXPECT_EQ(loadsAfter(login), 0u);
    EXPECT_FALSE(contexts().appState->isForceCloudSyncAfterNextLocalSave());
    login.SaveGameDeviceId = "other";
    EXPECT_EQ(loadsAfter(login), 1u);
    login.SaveGameVersionCode = Info().VersionId;
    EXPECT_EQ(loadsAfter(login), 0u);

    // The game has been on a server since, and this device has got another id.
    Info().LastUploads["earlier"] = "20270203T04050550";
    login.SaveGameDeviceId = "earlier";
    login.SaveGameVersionCode = "20270203T04050500";
    EXPECT_EQ(loadsAfter(login), 0u);
    login.SaveGameVersionCode = later;
    EXPECT_EQ(loadsAfter(login), 1u);

    login.SaveGameVersionCode = Info().VersionId;
    login.SaveGameStart->utcTicks += 1;
    EXPECT_EQ(loadsAfter(login), 1u);
}

TEST_F(SaveToCloudTests, WhoHadSignedInWithAnEarlierVersionLosesNothingToAnotherMachine) {
    key = std::string(32, 'a');
    AccountHandler::Instance()->GplayLogin(true, false);
    Play(5);
    contexts().gameMetaState->ReplaceQuestCompletedState({{"NQ_END"}});
    Info().IsGuest = SaveGameInfo().IsGuest;  // his save does not tell
    Info().UnsentActs = 1;
    LoginResponseData login;
    login.SaveGameStart = Info().SaveStart;
    login.SaveGameDeviceId = "other";
    login.SaveGameVersionCode = "20270203T04050700";
    saves = 0;
    ServerSaves::Instance()->CheckForSavegameConflict(login);
    Play(2);
    EXPECT_EQ(saves, 1);
}

TEST_F(SaveToCloudTests, AGameThatTheBackendHasForgottenMakesWayOnceItIsKept) {
    GameMetaStateContext& meta = *contexts().gameMetaState;
    meta.ReplaceQuestCompletedState({{"NQ_END"}});
    meta.ReplacePrestige(1);
    KeepOnServer("20270203T04050699");
    meta.ReplacePrestige(7);
    Info().VersionId = "20270203T04050600";
    LoginResponseData login;
    login.SaveGameDeviceId = "other";
    login.SaveGameVersionCode = onServer.VersionId;

    backend.answers = {{}, [](const auto&) { return BackendReply{500, "gone"}; }};
    ServerSaves::Instance()->CheckForSavegameConflict(login);
    Play(5);
    EXPECT_THAT(backend.answers, IsEmpty());
    EXPECT_EQ(meta.prestige().Value, 7);

    saves = 0;
    ServerSaves::Instance()->CheckForSavegameConflict(login);
    for (int act = 0; act < 20; ++act) {
        ContextsExt::NotePlayersAct(contexts());
        Play(0.25);
    }
    EXPECT_EQ(meta.prestige().Value, 1);
    EXPECT_EQ(saves, 3) << "before and after the second download, and the game that was loaded";
}

TEST_F(SaveToCloudTests, TheOwnGameComesBackWhicheverOfThePlayersGamesWasLoaded) {
    GameMetaStateContext& meta = *contexts().gameMetaState;
    meta.ReplacePrestige(1);
    KeepOnServer("20270203T04050699");
    meta.ReplacePrestige(7);
    key = std::string(32, 'a');
    AccountHandler::Instance()->GplayLogin(true, false);
    Play(10);
    SlotSwitch slots;
    slots.Start(contexts(), "22222222", [](const std::string& problem) { EXPECT_EQ(problem, ""); });
    Play(10);
    EXPECT_EQ(meta.prestige().Value, 1);
    EXPECT_TRUE(PlayersGame::BringOwnBack(contexts()));
    const StoredGame own;
    EXPECT_EQ(own.contexts.gameMetaState->prestige().Value, 7);
}

TEST_F(SaveToCloudTests, WhatGoesWrongIsReportedWithTheGameAsItWas) {
    SolveProblem problem{.kind = "TooLong", .milliseconds = 16000, .messages = "slow"};
    SolveProblem::Listener().load()(contexts(), problem);
    Play(2);
    const Request& sent = backend.bundles.back().Requests.back();
    const auto* const report = dynamic_cast<const ErrorSaveRequestData*>(sent.Payload.get());
    ASSERT_TRUE(report);
    EXPECT_EQ(report->ErrorType, ErrorSaveRequestData::Type::TooLong);
    EXPECT_EQ(report->Data1, 16000);
    const std::string game = CompressionUtil::DecompressFromBase64(report->SaveGameData.SaveGame);
    EXPECT_NE(game.find("\"MaximumProductionSurplus\": false"), std::string::npos) << game.substr(0, 200);

    // Time away is simulated in the next frame; until then the program may break off.
    EXPECT_TRUE(this->game.Save());
    contexts().gameEvents->CreateEntity()->AddTimeLeapEvent(100, false, {});
    EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(20)));
    const auto leap = ProblemReports::GetPreLeapState();
    ASSERT_TRUE(leap);
    EXPECT_EQ(leap->ErrorType, ErrorSaveRequestData::Type::FFDidntFinish);
    EXPECT_EQ(leap->Data1, 100);
    this->game.Play(5);
    EXPECT_FALSE(ProblemReports::GetPreLeapState());

    // Of a start before, which could not be told yet: a later one that goes well leaves it.
    const auto file = engine::Files::DataFolder() / "unfinished-leap";
    engine::Files::Write(file, "earlier");
    contexts().gameEvents->CreateEntity()->AddTimeLeapEvent(100, false, {});
    EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(20)));
    this->game.Play(5);
    EXPECT_EQ(engine::Files::Read(file), "earlier");
    ProblemReports::ClearPreLeapState();
}

TEST_F(SaveToCloudTests, EachStepIsToldToThoseWhoWatchOverAllPlayers) {
    const HeardEvents heard;
    SaveGameResponseData says;
    says.VersionCode = "20270203T04050600";
    AnswerSavesWith([&says](SaveGameResponseData& answer) { answer = says; });
    const auto askForSave = [this] { GameSaveSystem::RequestManualSave(contexts()); };
    const auto logIn = [this](const char* device, const char* version) {
        LoginResponseData login;
        login.SaveGameDeviceId = device;
        login.SaveGameVersionCode = version;
        ServerSaves::Instance()->CheckForSavegameConflict(login);
    };
    const auto download = [this] { ServerSaves::Instance()->ForceDownloadServerSave(false); };
    SlotSwitch slots;
    const struct {
        const char* when;
        std::function<void()> happens;
        std::vector<const char*> told;
    } rows[] = {
        {"the player asks for a save",
         askForSave,
         {"action=SavedToDevice", "action=AutoUploadAfterManualSaveRequest",
          "result=checkpoint set and saved s:-1 c:1"}},
        {"a save is due",
         [&] {
             contexts().appState->isForceCloudSyncAfterNextLocalSave(true);
             game.Save();
         },
         {"action=AutoSaveDaily"}},
        {"the window is minimised",
         [&] {
             contexts().appState->isAppSuspended(true);
             game.Save();
             askForSave();
             contexts().appState->isAppSuspended(false);
         },
         {"action=SkipDailyUploadAppSuspending", "action=SkipAutoUploadAfterManualSaveRequest"}},
        {"the backend fails",
         [&] {
             backend.answers = {[](const auto&) { return BackendReply{500, "secret"}; }};
             askForSave();
         },
         {"result=The call failed: status 500"}},
        {"the answer comes when another game runs",
         [&] {
             askForSave();
             contexts().gameMetaState->ReplaceSaveGameRuntimeId("other");
         },
         {"result=Wrong savegame"}},
        {"the answer is empty",
         [&] {
             backend.answers = {
                 [](const auto& bundle) { return SmallBackend::Packed(SmallBackend::AnswerTo(bundle)); }};
             askForSave();
         },
         {"result=Empty response"}},
        {"another machine has played on",
         [&] {
             KeepOnServer("20270203T04050699");
             logIn("other", "20270203T04050699");
         },
         {"action=ConflictRequestReload", "action=DownloadedSave", "action=DownloadedSave.Unpack",
          "action=GameLoadSystem.Reload", "action=DownloadedSave.EventPosted"}},
        {"the backend has a later save of this machine",
         [&] { logIn(SaveGameTools::GetDeviceId().c_str(), "20270203T04050700"); },
         {"action=ServerSaveNewerForceSync"}},
        {"the player chooses another of his saves",
         [&] { slots.Start(contexts(), "77777777", [](const std::string&) {}); },
         {"action=LoadedSaveFromSlotList"}},
        {"a save comes from the first days",
         [&] {
             const auto save = GameSaveSystem::TakeSnapshot(contexts());
             std::erase_if(save->GameMetaState, [](const SavedEntity& entity) {
                 return entity.components.at(0).info->name == std::string_view("SaveGameInfo");
             });
             onServer.SaveGame = SaveText::Pack(SaveText::ToJson(*save));
             download();
         },
         {"action=DownloadedSave.IgnoreMissingData"}},
        {"a save comes damaged",
         [&] {
             onServer.SaveGame.resize(onServer.SaveGame.size() / 2);
             download();
         },
         {"action=DeserializeError"}},
        {"the game is too old",
         [&] {
             onServer.Error = LoadGameResponseData::ErrorCode::NotFound;
             says.OutOfSyncError = says.ClientTooOld = true;
             askForSave();
         },
         {"result=sync error - Client too old", "action=NoSaveOnServerDoNothing"}},
        {"the save is gone",
         [&] {
             says.ClientTooOld = false;
             says.SavegameMissing = true;
             says.ReplacementPw = "88888888";
             askForSave();
         },
         {"result=sync error - generic", "result=missing savegame - switch pw", "result=missing savegame"}},
        {"what was bought does not match, and no save has ever arrived",
         [&] {
             says.SavegameMissing = false;
             says.CheckpointFail = true;
             Info() = {};
             askForSave();
         },
         {"result=sync error - checkpoint fail", "action=NoSaveOnServerForceReset"}},
    };
    for (const auto& [when, happens, told] : rows) {
        const size_t before = heard.lines.size();
        happens();
        Play(2);
        const std::vector<std::string> lines(heard.lines.begin() + static_cast<std::ptrdiff_t>(before),
                                             heard.lines.end());
        for (const char* line : told)
            EXPECT_THAT(lines, testing::Contains(testing::StartsWith(std::string("SaveGameAction ") + line)))
                << "when " << when;
    }
}

TEST(SaveGameInfoExtTests, TwelveUploadsInADayAreTooMany) {
    const auto now = engine::DateTimeOffset::FromUnixSeconds(1'800'000'000);
    SaveGameInfo info;
    EXPECT_TRUE(SaveGameInfoExt::CheckAndPurgeCloudSaveFreqTooHigh(info, now));
    for (int i = 0; i < 12; ++i) SaveGameInfoExt::AddToSaveHistory(info, now - engine::TimeSpan::FromSeconds(i * 7000));
    SaveGameInfoExt::AddToSaveHistory(info, now);
    EXPECT_EQ(info.CloudSaveHistory.size(), 12u);
    EXPECT_TRUE(SaveGameInfoExt::CheckAndPurgeCloudSaveFreqTooHigh(info, now));
    const auto later = now + engine::TimeSpan::FromSeconds(86400 - 76000);
    EXPECT_FALSE(SaveGameInfoExt::CheckAndPurgeCloudSaveFreqTooHigh(info, later));
    EXPECT_EQ(info.CloudSaveHistory.size(), 11u);
}

}  // namespace
}  // namespace game
