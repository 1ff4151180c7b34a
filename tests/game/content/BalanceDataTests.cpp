#include <gmock/gmock.h>

#include "game/content/BalanceTools.h"
#include "game/lib/StringSerializationApi.h"
#include "tests/game/Content.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace game {
namespace {

using enum BuildingType;

/// Everything that a set cannot do without, and a little of the rest.
constexpr const char* kData = R"({
"BuildCostBaseTable":{
    "Farm":[{"LevelEntries":[{"BaseCost":3.0,"StartLevel":50},{"BaseCost":1.0,"StartLevel":1}],"$version":"2"}],
    "Bridge":[{"BaseCost":7.0,"StartLevel":1,"$version":"1"}]},
"BuildingProductionBaseTable":{"Farm":{"R":[{"T":"Grains","V":2.0}],"$version":"1"},"Bridge":{"R":[],"$version":"1"}},
"ResourceConverterTable":{"Kiln":{"ConsumptionPerSecond":{"R":[{"T":"Logs","V":1.0},{"T":"Clay","V":1.0}]}}},
"ResourceValueForCategoryTable":{
    "Food":{"R":[{"T":"Food","V":1.0},{"T":"Grains","V":3.0},{"T":"Fish","V":2.0}]},
    "Wood":{"R":[{"T":"Wood","V":1.0}]},
    "Science":{"R":[{"T":"Science","V":1.0},{"T":"Oil","V":9.0},{"T":"Resin","V":5.0}]}},
"DataVersion":22,
"ItemDefinitions":{
    "Cof.Food.1":{"Id":"Cof.Food.1","GemPrice":20,"Factor":60.0,"Resource":"Food","$type":"Code.ContentData.ItemInfoCoffer"}},
"DailyRewardData":[{"G":1,"B":2,"GC":3,"BC":4}],
"Techtree":{"Data":{
    "Tech.Farm":{"Type":"Generator","Building":"Farm","LevelUnlock":[10],"$version":"1"},
    "Tech.Granary":{"Type":"Adjacency","Building":"Farm","LevelUnlock":[20]}}},
"GovTraits":{"b":{"Min":1.04,"Max":2.34,"Tf":["Forest"]},"a":{},"c":{}}})";

std::shared_ptr<BalanceData> Read(const std::string& text = kData) {
    return std::make_shared<BalanceData>(StringSerializationApi::Deserialize<BalanceData>(text));
}

/// The main thread's set is put back, whatever the test activates.
class Activation : public testing::Test {
    BalanceTools::Using before_{BalanceTools::Share()};
};

TEST_F(Activation, CompletesTheTables) {
    int version = 0;
    const auto listening = BalanceTools::BalanceDataChanged.Subscribe([&](int now) { version = now; });
    ASSERT_TRUE(BalanceTools::Activate(Read(), 22, 24));
    const BalanceData& data = BalanceTools::Data();
    EXPECT_EQ(version, 24);
    EXPECT_EQ(data.DataVersion, 24);
    EXPECT_EQ(data.TraitRerollMax, 80);

    EXPECT_EQ(data.BuildCostBaseTable.at(Farm)[0].AbsoluteStartLevel(), 1);
    EXPECT_EQ(data.BuildCostBaseTable.at(BridgeSouthWestNorthEast)[0].LevelEntries[0].BaseCost, 7);
    EXPECT_FALSE(data.BuildCostBaseTable.contains(TunnelSouthEastNorthWest));
    EXPECT_EQ(data.ResourceValueForCategoryTable.at(ResourceType::Science)[ResourceType::Oil], 5);
    EXPECT_EQ(data.ProducedResourceCache.at(Farm), ResourceType::Grains);
    EXPECT_EQ(data.ProducedResourceCache.at(Bridge), ResourceType::Count);
    EXPECT_THAT(data.CollectedResources.at(FoodStore),
                ElementsAre(ResourceType::Food, ResourceType::Grains, ResourceType::Fish));
    EXPECT_THAT(data.CollectedResources.at(Kiln), ElementsAre(ResourceType::Logs, ResourceType::Clay));
    EXPECT_EQ(data.MaxLevelLimitedByTechCache.at(Farm), "Tech.Granary");
    EXPECT_EQ(data.ResourceTypeValueRank.at(ResourceType::Grains), 2);
    EXPECT_EQ(data.GetStableTraitIdIndex("c"), 2);

    const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(data.ItemDefinitions.at("Cof.Food.1").get());
    ASSERT_TRUE(coffer);
    EXPECT_EQ(coffer->Factor, 60);
    EXPECT_EQ(data.DailyRewardData[0].GreenChests, 3);
    EXPECT_FLOAT_EQ(data.GovernorTraits.at("b").GetMin(), 1.1f);
    EXPECT_FLOAT_EQ(data.GovernorTraits.at("b").GetMax(), 2.3f);
}

TEST_F(Activation, LeavesTheActiveSetWhenTheNewOneIsNoGood) {
    const GameContent content;
    const BalanceData* before = &BalanceTools::Data();
    EXPECT_FALSE(BalanceTools::Activate(Read(), 23, 23));
    const auto replaced = [](std::string text, std::string_view from, std::string_view to) {
        return text.replace(text.find(from), from.size(), to);
    };
    EXPECT_FALSE(BalanceTools::Activate(Read(replaced(kData, "DailyRewardData", "-")), 22, 22));
    EXPECT_THAT([&] { Read(replaced(kData, "Techtree", "-")); },
                ThrowsMessage<engine::JsonError>(HasSubstr("Techtree")));
    EXPECT_THAT([&] { BalanceTools::Activate(Read(replaced(kData, "\"Wood\":", "\"Clay\":")), 22, 22); },
                ThrowsMessage<std::runtime_error>(HasSubstr("Wood")));
    EXPECT_EQ(&BalanceTools::Data(), before);
}

TEST_F(Activation, ExperimentsChangeASetBeforeAndAfterItsActivation) {
    const auto experiment =
        BalanceTools::BalanceDataPreparing.Subscribe([](BalanceData& data) { data.MinPrestigeForCastleLevel7 = 15; });
    BalanceTools::Activate(Read(), 22, 22);
    EXPECT_EQ(BalanceTools::Data().MinPrestigeForCastleLevel7, 15);

    const auto ofAnotherThread = BalanceTools::Share();
    BalanceTools::ChangeActive([](BalanceData& data) { data.MinPrestigeForCastleLevel7 = 0; });
    EXPECT_EQ(BalanceTools::Data().MinPrestigeForCastleLevel7, 0);
    EXPECT_EQ(ofAnotherThread->MinPrestigeForCastleLevel7, 15);
}

TEST_F(Activation, CastleUnlocksFollowTheVersion) {
    using namespace CastleUnlocks;
    auto data = Read();
    data->CastleRadiusIncreaseLevels = {25, 40};
    auto older = std::make_shared<BalanceData>(*data);
    BalanceTools::Activate(older, 22, 14);
    const size_t before = Unlocks().size();
    EXPECT_EQ(LastUnlockLevel(), 21);
    EXPECT_EQ(GetLastUnlockLevel(1), -1);
    EXPECT_EQ(GetLastUnlockLevel(30), 21);

    BalanceTools::Activate(data, 22, 15);
    EXPECT_EQ(Unlocks().size(), before + 2);
    EXPECT_EQ(LastUnlockLevel(), 100);
    EXPECT_EQ(GetLastUnlockLevel(30), 25);
    EXPECT_EQ(GetLevelForBuildingUnlock(University), 15);
    EXPECT_EQ(GetLevelForBuildingUnlock(Farm), -1);
    EXPECT_EQ(GetLevelForTerrainUnlock(TerrainType::Forest), 3);
    EXPECT_EQ(GetRoyalEdictFromCastleCount(12), 3);
}

}  // namespace
}  // namespace game
