/*
 * Fills a SelectedGridCellBuildInfo by hand and compares the cost and gain texts that UpgradeTexts
 * makes from it together with the realm. The Cost and Gain helpers pass their result through
 * Plain, so the expected strings hold no sprite tags. Within a test the same info is changed step
 * by step, so a later expectation also rests on fields set earlier.
 */
#include "game/entities/ViewModelContext.h"
#include "game/screens/building/UpgradeTexts.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using enum BuildingType;
using State = IsBuildCommandExecutable_State;

/// What the upgrade button says. Signs of goods are left out.
class UpgradeTextsTests : public engine::InterfaceFixture {
protected:
    static std::string Plain(std::string text) {
        // The search restarts from the front after each cut. Size and style tags stay, since the
        // tests compare them.
        for (size_t begin; (begin = text.find("<sprite")) != std::string::npos;)
            text.erase(begin, text.find('>', begin) - begin + 1);
        return text;
    }
    std::string Cost(const SelectedGridCellBuildInfo& info) { return Plain(UpgradeTexts::Cost(realm.contexts, info)); }
    std::string Gain(const SelectedGridCellBuildInfo& info) {
        return Plain(UpgradeTexts::Gain(realm.contexts, realm.Castle(), info));
    }

    Realm realm;
};

TEST_F(UpgradeTextsTests, CostsMarkWhatIsMissing) {
    SelectedGridCellBuildInfo info;
    info.Type = Farm;
    // 99.99 of 100 food passes as enough, while 6.98 of 7 science is marked as missing. Wood costs
    // 0 and is left out.
    info.BuildCost = ResourceList({{ResourceType::Food, 100}, {ResourceType::Wood, 0}, {ResourceType::Science, 7}});
    info.ResourcesAvailable = ResourceList({{ResourceType::Food, 99.99}, {ResourceType::Science, 6.98}});
    EXPECT_EQ(Cost(info), "<size=+1>100    <style=missingresource>7</style></size>");
    // 125 seconds are 2 * 60 + 5, hence 02m 05s. The brackets are empty because Plain removed the
    // sign of science.
    info.Eta = 125;
    info.EtaReason = ResourceType::Science;
    EXPECT_THAT(Cost(info), EndsWith("</size>\n<size=-1>ETA: 02m 05s ()</size>"));

    // A new player learns where wood comes from.
    info.BuildCost = ResourceList({{ResourceType::Wood, 50}});
    EXPECT_THAT(Cost(info), Not(HasSubstr("Woodcutter")));
    info.Type = FoodStore;
    EXPECT_THAT(Cost(info), HasSubstr("50<br>(Get more  from Woodcutter)</style>"));
    // The hint needs both a fitting building and few resets: the farm did not get it, and five
    // resets end it.
    realm.contexts.gameMetaState->ReplaceResets(5);
    EXPECT_THAT(Cost(info), Not(HasSubstr("Woodcutter")));
}

TEST_F(UpgradeTextsTests, CostsSayWhatTheHighestLevelWaitsFor) {
    SelectedGridCellBuildInfo info;
    info.State = State::MaxLevelReached;
    info.Type = TradingPost;
    EXPECT_EQ(Cost(info), "No upgrades needed");
    info.Type = Farm;
    EXPECT_THAT(Cost(info), HasSubstr("Research Required"));
    info.Type = Castle;
    // The castle asks for 35 here and the player has a prestige of 30, so the number is marked as
    // missing.
    info.Level = 9;
    realm.contexts.gameMetaState->ReplacePrestige(30);
    EXPECT_EQ(Cost(info), "<style=missingresource> 35</style>");
    info.Level = 100;
    EXPECT_EQ(Cost(info), "MAX\n(for now)");
}

TEST_F(UpgradeTextsTests, GainsNameTheNextTierOrTheDifference) {
    SelectedGridCellBuildInfo info;
    info.Amount = 1;
    info.Level = 8;
    info.NextLevel = 9;
    info.NextBoostLevel = 10;
    info.TransportCapacityOld = 10;
    info.TransportCapacityNew = 15;
    const auto gainOf = [&](BuildingType type) {
        info.Type = type;
        return Gain(info);
    };
    EXPECT_EQ(gainOf(FoodStore), "+5/s");
    EXPECT_EQ(gainOf(Bridge), "5/s");
    EXPECT_EQ(gainOf(University), "x1.5 (+5/s)");
    // Level 10 is also NextBoostLevel, so stores and bridges now name a factor instead of 15 - 10
    // = 5. The university keeps 15 / 10 = 1.5.
    info.Level = 9;
    info.NextLevel = 10;
    EXPECT_EQ(gainOf(FoodStore), "x4!");
    EXPECT_EQ(gainOf(Bridge), "x2!");
    EXPECT_EQ(gainOf(Farm), "Production x2");
    EXPECT_EQ(gainOf(University), "x1.5 (+5/s)");
    // With an amount of 10 the store returns to the plain difference, though the levels are
    // unchanged.
    info.Amount = 10;
    EXPECT_EQ(gainOf(FoodStore), "+5/s");
    EXPECT_EQ(gainOf(Settlement), "");
}

}  // namespace
}  // namespace game
