/*
 * Plays whole games against a backend Service and checks what survives lost answers, outages, a
 * change of machine and a database that was lost or put back. Begin() closes the game that runs,
 * opens the preferences of the next machine, starts its game and logs in; Play() moves time on;
 * Upload() asks for a save and gives back the result text. Requests reach the service through
 * Answer(), directly or over HTTPS, and there isDown and spoil put the failures in. A test has to
 * call Begin() before it touches the game, as playing is empty until then.
 */
#include <atomic>

#include "backend/service/Service.h"
#include "engine/input/Input.h"
#include "game/entities/ContextsExt.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/SlotSwitch.h"
#include "tests/backend/server/RunningServer.h"
#include "tests/game/saves/StoredGame.h"
#include "tests/game/uplink/SmallBackend.h"

namespace backend {
namespace {

using namespace game;
using namespace game::TransactionTools;
using testing::Contains;

enum class Way { Direct, Https };
// PrintToStringParamName() makes the test names from this text, so it may hold only letters,
// digits and underscores.
void PrintTo(Way way, std::ostream* out) { *out << (way == Way::Direct ? "Direct" : "Https"); }

/// A game on one of the player's machines, which keeps what it has in a folder of its own.
class Playing {
public:
    Playing() {
        // The pointer shares no ownership: it has an empty owner and merely points to the contexts
        // inside game.
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &contexts});
        cloud_.Initialize();
        listening_ = contexts.gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                         ->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) {
                             results.push_back(event.manualSaveResultEvent().Result);
                         });
    }
    // The shared instance does not keep the contexts alive, so it is cleared before game is
    // destroyed.
    ~Playing() {
        cloud_.TearDown();
        Contexts::SetSharedInstance(nullptr);
    }

    // Stands first because contexts, log and cloud_ are initialised from it and must not outlive
    // it.
    StoredGame game;
    Contexts& contexts = game.contexts;
    GameMetaStateContext& log = *contexts.gameMetaState;
    std::vector<std::string> results;  // of saves that were asked for

private:
    SaveToCloudSystem cloud_{contexts};
    // Comes last, so it is destroyed before results, into which its callback writes.
    engine::Subscription listening_;
};

class Runs : public UplinkFixture, public testing::WithParamInterface<Way> {
protected:
    Runs() {
        GameData::LoadLastOrLatestBalanceDataFromResources();
        BeginBackend();
        BackendChoice::SetBuiltIn([this](const BackendRequest& request) { return Answer(request); });
    }
    ~Runs() override {
        // End() still writes the game and the preferences, which lie in folder, so the folder is
        // removed after it.
        End();
        std::filesystem::remove_all(folder);
    }

    void BeginBackend() {
        // The file is the same at each call, so a test restarts the backend by resetting service
        // and calling this again, with or without a change to the file in between.
        std::filesystem::create_directories(folder);
        service =
            std::make_unique<backend::Service>(Settings{.file = folder / "backend.db", .now = [this] {
                                                            return engine::DateTimeOffset::FromUnixSeconds(backend.now);
                                                        }});
    }
    // The service has already done its work when spoil sees the reply, so a reply replaced there
    // is a lost answer and not a lost request. With isDown the service is not asked at all, and
    // spoil gets an empty reply. Over HTTPS this does not run on the test's thread, so isDown has
    // to be atomic.
    BackendReply Answer(const BackendRequest& request) {
        const BackendReply reply = isDown ? BackendReply{} : (*service)(request);
        return spoil ? spoil(request, reply) : reply;
    }

    /// Starts the game on a machine; it goes on where it was left.
    void Begin(const std::string& machine) {
        // The old game is saved while the preferences of its own machine are still open; after the
        // next lines it would land in those of the other one.
        End();
        engine::Preferences::Main().Open(folder / machine / "preferences");
        engine::Preferences::Secrets().Open(folder / machine / "secrets");
        if (GetParam() == Way::Https) {
            // The first machine of a test starts the server, and later ones are given the same
            // address.
            if (!server) server.emplace(folder, [this](const BackendRequest& request) { return Answer(request); });
            BackendChoice::Choose(server->Address());
        }
        SaveGameTools::EndEpoch();
        playing = std::make_unique<Playing>();
        StartGame();
        ServerSaves::EnsureInstance();
        Uplink::Instance()->SendInitialLogin(false);
        Play(5);
        // Five seconds are enough for the login, so the link must be ready exactly when the
        // backend is not down.
        EXPECT_NE(Link().IsReady(), isDown) << Link().GetStatusDebug();
    }
    /// The machine's player signs in with the key of another one.
    void BeginWithKey(const std::string& machine, const std::string& secret) {
        // The machine starts as whoever it was before, and then signs in with the other key. That
        // key stays set for later starts until the test clears it.
        Begin(machine);
        key = secret;
        AccountHandler::Instance()->GplayLogin(true, false);
        Play(15);
    }
    void End() {
        // Begin() calls this before there is a first game, and the destructor may come when none
        // is left.
        if (!playing) return;
        playing->game.Save();
        engine::Preferences::Main().Save();
        engine::Preferences::Secrets().Save();
        EndGame();
        playing.reset();
    }
    void Play(double seconds) {
        // Play(5) makes 20 turns. A quarter has an exact binary form, so the subtraction gathers
        // no rounding error and the count is right. The loaded events are removed in each turn, so
        // none is met again in the next.
        for (; seconds > 0; seconds -= 0.25) {
            Pass(0.25);
            playing->game.Play(1);
            for (GameEventsEntity* loaded :
                 playing->contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->GetEntities())
                playing->contexts.gameEvents->DestroyEntity(loaded);
        }
    }
    /// Answers what became of it.
    std::string Upload() {
        // Old results go first, so that back() belongs to this request. At least one result has to
        // arrive within the three seconds, as back() needs one.
        playing->results.clear();
        GameSaveSystem::RequestManualSave(playing->contexts);
        Play(3);
        return playing->results.back();
    }
    SlotListResponseData Slots() {
        // The callback writes into this local, so the answer must come during Play(3). For use
        // while the backend answers.
        SlotListResponseData slots;
        Queue().SendGetSlotListRequest(
            [&](const SlotListResponseData* answer, const RequestError&) { slots = *answer; });
        Play(3);
        return slots;
    }
    GameMetaStateContext& Log() { return playing->log; }
    double Prestige() { return Log().hasPrestige() ? Log().prestige().Value : 0; }

    // Holds all that outlasts a game here: the database, the key of the server, and the
    // preferences of each machine under its name.
    const std::filesystem::path folder = engine::Files::DataFolder() / "machines";
    std::unique_ptr<backend::Service> service;
    std::optional<RunningServer> server;
    std::unique_ptr<Playing> playing;
    std::atomic<bool> isDown = false;
    /// What goes wrong on the way: it gets the answer and gives another one.
    std::function<BackendReply(const BackendRequest&, BackendReply)> spoil;
};

TEST_P(Runs, ANewMachineIsServedAtOnce) {
    Begin("desk");
    GiveGemsTest(Log(), 500);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_GT(GetLatestCheckpoint(Log())->txCp().CpId, 1);
    EXPECT_EQ(GetGemTotal(Log()), 500);
    EXPECT_EQ(Uplink::Instance()->Country().Country(), "DE");
}

TEST_P(Runs, ABoughtChestIsConfirmedAndOpened) {
    Begin("desk");
    GiveGemsTest(Log(), 5000);
    const int first = BuyItemWithGems(Log(), "Lc.Green.1", 0);
    EXPECT_TRUE(HasUnconfirmedChest(Log()));
    // No upload is asked for: an ordinary save of the game has to be enough to bring the
    // confirmation within three seconds.
    EXPECT_TRUE(playing->game.Save());
    Play(3);
    EXPECT_FALSE(HasUnconfirmedChest(Log()));
    EXPECT_FALSE(OpenChest(Log(), first).empty());
    const int second = BuyItemWithGems(Log(), "Lc.Green.1", 0);
    // The checkpoint brought a seed for the next chest of this product, so the second one has it
    // at once.
    EXPECT_NE(Log().GetEntityWithItemId(second)->txSeed().Seed, 0);
    EXPECT_EQ(Upload(), "Saved.");
    // Two chests were bought but one was opened, so the count is 1.
    EXPECT_EQ(GetLatestCheckpoint(Log())->txCp().DropRollHistories.at("Lc.Green.1").RollsSinceDrop.at("_T"), 1);
}

TEST_P(Runs, ALostAnswerCostsNothing) {
    Begin("desk");
    EXPECT_EQ(Upload(), "Saved.");
    // Lets small calls and other paths through and hits the upload, which is told by its size. The
    // service has stored the save by then, and the game merely hears of an error.
    spoil = [this](const BackendRequest& request, const BackendReply& reply) {
        if (request.path != BackendPaths::kFunction || request.body.size() < 1000) return reply;
        // This destroys the closure that is running, so the return below uses nothing it captured.
        spoil = nullptr;
        return BackendReply{500, "lost"};
    };
    Log().ReplacePrestige(3);
    EXPECT_EQ(Upload(), "Server error.");
    // The service gets a save that goes on from an older version than the one it holds, and must
    // take it as the same machine's and not as a conflict.
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);
}

TEST_P(Runs, AnotherMachinePlaysOn) {
    Begin("desk");
    Log().ReplacePrestige(5);
    EXPECT_EQ(Upload(), "Saved.");
    // Read now, because BeginWithKey() opens the preferences of the other machine.
    const std::string secret = DeveloperAuthenticatedCredentials::OwnSecret();
    BeginWithKey("sofa", secret);
    EXPECT_EQ(Prestige(), 5);
    Log().ReplacePrestige(6);
    EXPECT_EQ(Upload(), "Saved.");
    // From here desk must find its player through what it has stored itself.
    key.clear();
    Begin("desk");
    Play(10);
    EXPECT_EQ(Prestige(), 6);
}

TEST_P(Runs, WhatWasPlayedWithoutTheBackendIsKeptBesideTheGameOfAnotherMachine) {
    Begin("desk");
    EXPECT_EQ(Upload(), "Saved.");
    const std::string secret = DeveloperAuthenticatedCredentials::OwnSecret();
    isDown = true;
    Log().ReplaceQuestCompletedState({{"NQ_END"}});
    Play(60);
    Log().ReplacePrestige(7);
    // The backend is still down here, so the 7 exists in the folder of desk alone.
    End();
    isDown = false;
    BeginWithKey("sofa", secret);
    Log().ReplacePrestige(6);
    EXPECT_EQ(Upload(), "Saved.");
    key.clear();

    Begin("desk");
    Play(10);
    EXPECT_EQ(Prestige(), 6);
    const SlotListResponseData slots = Slots();
    EXPECT_THAT(slots.SaveGamePrestige, testing::UnorderedElementsAre("6", "7"));
    ASSERT_EQ(slots.Editable.size(), 2u);
    // The game in play has prestige 6 and can be changed. The one with 7, played offline, lies
    // beside it and cannot.
    for (size_t i = 0; i < 2; ++i) EXPECT_EQ(slots.Editable[i], slots.SaveGamePrestige[i] == "6");
}

TEST_P(Runs, TheFirstStartNeedsNoNetwork) {
    isDown = true;
    Begin("desk");
    GiveGemsTest(Log(), 5000);
    // Without a checkpoint the chest has no confirmation, and it must stay so for as long as the
    // backend is down.
    const int chest = BuyItemWithGems(Log(), "Lc.Green.1", 0);
    EXPECT_TRUE(playing->game.Save());
    Play(10);
    EXPECT_TRUE(HasUnconfirmedChest(Log()));
    isDown = false;
    // The test asks for no login and no upload: the game has to find by itself that the backend is
    // back.
    Play(60);
    EXPECT_FALSE(HasUnconfirmedChest(Log()));
    EXPECT_FALSE(OpenChest(Log(), chest).empty());
}

TEST_P(Runs, WhatWaitsIsSentWhenTheBackendIsBack) {
    Begin("desk");
    EXPECT_EQ(Upload(), "Saved.");
    isDown = true;
    Log().ReplacePrestige(4);
    EXPECT_EQ(Upload(), "Server error.");
    isDown = false;
    // There is a server over HTTPS only. Here the connection itself fails, while isDown gave an
    // empty reply over a working one. Start() returns to the same port, so the game's address
    // still holds.
    if (server) {
        server->Stop();
        EXPECT_EQ(Upload(), "Server error.");
        server->Start();
    }
    // The counter goes down for large function calls alone: the first sees 2 and the second 1, and
    // both are refused; the third sees 0 and passes. A value of 0 or less at the end shows that
    // both refusals took place.
    std::atomic<int> refusals = 2;
    spoil = [&refusals](const BackendRequest& request, const BackendReply& reply) {
        const bool isRefused = request.path == BackendPaths::kFunction && request.body.size() > 1000 && refusals-- > 0;
        return isRefused ? BackendReply{BackendReply::kNotAuthorized, "who?"} : reply;
    };
    Upload();
    Play(60);
    EXPECT_THAT(playing->results, Contains("Saved."));
    EXPECT_LE(refusals, 0);
    // The closure refers to refusals, a local, and must not be called after the test body.
    spoil = nullptr;
}

TEST_P(Runs, ALostFileOfTheBackendIsNoLossForTheGame) {
    Begin("desk");
    GiveGemsTest(Log(), 5000);
    EXPECT_EQ(Upload(), "Saved.");
    // The service closes the file first. The write-ahead log goes along with it, since it belongs
    // to the database that is removed.
    service.reset();
    std::filesystem::remove_all(folder / "backend.db");
    std::filesystem::remove_all(folder / "backend.db-wal");
    BeginBackend();
    Log().ReplacePrestige(9);
    BuyItemWithGems(Log(), "Lc.Green.1", 0);
    EXPECT_TRUE(playing->game.Save());
    Play(60);
    EXPECT_FALSE(HasUnconfirmedChest(Log()));
    EXPECT_EQ(Prestige(), 9);
}

TEST_P(Runs, ABackendThatIsPutBackCostsNothingThatAnotherMachineHadNotSeen) {
    // Starts desk, gives it time to come to terms with the backend, and counts the slots that are
    // there then.
    const auto savesAfterAVisit = [this] {
        Begin("desk");
        Play(10);
        return Slots().Pw.size();
    };
    // With its last connection closed, SQLite has brought the write-ahead log into the main file,
    // so copying that one file is enough.
    const auto copy = [this](const char* from, const char* to) {
        service.reset();
        std::filesystem::copy_file(folder / from, folder / to, std::filesystem::copy_options::overwrite_existing);
        BeginBackend();
    };
    Begin("desk");
    Log().ReplaceQuestCompletedState({{"NQ_END"}});
    EXPECT_EQ(Upload(), "Saved.");
    const std::string secret = DeveloperAuthenticatedCredentials::OwnSecret();
    BeginWithKey("sofa", secret);
    EXPECT_EQ(Upload(), "Saved.");
    key.clear();
    copy("backend.db", "old.db");
    EXPECT_EQ(savesAfterAVisit(), 1u) << "the sofa has gone on from what was here";
    EXPECT_EQ(Upload(), "Saved.");

    // The backend forgets the last upload of desk and stands again where sofa had taken over. When
    // sofa then goes on from there, desk comes back with a state that the backend does not know,
    // and both have to be kept: two slots instead of one.
    copy("old.db", "backend.db");
    key = secret;
    Begin("sofa");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Upload(), "Saved.");
    key.clear();
    EXPECT_EQ(savesAfterAVisit(), 2u) << "as much land, but without what was done here";
}

TEST_P(Runs, ThePlayerGoesThereAndBackBetweenHisSlots) {
    Begin("desk");
    Log().ReplacePrestige(5);
    EXPECT_EQ(Upload(), "Saved.");
    const std::string own = Link().SavePw();
    // Gives back the slot that the answer names: the new one for a copy, the same one for a new
    // name.
    const auto change = [this](RequestType type, const std::string& slot, const char* name = "") {
        auto data = std::make_shared<SaveSlotRequestData>();
        data->Pw = slot;
        data->NewName = name;
        std::string changed;
        Queue().Queue().AddRequest(type, data, [&](const Request& request, const RequestError&) {
            changed = dynamic_cast<const SaveSlotResponseData&>(*request.Response).NewPw;
        });
        Play(3);
        return changed;
    };
    SlotSwitch slots;
    // An empty text means that the switch worked, other texts name the problem, and "none" stays
    // if no outcome came in ten seconds.
    const auto load = [&](const std::string& slot) {
        std::string outcome = "none";
        slots.Start(playing->contexts, slot, [&](const std::string& problem) { outcome = problem; });
        Play(10);
        return outcome;
    };
    // The copy is made at prestige 5. Then own goes to 6 and later the copy to 7, so the number
    // shows which slot a switch has loaded.
    const std::string copy = change(RequestType::CopySaveSlot, own);
    EXPECT_EQ(change(RequestType::RenameSaveSlot, copy, "Second try"), copy);
    Log().ReplacePrestige(6);
    EXPECT_EQ(Upload(), "Saved.");

    EXPECT_EQ(load(copy), "");
    EXPECT_EQ(Link().SavePw(), copy);
    EXPECT_EQ(Prestige(), 5);
    Log().ReplacePrestige(7);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(load(own), "");
    EXPECT_EQ(Prestige(), 6);

    // A switch that fails must leave both the slot and the running game as they were, and uploads
    // must still work.
    EXPECT_NE(load("00000000"), "");
    EXPECT_EQ(Link().SavePw(), own);
    EXPECT_EQ(Prestige(), 6);
    EXPECT_EQ(Upload(), "Saved.");
    change(RequestType::DeleteSaveSlot, copy);
    EXPECT_NE(load(copy), "");
    EXPECT_EQ(Link().SavePw(), own);
}

TEST_P(Runs, NoOlderStateComesBackFromAnotherBackend) {
    Begin("desk");
    Log().ReplacePrestige(2);
    EXPECT_EQ(Upload(), "Saved.");

    backend::Service other(
        {.file = folder / "other.db", .now = [this] { return engine::DateTimeOffset::FromUnixSeconds(backend.now); }});
    // Answer() still passes each request to the first service, but the game sees the replies of
    // the other one.
    spoil = [&other](const BackendRequest& request, const BackendReply&) { return other(request); };
    engine::Preferences::Secrets().SetString("AwsU.LastServer", "elsewhere");
    Begin("desk");
    Log().ReplacePrestige(3);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);

    // The closure refers to other, which ends with this test body.
    spoil = nullptr;
    engine::Preferences::Secrets().SetString("AwsU.LastServer", "other");
    Begin("desk");
    Play(10);
    EXPECT_EQ(Prestige(), 3);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);
}

/// A server that strangers could use as well: it gets only what the player does.
class OnServer : public Runs {
protected:
    void BeginHere() {
        Begin("desk");
        Log().ReplacePrestige(5);
        Log().ReplaceQuestCompletedState({{"NQ_END"}});
        EXPECT_EQ(Upload(), "Saved.");
    }
    SaveGameInfo& Info() { return GameSaveSystem::EnsureSaveGameInfo(playing->contexts); }
    /// Answers how many uploads were accepted.
    int Wait(int seconds, int secondsBetweenActs = 0) {
        // Counts the seconds in which VersionId changed, so two uploads within one second would
        // count as one. Acts fall on second 0 and then at the given distance: Wait(300, 5) notes
        // 60 of them, the last at second 295.
        int uploads = 0;
        for (int second = 0; second < seconds; ++second) {
            const std::string before = Info().VersionId;
            if (secondsBetweenActs > 0 && second % secondsBetweenActs == 0)
                ContextsExt::NotePlayersAct(playing->contexts);
            playing->contexts.gameEvents->CreateEntity()->AddTickEvent(1);
            Play(1);
            if (Info().VersionId != before) ++uploads;
        }
        return uploads;
    }
};

TEST_P(OnServer, WhatThePlayerDidGoesThereOnceHeRestsAndNowAndThenWhileHePlays) {
    BeginHere();
    EXPECT_EQ(Wait(400), 0) << "nobody plays";
    ContextsExt::NotePlayersAct(playing->contexts);
    // The upload waits until the player has rested: it comes more than 12 and at most 20 seconds
    // after the act.
    EXPECT_EQ(Wait(12), 0);
    EXPECT_EQ(Wait(8), 1);
    EXPECT_EQ(Wait(200), 0);
    // Acts five seconds apart leave no such rest, so these three uploads are made in the midst of
    // play.
    EXPECT_EQ(Wait(300, 5), 3);
    // The rest after the last act falls into this stretch and brings one more.
    EXPECT_EQ(Wait(30), 1);
    EXPECT_EQ(Info().UnsentActs, 0);
    EXPECT_EQ(Info().CloudSaveHistory.size(), 1u) << "the player has sent it once";
}

TEST_P(OnServer, WhatThePlayerDidDoesNotWaitForAsLongAsTheServerWasAway) {
    BeginHere();
    isDown = true;
    Uplink::Instance()->SendInitialLogin(true);
    Wait(130);
    isDown = false;
    // However long the server was away, the wait counts from this act, and 20 seconds suffice as
    // they do without an outage.
    ContextsExt::NotePlayersAct(playing->contexts);
    EXPECT_EQ(Wait(20), 1);
}

TEST_P(OnServer, WhoComesBackGetsWhatHePlayedElsewhere) {
    BeginHere();
    // The test plays both machines in one process. It keeps this machine's info, uploads 9 under
    // another device id, and then puts id, prestige and info back, as if nothing were known here
    // of that upload.
    const SaveGameInfo here = Info();
    const std::string device = SaveGameTools::GetDeviceId();
    engine::Preferences::Main().SetString("SaveSystem.DeviceId", "other");
    Log().ReplacePrestige(9);
    EXPECT_EQ(Upload(), "Saved.");
    engine::Preferences::Main().SetString("SaveSystem.DeviceId", device);
    Log().ReplacePrestige(5);
    Info() = here;

    // While nobody touches this machine it keeps its 5; the press below makes it fetch the 9.
    Wait(100);
    EXPECT_EQ(Prestige(), 5);
    engine::Input::PointerDown().Raise({});
    Wait(10);
    EXPECT_EQ(Prestige(), 9);
    EXPECT_EQ(Wait(200), 0) << "else it would throw back the machine that is being played";
    const SlotListResponseData slots = Slots();
    EXPECT_EQ(slots.Pw.size(), 1u) << "an idle game is not worth keeping";
}

INSTANTIATE_TEST_SUITE_P(, OnServer, testing::Values(Way::Https), testing::PrintToStringParamName());

INSTANTIATE_TEST_SUITE_P(, Runs, testing::Values(Way::Direct, Way::Https), testing::PrintToStringParamName());

}  // namespace
}  // namespace backend
