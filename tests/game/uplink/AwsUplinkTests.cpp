#include "engine/base/Random.h"
#include "engine/storage/Files.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/KeySignIn.h"
#include "game/uplink/Secret.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

using testing::IsEmpty;

class AwsUplinkTests : public UplinkFixture {
protected:
    /// The record that all machines of the player see.
    std::string& Remote(const char* key) { return backend.datasets[Link().GetUserId()][key].Value; }
    /// Another machine has changed it.
    void ChangeRemote(const char* key, std::string value) {
        DatasetRecord& record = backend.datasets[Link().GetUserId()][key];
        record = {key, std::move(value), record.SyncCount + 1, engine::Clock::Main().Now()};
    }
    void Sync() {
        Link().RequestSync();
        Pass(12);
        ASSERT_TRUE(Link().IsReady());
    }
};

TEST_F(AwsUplinkTests, AFirstStartMakesASaveIdThatOutlastsTheProgram) {
    StartGame();
    Pass(3);
    ASSERT_TRUE(Link().IsReady());
    const std::string id = Link().SaveId(), password = Link().SavePw();
    EXPECT_EQ(id, Identity::Of(DeveloperAuthenticatedCredentials::OwnSecret()));
    EXPECT_EQ(password.size(), 8u);
    EXPECT_EQ(Remote("SaveId"), id);
    EXPECT_EQ(Remote("SavePw"), password);
    EXPECT_EQ(backend.Count(BackendPaths::kIdentity), 0);
    EXPECT_EQ(Link().GetStatusDebug().find(password), std::string::npos);

    EndGame();
    const int syncs = backend.Count(BackendPaths::kDataset);
    const HeardEvents heard;
    StartGame();
    Pass(2);
    EXPECT_TRUE(Link().IsReady());
    EXPECT_EQ(Link().SaveId(), id);
    EXPECT_EQ(Link().SavePw(), password);
    EXPECT_EQ(backend.Count(BackendPaths::kDataset), syncs);  // nothing is owed
    EXPECT_FALSE(engine::Preferences::Main().Has("SavePw"));
    EXPECT_THAT(heard.lines, testing::Contains("crash userid=" + id)) << "reports tell whose they are";
}

TEST_F(AwsUplinkTests, ASecretFollowsFromTheSeedOnlyWhereItIsOfNoUse) {
    const auto secret = [] {
        engine::Random::Main() = engine::Random(1);
        return NewSecret(32);
    };
    EXPECT_EQ(secret(), secret());
    BackendChoice::Choose("https://example.org");
    EXPECT_NE(secret(), secret());
    BackendChoice::Choose("");
    engine::Files::SetDataFolder(engine::Files::DataFolder());
    EXPECT_NE(secret(), secret());
    engine::Files::SetDataFolder({});
}

TEST_F(AwsUplinkTests, MachinesThatBeganWithTheSameSeedAreToldApart) {
    const auto machine = [] {
        engine::Random::Main() = engine::Random(1);
        SaveGameTools::ResetDeviceId();
        return SaveGameTools::GetDeviceId();
    };
    engine::Files::SetDataFolder(engine::Files::DataFolder());
    EXPECT_NE(machine(), machine());
    engine::Files::SetDataFolder({});
}

TEST_F(AwsUplinkTests, AChangeOfSlotHoldsAgainstOlderOnesAndYieldsToOtherMachines) {
    StartGame();
    Pass(3);
    int changes = 0;
    const engine::Subscription listening = Link().SaveIdChanged.Subscribe([&] { ++changes; });
    ChangeRemote("SavePw", "11111111");
    Sync();
    EXPECT_EQ(Link().SavePw(), "11111111");
    EXPECT_EQ(changes, 1);

    ChangeRemote("SavePw", "22222222");
    Pass(1);
    EXPECT_TRUE(Link().ChangeSavegamePassword("33333333"));
    Pass(3);
    EXPECT_EQ(Link().SavePw(), "33333333");
    EXPECT_EQ(Remote("SavePw"), "33333333");

    // The program ends before the change is told.
    ChangeRemote("SavePw", "22222222");
    Pass(1);
    EXPECT_TRUE(Link().ChangeSavegamePassword("55555555"));
    EndGame();
    ReopenSecrets();
    StartGame();
    Pass(3);
    EXPECT_EQ(Link().SavePw(), "55555555");
    EXPECT_EQ(Remote("SavePw"), "55555555");

    // The sign-in is lost before the change is told: the id is told anew too, and it is the same.
    Link().ChangeSavegamePassword("44444444");
    Link().ForceAuthLost();
    Pass(60);
    EXPECT_TRUE(Link().IsReady());
    EXPECT_EQ(Link().SavePw(), "44444444");
    EXPECT_EQ(Remote("SavePw"), "44444444");
}

TEST_F(AwsUplinkTests, ABackendThatNamesOtherDatasetsWithoutEndIsNotAskedForAllOfThem) {
    StartGame();
    Pass(3);
    const int before = backend.Count(BackendPaths::kDataset);
    for (int i = 0; i < 300; ++i) backend.merged.push_back(std::to_string(i));
    Sync();
    Pass(60);
    const int calls = backend.Count(BackendPaths::kDataset) - before;
    EXPECT_GE(calls, 20) << "two for each, and the syncs between them";
    EXPECT_LE(calls, 60);
}

TEST_F(AwsUplinkTests, WithoutItsOwnRecordsABackendGetsThoseOfTheDevice) {
    StartGame();
    Pass(3);
    const std::string id = Link().SaveId(), password = Link().SavePw();
    backend.datasets.clear();  // its file was lost
    Sync();
    EXPECT_EQ(Link().SaveId(), id);
    EXPECT_EQ(Remote("SavePw"), password);
    ChangeRemote("SaveId", "");
    ChangeRemote("SavePw", "");
    Link().ChangeSavegamePassword(password);
    Pass(3);
    EXPECT_EQ(Link().SaveId(), id);
    EXPECT_EQ(Remote("SaveId"), id);
}

TEST_F(AwsUplinkTests, AKeyBringsAnotherMachinesSaveAndSigningOutItsOwn) {
    StartGame();
    Pass(3);
    const std::string own = Link().SaveId(), ownPassword = Link().SavePw();

    key = std::string(32, 'a');
    const std::string other = Identity::Of(key);
    backend.datasets[other] = {{"SaveId", {"SaveId", other, 1, {}}}, {"SavePw", {"SavePw", "55555555", 1, {}}}};
    AccountHandler::Instance()->GplayLogin(true, false);
    Pass(5);
    ASSERT_TRUE(Link().IsReady());
    EXPECT_EQ(Link().GetUserId(), other);
    EXPECT_EQ(Link().SaveId(), other);
    EXPECT_EQ(Link().SavePw(), "55555555");

    EndGame();
    StartGame();
    Pass(3);
    EXPECT_EQ(Link().SaveId(), other);
    EXPECT_EQ(backend.Count(BackendPaths::kIdentity), 1);  // its token still holds

    AccountHandler::Instance()->GplayLogout();
    EXPECT_EQ(Link().SaveId(), own);
    Pass(20);
    EXPECT_TRUE(Link().IsReady());
    EXPECT_EQ(Link().GetUserId(), own);
    EXPECT_EQ(Link().SavePw(), ownPassword);
}

TEST_F(AwsUplinkTests, CredentialsThatEndSoonAreStretched) {
    backend.credentialsHold = 600;
    StartGame();
    Pass(3);
    const int exchanges = backend.Count(BackendPaths::kCredentials);
    for (int minute = 0; minute < 50; ++minute) Pass(60);
    Ask(RequestType::GetSlotList, "a");
    Pass(1);
    EXPECT_EQ(backend.Count(BackendPaths::kCredentials), exchanges);
}

TEST_F(AwsUplinkTests, ALineHoldsTheKeyAndTheServerThatKnowsIt) {
    EXPECT_THAT(KeySignIn::Line(), IsEmpty());  // nobody else reaches the backend in the game
    const std::string secret(32, 'a');
    for (const char* line :
         {"", "@", "@https://a.org", "aa@https://a.org", "{}", "{}@", "{}@http://a.org", "{}@https://u:p@a.org",
          "{}@https://a.org/path", "{}@file:///etc", "{}@https://a.org#cut", "{}@https://a.org#"}) {
        std::string text = line;
        if (text.starts_with("{}")) text.replace(0, 2, secret);
        EXPECT_FALSE(KeySignIn::Offer(text)) << text;
    }
    const std::string line = secret + "@https://a.org:8443#" + std::string(43, 'a') + '=';
    EXPECT_TRUE(KeySignIn::Offer("  " + line + "\n"));
    KeySignIn service;
    std::string error;
    service.Authenticate(false, [&](bool, const std::string& told) { error = told; });
    EXPECT_EQ(error, "");
    EXPECT_EQ(service.ServerAuthCode(), secret);
    EXPECT_EQ(KeySignIn::Line(), line);
    service.Forget();
    EXPECT_TRUE(BackendChoice::IsBuiltIn());
}

}  // namespace
}  // namespace game
