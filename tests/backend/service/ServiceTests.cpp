/*
 * Sends requests to a Service in the same process and checks its replies, what its database keeps,
 * and how it bears broken input, a full disk, a damaged file and being killed. ServiceTests holds
 * the folder, the clock and the settings from which Restart() builds a new service. Machine plays
 * one client: it packs requests into a bundle, unpacks the answer and carries the version of the
 * last save into the next. ServiceSaveTests adds a game whose present state Pack() turns into a
 * save. A Machine refers to the service it was made with, so after Restart() a new one is needed.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "backend/service/Guesses.h"
#include "backend/service/Service.h"
#include "backend/service/Upload.h"
#include "engine/base/Log.h"
#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"
#include "game/lib/AppVersion.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveText.h"
#include "game/uplink/Messages.h"
#include "tests/game/Realm.h"

namespace backend {
namespace {

using namespace game;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

constexpr int64_t kStart = 1'800'000'000;

std::string SecretOf(char digit) { return std::string(32, digit); }

/// A backend whose clock the test drives.
class ServiceTests : public testing::Test {
protected:
    ~ServiceTests() override { std::filesystem::remove_all(folder); }

    void Restart() { service = std::make_unique<Service>(settings); }
    BackendReply Call(std::string_view path, std::string body, std::string credentials = {}) {
        return (*service)({.path = path, .credentials = std::move(credentials), .body = std::move(body), .stop = {}});
    }
    template <class Answer, class Question>
    Answer Ask(std::string_view path, const Question& question, const std::string& credentials = {}) {
        const BackendReply reply = Call(path, StringSerializationApi::Serialize(question, true), credentials);
        // A wrong status marks the test as failed but does not end it, and the body is still read
        // as an Answer.
        EXPECT_EQ(reply.status, BackendReply::kOk) << path << ": " << reply.body;
        return StringSerializationApi::Deserialize<Answer>(reply.body);
    }
    std::string CredentialsFor(const std::string& secret) {
        return Ask<CredentialsResponse>(BackendPaths::kCredentials, CredentialsRequest{Identity::Of(secret), secret})
            .Credentials;
    }

    // Named after the running test, so that no two tests of the fixture share a database.
    const std::filesystem::path folder =
        engine::Files::DataFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
    std::atomic<int64_t> time = kStart;
    // It is a member for the sake of its place: members are initialised in this order, and the
    // folder has to exist before the service opens its file.
    const bool isFolderMade = std::filesystem::create_directories(folder);
    // The clock is read anew at each call, so a test moves the service in time by setting the
    // field. Some tests open the same file with a Database of their own while the service is using
    // it.
    Settings settings{.file = folder / "backend.db",
                      .now = [this] { return engine::DateTimeOffset::FromUnixSeconds(time); },
                      .readers = Database::Readers::Others};
    std::unique_ptr<Service> service = std::make_unique<Service>(settings);
};

/// A machine with a game, as far as the backend sees it.
struct Machine {
    Service& service;
    std::string secret, credentials;
    // By default the games lie under the machine's own identity, worked out from secret, which is
    // initialised before it. Tests put another player's identity here to act under his name.
    std::string device = "device", saveId = Identity::Of(secret), password = "11111111";
    std::string version = {};  // of the last save that was taken
    int appVersion = kAppPackageVersion;
    std::string game = {};  // the running one
    double prestige = 0;
    int land = 0;

    template <class Answer>
    std::shared_ptr<const Answer> Ask(RequestType type, std::shared_ptr<RequestData> data) const {
        // The ids 7 and 3 carry no meaning; they differ so that the checks below show each one
        // coming back in its own place.
        RequestBundle bundle{.Id = 7, .SaveId = saveId, .Pw = password, .Version = appVersion, .Requests = {}};
        bundle.Requests.push_back({.Type = type, .Id = 3, .Payload = std::move(data), .Response = {}, .Done = {}});
        const BackendReply reply = service({.path = BackendPaths::kFunction,
                                            .credentials = credentials,
                                            .body = Messages::Envelope(Messages::Pack(bundle)),
                                            .stop = {}});
        EXPECT_EQ(reply.status, BackendReply::kOk) << reply.body;
        const ResponseBundle answer =
            Messages::UnpackResponses(StringSerializationApi::Deserialize<JsonEnvelope>(reply.body).D);
        EXPECT_EQ(answer.Id, 7);
        EXPECT_EQ(answer.Responses.value().at(0).Id, 3);
        // Null if the service gave no answer of the expected kind. Save() turns that into an empty
        // text.
        return std::dynamic_pointer_cast<const Answer>(answer.Responses->at(0).Payload);
    }
    template <class Answer>
    std::shared_ptr<const Answer> Ask(RequestType type) const {
        return Ask<Answer>(type, std::make_shared<RequestData>());
    }

    /// Answers in a few words what became of it; none for no answer.
    std::string Save(const std::string& save, std::optional<std::string> name = {}) {
        auto data = std::make_shared<SaveGameRequestData>();
        data->SaveGame = save;
        data->DeviceId = data->DeviceName = device;
        data->LastSaveVersionId = version;
        data->SaveName = std::move(name);
        data->RequestId = game;
        data->Prestige = prestige;
        data->Land = land;
        const auto answer = Ask<SaveGameResponseData>(RequestType::SaveGame, data);
        if (!answer) return "";
        last = *answer;
        if (answer->ClientTooOld) return "too old";
        if (answer->CheckpointFail) return "bad log";
        if (answer->SavegameMissing) return "missing, take " + answer->ReplacementPw;
        if (answer->OutOfSyncError) return "refused for " + answer->OtherDevice;
        // Versions are compared as text, and a new one must sort after the one this machine knew.
        // It is kept, because the next save has to name it as the one it goes on from.
        EXPECT_GT(answer->VersionCode, version);
        version = answer->VersionCode;
        return "saved";
    }
    std::string Load() {
        const auto answer = Ask<LoadGameResponseData>(RequestType::LoadGame);
        if (answer->Error) return "not found";
        // After this the next Save() counts as going on from the game that was loaded.
        version = answer->VersionId;
        return answer->SaveGame;
    }
    /// "PASSWORD NAME", with a star where it cannot be changed.
    std::vector<std::string> Slots() const {
        const auto list = Ask<SlotListResponseData>(RequestType::GetSlotList);
        std::vector<std::string> slots;
        for (size_t i = 0; i < list->Pw.size(); ++i)
            slots.push_back(list->Pw[i] + ' ' + list->SaveGameName.at(i) + (list->Editable.at(i) ? "" : "*"));
        return slots;
    }
    std::string Change(RequestType type, const std::string& slot, std::optional<std::string> name = {}) const {
        auto data = std::make_shared<SaveSlotRequestData>();
        data->Pw = slot;
        data->NewName = std::move(name);
        return Ask<SaveSlotResponseData>(type, data)->NewPw;
    }

    SaveGameResponseData last = {};
};

/// With games to send.
class ServiceSaveTests : public ServiceTests {
protected:
    Machine MachineOf(char player, std::string device = "device") {
        // The credentials are fetched now and hold for an hour of the test's clock. After a longer
        // jump a machine needs new ones.
        const std::string secret = SecretOf(player);
        return {.service = *service, .secret = secret, .credentials = CredentialsFor(secret), .device = device};
    }
    /// The game as it is now.
    std::string Pack(int appVersion = kAppPackageVersion) {
        // Without a change to the realm two calls give the same text, so tests can compare it with
        // what Load() returns.
        const auto snapshot = GameSaveSystem::TakeSnapshot(realm.contexts);
        snapshot->AppPackageVersion = appVersion;
        return SaveText::Pack(SaveText::ToJson(*snapshot));
    }

    Realm realm;
    GameMetaStateContext& log = *realm.contexts.gameMetaState;
};

TEST_F(ServiceTests, KnowsPlayersByTheirSecrets) {
    const std::string secret = SecretOf('a'), identity = Identity::Of(secret);
    const auto envelope = Ask<JsonEnvelope>(BackendPaths::kIdentity,
                                            CustomIdentityRequest{.GServerAuthCode = secret, .CurrentIdentity = ""});
    const auto known = StringSerializationApi::Deserialize<CustomIdentityResponse>(envelope.D);
    EXPECT_EQ(known.IdentityId, identity);
    // A key of the wrong form gets an error text that the client can recognise, and no token.
    const std::string noKey = Call(BackendPaths::kIdentity, R"({"GServerAuthCode":"drop table"})").body;
    EXPECT_NE(noKey.find("invalid_grant"), std::string::npos);

    const std::string ownCredentials = CredentialsFor(secret);
    std::string forged = known.Token;
    // Changes a single bit in a character behind the first dot; so small a change must already
    // make the token worthless.
    forged[forged.find('.') + 5] ^= 1;
    // A token passes for the very identity it was made for. Another player's secret, no proof at
    // all and even the player's own credentials are refused, so credentials cannot be used to get
    // fresh ones.
    const struct {
        std::string identity, proof;
        int status;
    } cases[] = {
        {identity, known.Token, 200},    {identity, forged, 401}, {Identity::Of(SecretOf('b')), known.Token, 401},
        {identity, SecretOf('b'), 401},  {identity, "", 401},     {"", "", 401},
        {identity, ownCredentials, 401},
    };
    for (const auto& [who, proof, status] : cases) {
        const auto request = StringSerializationApi::Serialize(CredentialsRequest{who, proof}, true);
        EXPECT_EQ(Call(BackendPaths::kCredentials, request).status, status) << who << " with " << proof;
    }
    EXPECT_EQ(Call(BackendPaths::kFunction, "{}", ownCredentials).status, 200);
    // Nor does it work the other way round: the token gets credentials but opens no function by
    // itself.
    EXPECT_EQ(Call(BackendPaths::kFunction, "{}", known.Token).status, 401);
    EXPECT_EQ(Call(BackendPaths::kFunction, "{}").status, 401);
    // One second more than an hour ends the credentials. The reply has a text of its own, so a
    // client can tell this from a refusal.
    time += 3601;
    const BackendReply late = Call(BackendPaths::kFunction, "{}", ownCredentials);
    EXPECT_EQ(late.status, BackendReply::kExpired);
    EXPECT_EQ(late.body, BackendReply::kExpiredText);
    // The token lives longer than the credentials, but not for another day.
    time += 24 * 3600;
    const auto request = StringSerializationApi::Serialize(CredentialsRequest{identity, known.Token}, true);
    EXPECT_EQ(Call(BackendPaths::kCredentials, request).status, 401);
    // This lies beyond 2'147'483'647, the largest signed 32-bit number, so a time kept in 32 bits
    // would fail here.
    time = 4'000'000'000;
    EXPECT_EQ(Call(BackendPaths::kFunction, "{}", CredentialsFor(secret)).status, 200) << "decades later";
}

TEST_F(ServiceTests, TakesOnlyRecordsThatKnowTheLastChange) {
    const std::string first = CredentialsFor(SecretOf('a')), other = CredentialsFor(SecretOf('b'));
    // Gives back what the service holds after the push, value and count in one text, whether or
    // not the push was taken.
    const auto push = [&](const std::string& value, int64_t count) {
        DatasetRequest request{.Name = "PlayerInfo", .Changed = {}};
        request.Changed.push_back({.Key = "SavePw", .Value = value, .SyncCount = count, .DeviceTime = {}});
        const auto dataset = Ask<DatasetResponse>(BackendPaths::kDataset, request, first);
        return dataset.Records.at(0).Value + std::to_string(dataset.Records.at(0).SyncCount);
    };
    EXPECT_EQ(push("a", 0), "a1");
    EXPECT_EQ(push("b", 1), "b2");
    // The count 1 is no longer the present one, so "c" is dropped and the answer shows the "b"
    // that won, with its 2.
    EXPECT_EQ(push("c", 1), "b2");
    // Counts have to come from the file, or the push after the restart would not fit.
    Restart();
    EXPECT_EQ(push("d", 2), "d3");
    const DatasetRequest look{.Name = "PlayerInfo", .Changed = {}};
    EXPECT_THAT(Ask<DatasetResponse>(BackendPaths::kDataset, look, other).Records, IsEmpty());
}

TEST(Guesses, ManyAndThoseOfAWrongClockKeepNobodyWaiting) {
    const auto now = engine::DateTimeOffset::FromUnixSeconds(kStart);
    // More than three years ahead. Failures noted under such a clock must not lock the player out
    // once the clock is right again.
    const auto ahead = now + engine::TimeSpan::FromSeconds(1e8);
    Guesses guesses;
    for (int i = 0; i < 10; ++i) guesses.CountFailure("player", ahead);
    EXPECT_TRUE(guesses.MustWait("player", ahead));
    EXPECT_FALSE(guesses.MustWait("player", now));

    const auto begun = std::chrono::steady_clock::now();
    // If each call went through all the names before it, this would be about five thousand million
    // steps, which the limit below would show.
    for (int i = 0; i < 100'000; ++i) guesses.CountFailure(std::to_string(i), now);
    EXPECT_LT(std::chrono::steady_clock::now() - begun, std::chrono::seconds(5)) << "each looks at all others";
}

TEST_F(ServiceTests, AnswersWhateverComes) {
    const std::string credentials = CredentialsFor(SecretOf('a'));
    const auto envelope = [](const std::string& text) {
        return Messages::Envelope(engine::ToBase64(engine::Gzip(text)));
    };
    const auto nested = [](size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    std::string requests;
    // Each entry ends with a comma, so the case below closes the list with one more, empty
    // request: 102 in all.
    for (int i = 0; i < 101; ++i) requests += R"({"Type":"GetTime","Id":1,"Payload":{}},)";
    // What cannot be read is a 400, and one byte above the largest body a 413, while an empty body
    // and an empty object are answered as calls without requests. The 65 MB of spaces shrink to a
    // small body, so they can be refused only by looking at the size while unpacking.
    const struct {
        std::string what, body;
        int status;
    } cases[] = {
        {"nothing", "", 200},
        {"an empty object", "{}", 200},
        {"no JSON", "<html>", 400},
        {"another kind", R"({"D":3})", 400},
        {"no Base64", R"({"D":"!!"})", 400},
        {"no gzip", R"({"D":"AAAA"})", 400},
        {"a bomb", envelope(std::string(size_t{65} << 20, ' ')), 400},
        {"deep lists", envelope(R"({"Requests":)" + nested(100'000) + "}"), 400},
        {"deep lists without a wrapping", nested(100'000), 400},
        {"an unknown class", envelope(R"({"Id":1,"Requests":[{"Id":1,"Payload":{"$type":"System.Process"}}]})"), 400},
        {"too many requests", envelope(R"({"Id":1,"Requests":[)" + requests + "{}]}"), 400},
        {"too much", std::string(Service::kLargestBody + 1, ' '), 413},
    };
    for (const auto& [what, body, status] : cases)
        EXPECT_EQ(Call(BackendPaths::kFunction, body, credentials).status, status) << what;
    // No credentials are given here: an unknown path is a 404 even so.
    EXPECT_EQ(Call("/prod/../backend.db", "").status, 404);
    EXPECT_EQ(Call(BackendPaths::kDataset, "[]", credentials).status, 400);
}

TEST_F(ServiceSaveTests, AStrangerCanFillNeitherTheLogNorTheDisk) {
    size_t longest = 0, lines = 0;
    // Counts lines and not entries, since a line break inside an entry would look like an entry of
    // its own in the log.
    const engine::Subscription hook = engine::Log::Hook([&](const engine::Log::Entry& entry) {
        longest = std::max(longest, entry.text.size());
        lines += 1 + static_cast<size_t>(std::ranges::count(entry.text, '\n'));
    });
    Machine machine = MachineOf('a');
    const std::string text = std::string(1'000'000, 'x') + "\nerror: forged";
    // In the raw string the \n stays two characters, and JSON makes a line break of them. A class
    // name logged as it came would thus give a million characters and a forged second line.
    const std::string unknown = R"({"Data":[[{"$type":")" + std::string(1'000'000, 'x') + R"(\nforged"}]]})";
    EXPECT_EQ(machine.Save(SaveText::Pack(unknown)), "");
    EXPECT_EQ(lines, 1u);
    EXPECT_LT(longest, 300u);
    RequestBundle bundle{.Id = 1, .SaveId = machine.saveId, .Pw = machine.password, .Version = 1, .Requests = {}};
    // Three kinds of broken saves, ten requests of each: all 30 failures in one bundle may add a
    // single line.
    for (const std::string& save : {SaveText::Pack(unknown), Pack().substr(0, 1000), std::string("no save")}) {
        auto data = std::make_shared<SaveGameRequestData>();
        data->SaveGame = save;
        for (int i = 0; i < 10; ++i)
            bundle.Requests.push_back(
                {.Type = RequestType::SaveGame, .Id = i, .Payload = data, .Response = {}, .Done = {}});
    }
    Call(BackendPaths::kFunction, Messages::Envelope(Messages::Pack(bundle)), machine.credentials);
    EXPECT_EQ(lines, 2u) << "one for each call";

    // Adds up all files in the folder, so that what still lies in the write-ahead log counts as
    // well.
    const auto sizeOnDisk = [this] {
        size_t size = 0;
        for (const auto& file : std::filesystem::directory_iterator(folder)) size += file.file_size();
        return size;
    };
    const size_t before = sizeOnDisk();
    auto report = std::make_shared<ErrorSaveRequestData>();
    // The text of over a million characters goes into three fields here and into the name of a
    // slot below. None may be stored whole, as less than 200'000 bytes may be added by all of it.
    report->Reason = report->Messages = report->SaveGameData.DeviceName = text;
    machine.Ask<ResponseData>(RequestType::ErrorSave, report);
    EXPECT_EQ(machine.Save(Pack(), text), "saved");
    EXPECT_LT(sizeOnDisk(), before + 200'000);
}

TEST_F(ServiceSaveTests, TheLastRoomIsForThosePlayersWhoAreThere) {
    std::atomic<uintmax_t> available = 200;  // MB
    // Stands in for the question to the file system, so the test can say how full the disk is.
    settings.space = [&] {
        const auto bytes = [](uintmax_t megabytes) { return megabytes << 20; };
        return std::filesystem::space_info{bytes(4000), bytes(available), bytes(available)};
    };
    Restart();
    size_t lines = 0;
    const engine::Subscription hook = engine::Log::Hook([&](const engine::Log::Entry&) { ++lines; });
    const std::string save = Pack();
    const auto push = [this](const std::string& credentials, const std::string& name) {
        DatasetRequest request{.Name = name, .Changed = {}};
        request.Changed.push_back({.Key = "SavePw", .Value = "a", .SyncCount = 0, .DeviceTime = {}});
        return Ask<DatasetResponse>(BackendPaths::kDataset, request, credentials).Records.size();
    };
    Machine known = MachineOf('a'), unknown = MachineOf('b');
    EXPECT_EQ(known.Save(save), "saved");
    // There is still enough room here: it is a limit per player that takes the first ten datasets
    // and refuses the other ten.
    for (int i = 0; i < 20; ++i) EXPECT_EQ(push(known.credentials, std::to_string(i)), i < 10 ? 1u : 0u);

    // One megabyte less crosses the limit. From now on a player without a save is turned away,
    // while one who has played here can go on and even begin a new game.
    available = 199;
    for (Machine* machine : {&known, &unknown}) machine->password = "22222222";
    EXPECT_EQ(unknown.Save(save), "");
    EXPECT_EQ(push(unknown.credentials, "PlayerInfo"), 0u);
    EXPECT_EQ(known.Save(save), "saved") << "a new game";
    log.ReplaceResets(1);
    EXPECT_EQ(known.Save(Pack()), "saved");
    // The first game, the new one, and the last save before its reset, which is kept even now.
    EXPECT_EQ(known.Slots().size(), 3u);
    // A copy is no progress, so it is refused while room is short, even to a known player.
    EXPECT_EQ(known.Change(RequestType::CopySaveSlot, "11111111"), "");
    // However many calls were refused, the log has gained one line.
    EXPECT_EQ(lines, 1u);
}

TEST_F(ServiceSaveTests, WorkForOneCallHasAnEnd) {
    const std::string game = SaveText::ToJson(*GameSaveSystem::TakeSnapshot(realm.contexts));
    Machine machine = MachineOf('a');
    for (const size_t size : {1'000'000, 9'000'000}) {
        // The padding becomes the first member of the object, and substr(1) drops the brace that
        // the new text brings itself.
        const std::string longer = R"({"Padding":")" + std::string(size, 'a') + "\"," + game.substr(1);
        // Equal letters pack to very little, so it is the unpacked size that decides: one million
        // is taken, nine are not.
        EXPECT_EQ(machine.Save(SaveText::Pack(longer)), size < 8'000'000 ? "saved" : "") << size;
    }

    settings.longestWork = {};
    Restart();
    RequestBundle bundle{.Id = 1, .SaveId = machine.saveId, .Pw = machine.password, .Version = 1, .Requests = {}};
    for (int id = 1; id <= 5; ++id) {
        bundle.Requests.push_back({.Type = RequestType::Login,
                                   .Id = id,
                                   .Payload = std::make_shared<RequestData>(),
                                   .Response = {},
                                   .Done = {}});
    }
    // The machine still refers to the service from before the restart, so the bundle goes through
    // Call(), with new credentials.
    const BackendReply reply =
        Call(BackendPaths::kFunction, Messages::Envelope(Messages::Pack(bundle)), CredentialsFor(machine.secret));
    const ResponseBundle answer =
        Messages::UnpackResponses(StringSerializationApi::Deserialize<JsonEnvelope>(reply.body).D);
    // With longestWork emptied the first three requests are still answered, so a client gets on
    // with each call. The other two come back with no login data in them.
    for (const Response& each : answer.Responses.value()) {
        const bool isAnswered = dynamic_cast<const LoginResponseData*>(each.Payload.get()) != nullptr;
        EXPECT_EQ(isAnswered, each.Id <= 3) << "others wait";
    }
}

TEST_F(ServiceSaveTests, ASmallSaveFillsNoMemory) {
    const std::string game = SaveText::ToJson(*GameSaveSystem::TakeSnapshot(realm.contexts)),
                      log = "\"GameMetaState\":[";
    // The first input is a million empty entries, three letters each. The second has one text of 3
    // MB that 200 entries refer to: a copy for each would take 600 MB, far above the 250 allowed
    // below.
    std::string nothing, again = R"([{"$id":"long","$type":"Code.Features.TxProductId","Data":")";
    for (int i = 0; i < 1'000'000; ++i) nothing += "[],";
    again += std::string(3'000'000, 'a') + "\"}],";
    for (int i = 0; i < 200; ++i) again += R"([{"$ref":"long"}],)";
    for (const std::string& entries : {nothing, again}) {
        // Puts the entries right behind the opening bracket of the log, so the rest of the save
        // stays as it was.
        const std::string save = SaveText::Pack(std::string(game).insert(game.find(log) + log.size(), entries));
        // Each input gets a process of its own, because the peak of memory never falls again: in a
        // single process the first input could hide what the second takes.
        const pid_t child = fork();
        if (child == 0) {
            const auto megabytes = [] {
                rusage usage{};
                getrusage(RUSAGE_SELF, &usage);
                // Linux gives this number in kilobytes.
                return usage.ru_maxrss / 1024;
            };
            const long before = megabytes();
            // Whether the save is read or refused does not matter here; the memory used on the way
            // does.
            try {
                const Upload upload(save);
            } catch (const engine::JsonError&) {
            }
            // Ends the child on the spot. Otherwise it would run on through the rest of the test
            // and remove the folder that the parent still uses.
            _exit(megabytes() - before < 250 ? 0 : 1);
        }
        // Starts as a failure, so it counts as one if waitpid() fills in nothing. A child killed
        // for lack of memory gives a value other than 0 as well.
        int state = -1;
        waitpid(child, &state, 0);
        EXPECT_EQ(state, 0) << entries.substr(0, 20);
    }
}

TEST_F(ServiceSaveTests, ASaveIsTakenWhenItGoesOnFromTheStoredOne) {
    Machine first = MachineOf('a', "desk"), second = MachineOf('a', "sofa");
    const std::string save = Pack();
    EXPECT_EQ(first.Load(), "not found");
    EXPECT_EQ(first.Ask<LoginResponseData>(RequestType::Login)->SaveGameDeviceId, "");
    EXPECT_EQ(first.Save(save), "saved");
    const auto login = first.Ask<LoginResponseData>(RequestType::Login);
    EXPECT_EQ(login->SaveGameVersionCode, first.version);
    EXPECT_EQ(login->SaveGameStart, log.saveGameInfo().SaveStart);

    // The machine forgets the version, as it would if the answer had never arrived. The same save
    // from the same device then gets the version it already has and is not refused.
    const std::string before = std::exchange(first.version, "");
    EXPECT_EQ(first.Save(save), "saved");
    EXPECT_EQ(first.version, before) << "the answer to the first call was lost";
    EXPECT_EQ(second.Save(save), "refused for desk") << "it has never seen the other's game";
    // Once sofa has loaded the game it goes on from it and may save, and now desk is the one that
    // lags behind.
    EXPECT_EQ(second.Load(), save);
    EXPECT_EQ(second.Save(save), "saved");
    EXPECT_EQ(first.Save(save), "refused for sofa");
    EXPECT_EQ(first.last.ConflictedSaveTime.ToUnixSeconds(), kStart);

    // Another backend has taken the game since: no older state may come back, and none is lost.
    first.version = "20991231T23595999";
    EXPECT_EQ(first.Save(save), "saved");
    EXPECT_GT(first.version, "20991231T23595999");
    EXPECT_EQ(first.Slots().size(), 4u) << "two that were refused, and what the other backend has overtaken";

    first.appVersion = kAppPackageVersion + 1;
    EXPECT_EQ(first.Save(Pack(first.appVersion)), "saved");
    first.appVersion = kAppPackageVersion;
    EXPECT_EQ(first.Save(save), "too old");
    EXPECT_EQ(first.Slots().size(), 5u);
}

TEST_F(ServiceSaveTests, OfCallsThatGoOnFromTheSameSaveTheLatestHolds) {
    // Sets the time within the game, by which the service can tell the later of two saves that go
    // on from the same one.
    const auto packAfter = [this](float seconds) {
        realm.contexts.game->ReplaceCurrentTime(seconds);
        return Pack();
    };
    Machine machine = MachineOf('a');
    machine.game = "evening";
    machine.land = 60;
    for (const float seconds : {-9, -6, -3, 0}) EXPECT_EQ(machine.Save(packAfter(seconds)), "saved");
    // Both copies keep the present version, so their saves start from the same one as the next
    // save of machine.
    Machine givenUp = machine, proxy = machine;
    const std::string latest = packAfter(20);
    EXPECT_EQ(machine.Save(latest), "saved");
    // The save at 20 is stored, and this one stands at 10 in the same game, so it comes too late.
    EXPECT_EQ(givenUp.Save(packAfter(10)), "refused for device");
    EXPECT_EQ(proxy.Save(latest), "saved") << "each call is sent twice";
    EXPECT_EQ(proxy.version, machine.version);
    EXPECT_EQ(machine.Load(), latest);
    EXPECT_EQ(machine.Slots().size(), 1u) << "nothing was in it that is not in the later one";

    // A data folder that comes from a copy.
    Machine restored = givenUp;
    // Under another game id the greater time, 30 against 20, does not show that the stored save is
    // contained in this one. The new save is taken, and the old one stays as a second slot.
    restored.game = "morning";
    EXPECT_EQ(restored.Save(packAfter(30)), "saved");
    EXPECT_EQ(restored.Slots().size(), 2u);
    // The time goes back from 30 to 5, but the save names the stored version, and that counts for
    // more.
    EXPECT_EQ(restored.Save(packAfter(5)), "saved") << "it names what is stored";
}

TEST_F(ServiceSaveTests, NoGameGivesWayBeforeItIsKept) {
    Machine machine = MachineOf('a');
    const std::string save = Pack();
    EXPECT_EQ(machine.Save(save), "saved");
    // From now on no row can be added to slot, so a game that is refused cannot be put aside.
    Database(settings.file).Run("CREATE TRIGGER full BEFORE INSERT ON slot BEGIN SELECT RAISE(ABORT, ''); END");
    auto other = std::make_shared<SaveGameRequestData>();
    other->SaveGame = save;
    other->DeviceId = "other";
    RequestBundle bundle{.Id = 1, .SaveId = machine.saveId, .Pw = machine.password, .Version = 1, .Requests = {}};
    bundle.Requests.push_back({.Type = RequestType::SaveGame, .Id = 1, .Payload = other, .Response = {}, .Done = {}});
    // The client asks for the stored game in the same call. As its own could not be kept, this
    // must bring no game, or the client would replace the one copy there is.
    bundle.Requests.push_back({.Type = RequestType::LoadGame,
                               .Id = 2,
                               .Payload = std::make_shared<RequestData>(),
                               .Response = {},
                               .Done = {}});
    const BackendReply reply =
        Call(BackendPaths::kFunction, Messages::Envelope(Messages::Pack(bundle)), machine.credentials);
    const ResponseBundle answer =
        Messages::UnpackResponses(StringSerializationApi::Deserialize<JsonEnvelope>(reply.body).D);
    EXPECT_FALSE(dynamic_cast<const LoadGameResponseData*>(answer.Responses.value().at(1).Payload.get()));
    // On its own the request is answered, so it was the failed save before it that held it back.
    EXPECT_EQ(machine.Load(), save);
}

TEST_F(ServiceSaveTests, TheBestAndTheNewestOfTheOtherSavesAreKept) {
    Machine machine = MachineOf('a'), other = MachineOf('a', "other");
    const std::string save = Pack();
    EXPECT_EQ(machine.Save(save), "saved");
    for (int evening = 1; evening <= 14; ++evening) {
        other.game = std::to_string(evening);
        // Evenings 2 and 3 tie at 90, and the land, 300 against 200, makes the second the best.
        other.prestige = evening == 2 || evening == 3 ? 90 : evening;
        other.land = evening == 2 ? 300 : 200;
        // The second call of an evening replaces its own save and does not take another slot.
        for (int calls = 0; calls < 2; ++calls) EXPECT_EQ(other.Save(save), "refused for device");
    }
    // Beside the present game with its 0 there are ten: the nine newest, 6 to 14, and the best
    // one. A single "90" shows that evening 3 went with 1, 4 and 5.
    EXPECT_THAT(machine.Ask<SlotListResponseData>(RequestType::GetSlotList)->SaveGamePrestige,
                testing::UnorderedElementsAre("0", "90", "6", "7", "8", "9", "10", "11", "12", "13", "14"));
}

TEST_F(ServiceSaveTests, AnUploadIsConfirmed) {
    using namespace TransactionTools;
    Machine machine = MachineOf('a');
    GiveGemsTest(log, 1000);
    BuyItemWithGems(log, "Lc.Green.1", 0);
    EXPECT_EQ(machine.Save(Pack()), "saved");
    const int gems = GetGemTotal(log), seed = machine.last.Checkpoint->NextProductSeed.at("Lc.Green.1");
    EXPECT_EQ(machine.Ask<SlotListResponseData>(RequestType::GetSlotList)->Gems, std::vector<std::optional<int>>{gems});
    const TxCp first = *machine.last.Checkpoint;
    // A load hands out the checkpoint again, for a game that was saved before it was applied.
    EXPECT_EQ(machine.Ask<LoadGameResponseData>(RequestType::LoadGame)->ReapplyCheckpoint->CpId, first.CpId);

    // Sent again before the checkpoint was applied.
    EXPECT_EQ(machine.Save(Pack()), "saved");
    // The checkpoint is a new one with a higher id, but the next seed stays, so nobody gets
    // another chest by sending twice.
    EXPECT_GT(machine.last.Checkpoint->CpId, first.CpId);
    EXPECT_EQ(machine.last.Checkpoint->NextProductSeed.at("Lc.Green.1"), seed);
    ApplyCheckpoint(log, *machine.last.Checkpoint);
    EXPECT_FALSE(HasUnconfirmedChest(log));
    EXPECT_EQ(GetGemTotal(log), gems);
}

TEST_F(ServiceSaveTests, WhatNoGameCanHaveIsNotStored) {
    Machine machine = MachineOf('a');
    const std::string save = Pack();
    EXPECT_EQ(machine.Save("no save"), "");
    EXPECT_EQ(machine.Load(), "not found");
    EXPECT_EQ(machine.Save(save), "saved");
    EXPECT_EQ(machine.Save(save.substr(0, save.size() / 2)), "");

    // Adds one entry with the given id, packs the game and removes the entry, so the realm is the
    // same afterwards.
    const auto forge = [this](int id) {
        GameMetaStateEntity& entry = *log.CreateEntity();
        entry.AddGemDelta(1000);
        entry.AddTx(id, Tx_TxType::DailyReward);
        const std::string forged = Pack();
        log.DestroyEntity(&entry);
        return forged;
    };
    // One id is negative, and the other is the largest int, after which there is no next id.
    for (const int id : {-1, 2'147'483'647}) EXPECT_EQ(machine.Save(forge(id)), "bad log") << id;
    TransactionTools::EnsureInitialCheckpoint(log);
    // A reference into the checkpoint of the log, so the test can set the value and take it back.
    // At the largest 64-bit number any further shift would overflow.
    int64_t& shift = TransactionTools::GetLatestCheckpoint(log)->txCp().GovernorTotalUserTimeOffsetSec;
    shift = std::numeric_limits<int64_t>::max();
    EXPECT_EQ(machine.Save(Pack()), "bad log");
    shift = 0;
    // The refused saves have not touched the good one.
    EXPECT_EQ(machine.Load(), save);
    machine.password = "22222222";
    machine.version = "";
    EXPECT_EQ(machine.Save(forge(-1)), "") << "a game without a save here would throw itself away";
}

TEST_F(ServiceSaveTests, SlotsAreCopiedRenamedAndDeleted) {
    Machine machine = MachineOf('a');
    const std::string first = Pack();
    EXPECT_EQ(machine.Save(first, "Home"), "saved");
    EXPECT_EQ(machine.Save(first), "saved");
    log.ReplaceResets(1);  // a new run: the last save before it stays
    EXPECT_EQ(machine.Save(Pack()), "saved");
    // The star marks the save from before the reset, which can be seen and loaded but not changed.
    ASSERT_THAT(machine.Slots(), ElementsAre("11111111 Home", testing::EndsWith(" Home*")));
    const std::string kept = machine.Slots()[1].substr(0, 8);

    const std::string copy = machine.Change(RequestType::CopySaveSlot, kept);
    EXPECT_THAT(copy, testing::MatchesRegex("[0-9a-f]{8}"));
    // The quote and the SQL must arrive as plain text. The line break is dropped and the name cut
    // at 64 characters, 28 of the text and 36 exclamation marks.
    machine.Change(RequestType::RenameSaveSlot, copy, "Robert'); DROP TABLE slot;--\n" + std::string(100, '!'));
    // These three change nothing, as the list below shows: a kept save can be neither renamed nor
    // deleted, and a machine cannot delete the slot it is playing in.
    machine.Change(RequestType::RenameSaveSlot, kept, "changed");
    machine.Change(RequestType::DeleteSaveSlot, kept);
    machine.Change(RequestType::DeleteSaveSlot, "11111111");
    const std::string name = "Robert'); DROP TABLE slot;--" + std::string(36, '!');
    EXPECT_THAT(machine.Slots(), testing::UnorderedElementsAre("11111111 Home", kept + " Home*", copy + ' ' + name));

    Machine other = machine;
    // The copy was made from the kept save, so it holds the game from before the reset, and unlike
    // the original it can be saved to.
    other.password = copy;
    EXPECT_EQ(other.Load(), first);
    EXPECT_EQ(other.Save(first), "saved");
    // From the other slot the deletion works. The machine that still plays in the deleted one then
    // learns which slot to take and which device is there.
    other.Change(RequestType::DeleteSaveSlot, "11111111");
    EXPECT_EQ(machine.Save(first), "missing, take " + copy);
    EXPECT_EQ(machine.last.OtherDevice, other.device);
    // Thirty copies are asked for, but the list stops at 20 slots.
    for (int i = 0; i < 30; ++i) other.Change(RequestType::CopySaveSlot, copy);
    EXPECT_EQ(other.Slots().size(), 20u);
    machine.password = "33333333";
    machine.version = "";
    EXPECT_EQ(machine.Save(first), "saved") << "no game is refused for the number of the others";
}

TEST_F(ServiceSaveTests, AStrangerFindsNothing) {
    Machine owner = MachineOf('a'), stranger = MachineOf('b');
    const std::string save = Pack();
    // The stranger names the owner's games but keeps his own credentials.
    stranger.saveId = owner.saveId;
    stranger.password = "99999999";
    EXPECT_EQ(stranger.Save(save), "saved") << "nobody has ever saved there";
    EXPECT_EQ(owner.Save(save), "saved");
    // Though both saved under the same name, he sees his own slot alone.
    EXPECT_THAT(stranger.Slots(), ElementsAre("99999999 "));

    // A wrong guess is answered as if nothing were there, and the answer to the save names no
    // other slot to take. These six loads count as failures.
    for (const char* guess : {"00000000", "00000001", "00000002", "00000003", "00000004", "00000005"}) {
        stranger.password = guess;
        stranger.version = "";
        EXPECT_EQ(stranger.Load(), "not found");
        EXPECT_EQ(stranger.Save(save), "missing, take ");
        EXPECT_EQ(stranger.Ask<LoginResponseData>(RequestType::Login)->SaveGameVersionCode, "");
    }
    // Now the password is right, but the answer is the same as for a wrong one, so he cannot tell.
    stranger.password = owner.password;
    EXPECT_EQ(stranger.Load(), "not found") << "who has guessed so often must wait";
    // The failures count against the stranger, and the owner is not held up by them.
    EXPECT_EQ(owner.Load(), save);
    // After a day the wait is over. His credentials have run out by then as well, so he needs new
    // ones.
    time += 24 * 3600;
    stranger.credentials = CredentialsFor(SecretOf('b'));
    EXPECT_EQ(stranger.Load(), save) << "whoever has the password has the player's own key";
    EXPECT_EQ(stranger.Slots().size(), 2u);
}

TEST_F(ServiceSaveTests, WhatIsBegunUnderAnothersNameOpensNothing) {
    const std::string save = Pack();
    const std::string name = Identity::Of(SecretOf('a'));
    Machine thief = MachineOf('b'), accomplice = MachineOf('c'), owner = MachineOf('a');
    thief.saveId = accomplice.saveId = name;
    thief.password = accomplice.password = "66666666";
    EXPECT_EQ(thief.Save(save), "saved") << "the player has not come yet";
    EXPECT_EQ(owner.Save(save), "saved");
    log.ReplaceResets(1);
    EXPECT_EQ(owner.Save(Pack()), "saved");
    // Eighteen more runs, each of which leaves a save behind. None of them may appear among the
    // owner's slots or push one of his out.
    for (int run = 2; run < 20; ++run) {
        log.ReplaceResets(run);
        EXPECT_EQ(thief.Save(Pack()), "saved");
    }
    // The password is the right one, but the slot was made by someone whom the name does not
    // belong to, and so it opens to nobody else.
    EXPECT_EQ(accomplice.Load(), "not found");
    EXPECT_THAT(owner.Slots(), ElementsAre("11111111 ", testing::EndsWith("*")));

    // Nor does the time that a guess takes tell: what is the player's is not even read.
    Database(settings.file).Run("UPDATE slot SET about = 'not to be read' WHERE maker = ?", name);
    // The text put into the row cannot be read as what should be there. Had the service tried, it
    // would have logged a failure, so no line means that it left the row alone.
    size_t lines = 0;
    const engine::Subscription hook = engine::Log::Hook([&](const engine::Log::Entry&) { ++lines; });
    EXPECT_EQ(thief.Change(RequestType::CopySaveSlot, owner.password), "");
    EXPECT_EQ(lines, 0u);

    // A machine that plays under another key for a while, and then under its own.
    Machine machine = MachineOf('d', "other");
    // This machine has the identity of one key and the credentials of another.
    machine.credentials = CredentialsFor(SecretOf('e'));
    machine.saveId = Identity::Of(SecretOf('d'));
    EXPECT_EQ(machine.Save(save), "saved");
    Machine later = machine;
    later.credentials = CredentialsFor(SecretOf('d'));
    // The player whose identity it is finds the game, though it was saved with the other key.
    EXPECT_EQ(later.Load(), save);
    later.password = "22222222";
    EXPECT_EQ(later.Save(save), "saved");
    // The machine with the first credentials now sees its own slot and the one that was made under
    // the proper key.
    EXPECT_EQ(machine.Slots().size(), 2u);
}

TEST_F(ServiceSaveTests, AFileOfTheFirstFormatIsUsedOn) {
    Machine owner = MachineOf('a'), friendly = MachineOf('b'), thief = MachineOf('c');
    friendly.saveId = owner.saveId;
    thief.saveId = Identity::Of(SecretOf('d'));
    const std::string save = Pack();
    for (Machine* machine : {&owner, &friendly, &thief}) EXPECT_EQ(machine->Save(save), "saved");
    friendly.password = "22222222";
    friendly.version = "";
    EXPECT_EQ(friendly.Save(save), "saved");
    // The file is changed by hand below, so the service has to let go of it.
    service.reset();
    {
        Database file(settings.file);
        // Turns the file back into one of format 1: the old index, a maker as that format had it,
        // an entry in access, and the version number by which the service knows what to convert.
        file.Run("DROP INDEX slots_of_maker");
        file.Run("CREATE INDEX slots_of_save_id ON slot (save_id, version)");
        file.Run("UPDATE slot SET maker = ? WHERE version = ?", Identity::Of(friendly.secret), friendly.version);
        // Gives a second stranger access to the name that the thief had used, as could stand in
        // such a file.
        file.Run("INSERT INTO access VALUES (?, ?)", thief.saveId, Identity::Of(SecretOf('e')));
        file.Run("PRAGMA user_version = 1");
    }
    Restart();
    // The slot that the friend made with the right password must count as the owner's after the
    // conversion, which makes two.
    EXPECT_EQ(MachineOf('a').Slots().size(), 2u);
    Machine accomplice = MachineOf('e');
    accomplice.saveId = thief.saveId;
    // The entry in access must not open what was saved under a name by someone it does not belong
    // to.
    EXPECT_EQ(accomplice.Load(), "not found");
}

TEST_F(ServiceSaveTests, TheFileCanBeCopiedWhilePlayersSave) {
    Machine machine = MachineOf('a');
    const std::string first = Pack();
    EXPECT_EQ(machine.Save(first), "saved");
    Database reader(settings.file);
    // The rows are not read yet, so this connection keeps its view of the file open, and the save
    // below has to get through beside it.
    auto slots = reader.Run("SELECT * FROM slot");
    log.ReplacePrestige(5);
    EXPECT_EQ(machine.Save(Pack()), "saved");
    while (slots.Next()) continue;
    // The loop above has ended the reading, so the copy contains the save that was made meanwhile.
    reader.Run("VACUUM INTO ?", (folder / "copy.db").string());
    settings.file = folder / "copy.db";
    Restart();
    EXPECT_EQ(MachineOf('a').Load(), Pack());
    using std::filesystem::perms;
    // SQLite made the copy, not the service. Still, once the service has opened it, the file must
    // be closed to all but its owner.
    EXPECT_EQ(std::filesystem::status(settings.file).permissions(), perms::owner_read | perms::owner_write);
}

TEST_F(ServiceSaveTests, ADamagedFileIsPutAside) {
    Machine machine = MachineOf('a');
    const std::string save = Pack();
    EXPECT_EQ(machine.Save(save), "saved");
    // Overwrites a stretch of the file while no service has it open; the restart then has to
    // notice the damage.
    const auto damage = [this](std::streamoff from, size_t count) {
        service.reset();
        std::fstream file(settings.file, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(from) << std::string(count, 'x');
        file.close();
        Restart();
    };
    // 0 hits the header of the SQLite file, 100 what follows that header in the first page, and
    // 4096 the second page at the usual page size.
    for (const std::streamoff from : {0, 100, 4096}) {
        damage(from, 4000);
        Machine again = MachineOf('a');
        // The new file has never seen this version, and the game must be able to go on from it all
        // the same.
        again.version = machine.version;
        EXPECT_EQ(again.Save(save), "saved") << from;
        EXPECT_EQ(again.Load(), save);
        machine.version = again.version;
    }
    // Each damaged file gets a name of its own, so a later one does not overwrite an earlier.
    for (const char* aside : {"backend.db.damaged", "backend.db.damaged2", "backend.db.damaged3"})
        EXPECT_TRUE(std::filesystem::exists(folder / aside)) << aside;
}

TEST_F(ServiceSaveTests, ACrashLeavesWholeSaves) {
    const std::string first = Pack();
    log.ReplacePrestige(5);
    const std::string saves[] = {first, Pack()};
    // The kill comes at different distances from the first save, so as to hit the writing at
    // different points.
    for (const int milliseconds : {0, 7, 15, 40}) {
        // Closed before the fork, as an open SQLite connection must not be carried into a child
        // process.
        service.reset();
        int hasSaved[2];
        ASSERT_EQ(pipe(hasSaved), 0);
        const pid_t child = fork();
        if (child == 0) {
            Restart();
            Machine machine = MachineOf('a');
            // Takes over the version that the last round left behind, so the saves that follow are
            // not refused. In the first round there is none yet.
            machine.Load();
            for (int i = 0;; ++i) {
                // The two saves take turns, so each call has something new to write.
                machine.Save(saves[i % 2]);
                if (i == 0 && write(hasSaved[1], "!", 1) != 1) _exit(1);
            }
        }
        char byte;
        // Waits for the child's first save. Without it the kill could come before anything is
        // stored, and "not found" is neither of the two saves.
        EXPECT_EQ(read(hasSaved[0], &byte, 1), 1);
        usleep(static_cast<useconds_t>(milliseconds) * 1000);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        for (const int end : hasSaved) close(end);
        Restart();
        // Which of the two it is depends on the moment of the kill, but it has to be one of them
        // whole.
        EXPECT_THAT(saves, testing::Contains(MachineOf('a').Load()));
    }
    // A write that was cut off is for SQLite to undo and must not be taken for damage, which would
    // put the player's games aside.
    EXPECT_FALSE(std::filesystem::exists(folder / "backend.db.damaged"));
}

}  // namespace
}  // namespace backend
