#include <arpa/inet.h>
#include <atomic>
#include <httplib.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "backend/server/HttpsServer.h"
#include "backend/service/Service.h"
#include "engine/base/Thread.h"
#include "game/entities/ContextsExt.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/SlotSwitch.h"
#include "tests/game/saves/StoredGame.h"
#include "tests/game/uplink/SmallBackend.h"

namespace backend {
namespace {

using namespace game;
using namespace game::TransactionTools;
using testing::Contains;

enum class Way { Direct, Https };
void PrintTo(Way way, std::ostream* out) { *out << (way == Way::Direct ? "Direct" : "Https"); }

/// A server on a thread of its own, under the same address for as long as the object lives.
class RunningServer {
public:
    RunningServer(const std::filesystem::path& folder, Backend backend, Connection::Patience patience = {})
        : key_(folder / "server.pem"), backend_(std::move(backend)), patience_(patience) {
        Start();
    }
    ~RunningServer() { Stop(); }

    int Port() const { return port_; }
    std::string Address() const { return "https://127.0.0.1:" + std::to_string(port_) + '#' + key_.Pin(); }
    void Start() {
        server_ = std::make_unique<HttpsServer>(key_, backend_, patience_);
        port_ = server_->Open(port_);
        thread_.emplace("Server", [this](const std::stop_token&) { server_->Serve(); });
    }
    void Stop() {
        if (thread_) server_->Stop();
        thread_.reset();
        server_.reset();
    }

private:
    const ServerKey key_;
    const Backend backend_;
    const Connection::Patience patience_;
    int port_ = 0;
    std::unique_ptr<HttpsServer> server_;
    std::optional<engine::Thread> thread_;
};

/// A game on one of the player's machines, which keeps what it has in a folder of its own.
class Playing {
public:
    Playing() {
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &contexts});
        cloud_.Initialize();
        listening_ = contexts.gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                         ->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) {
                             results.push_back(event.manualSaveResultEvent().Result);
                         });
    }
    ~Playing() {
        cloud_.TearDown();
        Contexts::SetSharedInstance(nullptr);
    }

    StoredGame game;
    Contexts& contexts = game.contexts;
    GameMetaStateContext& log = *contexts.gameMetaState;
    std::vector<std::string> results;  // of saves that were asked for

private:
    SaveToCloudSystem cloud_{contexts};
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
        End();
        std::filesystem::remove_all(folder);
    }

    void BeginBackend() {
        std::filesystem::create_directories(folder);
        service =
            std::make_unique<backend::Service>(Settings{.file = folder / "backend.db", .now = [this] {
                                                            return engine::DateTimeOffset::FromUnixSeconds(backend.now);
                                                        }});
    }
    BackendReply Answer(const BackendRequest& request) {
        const BackendReply reply = isDown ? BackendReply{} : (*service)(request);
        return spoil ? spoil(request, reply) : reply;
    }

    /// Starts the game on a machine; it goes on where it was left.
    void Begin(const std::string& machine) {
        End();
        engine::Preferences::Main().Open(folder / machine / "preferences");
        engine::Preferences::Secrets().Open(folder / machine / "secrets");
        if (GetParam() == Way::Https) {
            if (!server) server.emplace(folder, [this](const BackendRequest& request) { return Answer(request); });
            BackendChoice::Choose(server->Address());
        }
        SaveGameTools::EndEpoch();
        playing = std::make_unique<Playing>();
        StartGame();
        ServerSaves::EnsureInstance();
        Uplink::Instance()->SendInitialLogin(false);
        Play(5);
        EXPECT_NE(Link().IsReady(), isDown) << Link().GetStatusDebug();
    }
    void End() {
        if (!playing) return;
        playing->game.Save();
        engine::Preferences::Main().Save();
        engine::Preferences::Secrets().Save();
        EndGame();
        playing.reset();
    }
    void Play(double seconds) {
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
        playing->results.clear();
        GameSaveSystem::RequestManualSave(playing->contexts);
        Play(3);
        return playing->results.back();
    }
    GameMetaStateContext& Log() { return playing->log; }
    double Prestige() { return Log().hasPrestige() ? Log().prestige().Value : 0; }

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
    EXPECT_TRUE(playing->game.Save());
    Play(3);
    EXPECT_FALSE(HasUnconfirmedChest(Log()));
    EXPECT_FALSE(OpenChest(Log(), first).empty());
    const int second = BuyItemWithGems(Log(), "Lc.Green.1", 0);
    EXPECT_NE(Log().GetEntityWithItemId(second)->txSeed().Seed, 0);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(GetLatestCheckpoint(Log())->txCp().DropRollHistories.at("Lc.Green.1").RollsSinceDrop.at("_T"), 1);
}

TEST_P(Runs, ALostAnswerCostsNothing) {
    Begin("desk");
    EXPECT_EQ(Upload(), "Saved.");
    spoil = [this](const BackendRequest& request, const BackendReply& reply) {
        if (request.path != BackendPaths::kFunction || request.body.size() < 1000) return reply;
        spoil = nullptr;
        return BackendReply{500, "lost"};
    };
    Log().ReplacePrestige(3);
    EXPECT_EQ(Upload(), "Server error.");
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);
}

TEST_P(Runs, AnotherMachinePlaysOn) {
    Begin("desk");
    Log().ReplacePrestige(5);
    EXPECT_EQ(Upload(), "Saved.");
    const std::string secret = DeveloperAuthenticatedCredentials::OwnSecret();
    Begin("sofa");
    key = secret;
    AccountHandler::Instance()->GplayLogin(true, false);
    Play(15);
    EXPECT_EQ(Prestige(), 5);
    Log().ReplacePrestige(6);
    EXPECT_EQ(Upload(), "Saved.");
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
    End();
    isDown = false;
    Begin("sofa");
    key = secret;
    AccountHandler::Instance()->GplayLogin(true, false);
    Play(15);
    Log().ReplacePrestige(6);
    EXPECT_EQ(Upload(), "Saved.");
    key.clear();

    Begin("desk");
    Play(10);
    EXPECT_EQ(Prestige(), 6);
    SlotListResponseData slots;
    Queue().SendGetSlotListRequest([&](const SlotListResponseData* answer, const RequestError&) { slots = *answer; });
    Play(3);
    EXPECT_THAT(slots.SaveGamePrestige, testing::ElementsAre("6", "7"));
    EXPECT_THAT(slots.Editable, testing::ElementsAre(true, false));
}

TEST_P(Runs, TheFirstStartNeedsNoNetwork) {
    isDown = true;
    Begin("desk");
    GiveGemsTest(Log(), 5000);
    const int chest = BuyItemWithGems(Log(), "Lc.Green.1", 0);
    EXPECT_TRUE(playing->game.Save());
    Play(10);
    EXPECT_TRUE(HasUnconfirmedChest(Log()));
    isDown = false;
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
    if (server) {
        server->Stop();
        EXPECT_EQ(Upload(), "Server error.");
        server->Start();
    }
    std::atomic<int> refusals = 2;
    spoil = [&refusals](const BackendRequest& request, const BackendReply& reply) {
        const bool isRefused = request.path == BackendPaths::kFunction && request.body.size() > 1000 && refusals-- > 0;
        return isRefused ? BackendReply{BackendReply::kNotAuthorized, "who?"} : reply;
    };
    Upload();
    Play(60);
    EXPECT_THAT(playing->results, Contains("Saved."));
    EXPECT_LE(refusals, 0);
    spoil = nullptr;
}

TEST_P(Runs, ALostFileOfTheBackendIsNoLossForTheGame) {
    Begin("desk");
    GiveGemsTest(Log(), 5000);
    EXPECT_EQ(Upload(), "Saved.");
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

TEST_P(Runs, ThePlayerGoesThereAndBackBetweenHisSlots) {
    Begin("desk");
    Log().ReplacePrestige(5);
    EXPECT_EQ(Upload(), "Saved.");
    const std::string own = Link().SavePw();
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
    const auto load = [&](const std::string& slot) {
        std::string outcome = "none";
        slots.Start(playing->contexts, slot, [&](const std::string& problem) { outcome = problem; });
        Play(10);
        return outcome;
    };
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
    spoil = [&other](const BackendRequest& request, const BackendReply&) { return other(request); };
    engine::Preferences::Secrets().SetString("AwsU.LastServer", "elsewhere");
    Begin("desk");
    Log().ReplacePrestige(3);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);

    spoil = nullptr;
    engine::Preferences::Secrets().SetString("AwsU.LastServer", "other");
    Begin("desk");
    Play(10);
    EXPECT_EQ(Prestige(), 3);
    EXPECT_EQ(Upload(), "Saved.");
    EXPECT_EQ(Prestige(), 3);
}

class HttpsServerTests : public testing::Test {
protected:
    static BackendReply SayHere(const BackendRequest&) { return {BackendReply::kOk, "here"}; }
    static std::unique_ptr<httplib::SSLClient> Connect(const RunningServer& server) {
        auto client = std::make_unique<httplib::SSLClient>("127.0.0.1", server.Port());
        client->enable_server_certificate_verification(false);
        client->set_read_timeout(3);
        return client;
    }
    /// Says nothing.
    static int ConnectSilently(const RunningServer& server) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        place.sin_port = htons(static_cast<uint16_t>(server.Port()));
        const int connection = socket(AF_INET, SOCK_STREAM, 0);
        const timeval patience{.tv_sec = 3, .tv_usec = 0};
        setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        EXPECT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&place), sizeof place), 0);
        return connection;
    }
    /// Whether it was answered.
    static bool SendSlowly(const RunningServer& server, size_t bytes) {
        const auto send = [](size_t, size_t, httplib::DataSink& sink) { return usleep(20'000), sink.write("a", 1); };
        const auto answer = Connect(server)->Put("/", bytes, send, "text/plain");
        return answer && answer->status == 200;
    }

    const std::filesystem::path folder = engine::Files::DataFolder();
};

TEST_F(HttpsServerTests, SilentClientsKeepNobodyAway) {
    RunningServer server(folder, SayHere);
    std::vector<int> silent;
    for (int i = 0; i < 500; ++i) silent.push_back(ConnectSilently(server));
    const auto answer = Connect(server)->Get("/");
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->body, "here");

    server.Stop();
    char byte;
    EXPECT_EQ(read(silent.back(), &byte, 1), 0) << "a server that ends waits for nobody";
    for (const int connection : silent) close(connection);
}

TEST_F(HttpsServerTests, WhoSendsAByteNowAndThenIsCutOff) {
    using std::chrono::milliseconds;
    const RunningServer server(folder, SayHere, {.body = milliseconds(300)});
    EXPECT_TRUE(SendSlowly(server, 1));
    EXPECT_FALSE(SendSlowly(server, 50));

    const RunningServer other(folder, SayHere, {.headers = milliseconds(0)});
    EXPECT_FALSE(Connect(other)->Get("/"));
}

TEST_F(HttpsServerTests, NobodySendsWithoutEnd) {
    const RunningServer server(folder, SayHere);
    const std::string piece(100'000, 'a');
    size_t sent = 0;
    const auto send = [&](size_t, size_t, httplib::DataSink& sink) {
        const bool isTaken = sink.write(piece.data(), piece.size());
        if (isTaken) sent += piece.size();
        return isTaken;
    };
    Connect(server)->Put("/", 500 * piece.size(), send, "text/plain");
    EXPECT_LT(sent, 100 * piece.size());
}

TEST_F(HttpsServerTests, APortIsForOneServer) {
    const RunningServer server(folder, SayHere);
    HttpsServer second(ServerKey(folder / "server.pem"), SayHere);
    EXPECT_THROW(second.Open(server.Port()), std::runtime_error);
    EXPECT_TRUE(Connect(server)->Get("/"));
}

INSTANTIATE_TEST_SUITE_P(, Runs, testing::Values(Way::Direct, Way::Https), testing::PrintToStringParamName());

}  // namespace
}  // namespace backend
