#include <future>

#include "engine/storage/Preferences.h"
#include "game/content/GameData.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "tests/game/ContentFolder.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace ContentVersionManager;
using GameData::LoadSpecificBalanceDataVersion;
using testing::HasSubstr;
using testing::ThrowsMessage;

class GameDataTest : public Rules {
protected:
    GameDataTest() { data->MapCampaign.Maps.resize(2); }
    ~GameDataTest() override { engine::Preferences::Main().DeleteAll(); }

    void WriteFile(const std::string& name, std::string_view text) { folder_.Write(name, text); }
    /// The test's balance data as the file of a version.
    std::string Write(int version, int versionInside) {
        data->DataVersion = versionInside;
        const std::string text = StringSerializationApi::Serialize(*data, true),
                          name = "BalanceData" + std::to_string(version);
        WriteFile(name + ".json", text);
        WriteFile(name + "_c.txt", GameData::ChecksumOf(text));
        return text;
    }
    static int Version() { return BalanceTools::Data().DataVersion; }
    static size_t Maps() { return BalanceTools::Data().MapCampaign.Maps.size(); }

private:
    ContentFolder folder_;
};

TEST_F(GameDataTest, VersionsShareFiles) {
    Write(18, 18);
    Write(25, 25);
    Write(-9, -9);
    EXPECT_TRUE(LoadSpecificBalanceDataVersion(20));
    EXPECT_EQ(Version(), 20);
    EXPECT_EQ(Maps(), 2u);
    EXPECT_TRUE(LoadSpecificBalanceDataVersion(-9));
    EXPECT_EQ(Version(), -9);
    EXPECT_FALSE(LoadSpecificBalanceDataVersion(22));
    EXPECT_EQ(Version(), -9);
    EXPECT_EQ(engine::Preferences::Main().GetInt("LastLoadedBDataVersion"), -9);
}

TEST_F(GameDataTest, AnOtherVersionIsReadBesideTheActiveOne) {
    data->GovernorSpawnIntervalTimeSeconds = 12;
    Write(12, 12);
    Write(25, 25);
    ASSERT_TRUE(LoadSpecificBalanceDataVersion(25));
    const auto old = GameData::Read(12);
    ASSERT_TRUE(old);
    EXPECT_EQ(old->GovernorSpawnIntervalTimeSeconds, 12);
    EXPECT_EQ(old->Categories.CategoryOf(ResourceType::Grains), ResourceType::Food);
    EXPECT_EQ(GameData::Read(12), old);
    EXPECT_EQ(GameData::Read(25), BalanceTools::Share());
    EXPECT_FALSE(GameData::Read(13));
    EXPECT_EQ(Version(), 25);
}

TEST_F(GameDataTest, AThreadHasNoBalanceDataUntilItIsGivenSome) {
    Write(25, 25);
    ASSERT_TRUE(LoadSpecificBalanceDataVersion(25));
    const auto version = [](const std::shared_ptr<const BalanceData>& given) {
        return std::async(std::launch::async,
                          [&] {
                              const BalanceTools::Using rules(given);
                              return BalanceTools::Data().DataVersion;
                          })
            .get();
    };
    EXPECT_EQ(version(BalanceTools::Share()), 25);
    EXPECT_THROW(version(nullptr), std::logic_error);
}

TEST_F(GameDataTest, EditedDataPlaysWithoutTheCampaign) {
    const std::string text = Write(25, 25);
    const std::string checksum = GameData::ChecksumOf(text);
    EXPECT_EQ(checksum.size(), 28u);
    EXPECT_TRUE(LoadSpecificBalanceDataVersion(25));
    EXPECT_EQ(Maps(), 2u);

    for (const std::string& wrong : {checksum + "\n", std::string(28, 'A')}) {
        WriteFile("BalanceData25_c.txt", wrong);
        EXPECT_TRUE(LoadSpecificBalanceDataVersion(25));
        EXPECT_EQ(Maps(), 0u);
    }
    Write(22, 22);
    std::filesystem::remove(engine::Resources::Folder() / "content/BalanceData22_c.txt");
    EXPECT_TRUE(LoadSpecificBalanceDataVersion(22));
    EXPECT_EQ(Maps(), 0u);
}

TEST_F(GameDataTest, DamagedDataChangesNothing) {
    const std::string text = Write(25, 25);
    ASSERT_TRUE(LoadSpecificBalanceDataVersion(25));
    Write(18, 17);
    EXPECT_THAT([] { LoadSpecificBalanceDataVersion(18); },
                ThrowsMessage<std::runtime_error>("Invalid data version 17 vs expected 18"));
    WriteFile("BalanceData22.json", text.substr(0, text.size() / 2));
    EXPECT_THAT([] { LoadSpecificBalanceDataVersion(22); },
                ThrowsMessage<std::runtime_error>(HasSubstr("BalanceData22.json: line 1, column ")));
    WriteFile("BalanceData22.json", R"({"DataVersion":22,"RrMax":"many"})");
    EXPECT_THAT([] { LoadSpecificBalanceDataVersion(22); },
                ThrowsMessage<std::runtime_error>("BalanceData22.json: RrMax: expected Int64 but got String"));
    EXPECT_EQ(Version(), 25);
    EXPECT_EQ(Maps(), 2u);
}

TEST_F(GameDataTest, TheGameStartsWithTheLastVersionOrTheLatest) {
    Write(18, 18);
    Write(25, 25);
    for (const bool preload : {true, false}) {
        engine::Preferences::Main().SetInt("LastLoadedBDataVersion", 19);
        if (preload) GameData::StartPreloadingBalanceData();
        GameData::LoadLastOrLatestBalanceDataFromResources();
        EXPECT_EQ(Version(), 19);
    }
    engine::Preferences::Main().SetInt("LastLoadedBDataVersion", 24);
    GameData::StartPreloadingBalanceData();
    GameData::LoadLastOrLatestBalanceDataFromResources();
    EXPECT_EQ(Version(), 25);
}

TEST_F(GameDataTest, ASaveChangesItsVersionOnlyWhenThatCanBeLoaded) {
    Write(25, 25);
    Write(18, 18);
    GameMetaStateContext& meta = *contexts.gameMetaState;
    ASSERT_TRUE(LoadSpecificBalanceDataVersion(18));
    PersistCurrentlyLoadedContentVersion(contexts);
    SwitchToBalanceBVersion(contexts);
    EXPECT_EQ(meta.contentVersion().BdValue, 18) << "the experiment's file is missing";

    meta.ReplaceContentVersion(20);
    SwitchToLatestUncriticalContentVersion(contexts);
    EXPECT_EQ(meta.contentVersion().BdValue, 21);
    SwitchToLatestContentVersion(contexts);
    EXPECT_EQ(meta.contentVersion().BdValue, 25);
    meta.ReplaceContentVersion(-25);
    SwitchToLatestContentVersion(contexts);
    EXPECT_EQ(meta.contentVersion().BdValue, -25);

    meta.ReplaceContentVersion(22);
    SwitchToPersistedContentVersion(contexts);
    EXPECT_EQ(meta.contentVersion().BdValue, 25) << "moved to the latest version instead of being lost";
    std::filesystem::remove(engine::Resources::Folder() / "content/BalanceData25.json");
    meta.ReplaceContentVersion(22);
    EXPECT_THROW(SwitchToPersistedContentVersion(contexts), std::runtime_error);
}

TEST_F(GameDataTest, OldVersionsLackTheLastMaps) {
    const struct {
        int version, map;
        bool needsReset;
    } kCases[] = {{13, 4, true},  {14, 4, false}, {21, 5, true}, {-21, 5, true},
                  {22, 5, false}, {13, 3, false}, {13, 6, false}};
    for (const auto& [version, map, needsReset] : kCases) {
        data->DataVersion = version;
        const BalanceTools::Using hold(data);
        EXPECT_EQ(MapUnlockInfoData::DoesMapRequireResetToBecomeAvailable(contexts, map), needsReset)
            << version << " " << map;
    }
}

TEST_F(GameDataTest, OldSavesGiveBackCheapResearch) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    data->DataVersion = 19;
    data->Techtree.Data["Tech.Bookbinder"];
    const BalanceTools::Using hold(data);
    meta.CreateEntity()->AddSaveGameInfo({}, 241, "", false, false, "", {}, {}, {}, 0, false, {});
    GameMetaStateEntity* const tech = meta.CreateEntity();
    tech->AddTechStateInfo("Tech.Bookbinder", {});
    tech->AddLevel(10);

    meta.SetMapCampaignState({0, 0, 0, 0, 1});
    meta.SetPrestige(5e28);
    ApplyRebalanceIfApplicable(contexts);
    EXPECT_EQ(tech->level().Data, 6);
    meta.ReplacePrestige(5e26);
    ApplyRebalanceIfApplicable(contexts);
    EXPECT_EQ(tech->level().Data, 1);
    meta.ReplaceMapCampaignState({0, 0, 0, 1});
    ApplyRebalanceIfApplicable(contexts);
    EXPECT_FALSE(meta.GetEntityWithTechStateInfo("Tech.Bookbinder"));
}

}  // namespace
}  // namespace game
