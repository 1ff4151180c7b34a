#include "game/content/TimedBoosts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/building/LevelTierBoostText.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using LevelTierBoosts::GetLevelTierBoostText;

class Boosts : public Rules {
protected:
    void AddBooster(const char* id, float multiplier) {
        auto booster = std::make_shared<TimedBoosts::TimedBoostInfo>();
        booster->Id = id;
        booster->Type = ResourceUpgradeType::MP;
        booster->Multiplier = multiplier;
        booster->Duration = 3600;
        data->ItemDefinitions[id] = booster;
    }
};

TEST_F(Boosts, BoostersFollowTheContent) {
    AddBooster("Tb.Test.1", 2);
    AddBooster("Tb.Test.2", 2);
    Activate();
    const TimedBoosts::BoostInfo* booster = TimedBoosts::GetBoostInfo("Tb.Test.1");
    ASSERT_TRUE(booster);
    EXPECT_EQ(booster->ProductionMultiplier, 2);
    EXPECT_EQ(booster->Resources, ResourceType::Wood);
    EXPECT_EQ(booster->ActiveTime, 3600);

    data = std::make_shared<BalanceData>(*data);
    data->ItemDefinitions.clear();
    AddBooster("Tb.Test.1", 5);
    Activate();
    EXPECT_EQ(TimedBoosts::GetBoostInfo("Tb.Test.1")->ProductionMultiplier, 5);
    EXPECT_TRUE(TimedBoosts::GetBoostInfo("Tb.Test.2")) << "it may still run";
    EXPECT_FALSE(TimedBoosts::GetBoostInfo("ProductionBoostShort"));
}

TEST_F(Boosts, TheCastleUnlocksThem) {
    Activate();
    EXPECT_EQ(TimedBoosts::GetBoostInfo("ProductionBoostLong1")->MinimumCastleLevelToUnlock, 5);
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::Castle, 5), "Edict: production x1.5");
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::Castle, 9), "Edict: transport x1.5");
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::Castle, 3), "Forest");
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::Castle, 30), "???");
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::Farm, 25), "Production x2");
    EXPECT_EQ(GetLevelTierBoostText(BuildingType::FoodStore, 10), "Capacity x4");
    EXPECT_EQ(CastleUnlocks::PopupText(*CastleUnlocks::GetUnlockAtLevel(2)),
              "You can now build <color=green>Food Stores</color>.");

    contexts.gameMetaState->SetContentLockState({}, {});
    CastleUnlocks::ProcessCastleUnlocks(contexts, 4);
    using ContentUnlockTools::IsUnlocked;
    EXPECT_TRUE(IsUnlocked(*contexts.gameMetaState, BuildingType::Woodcutter));
    EXPECT_TRUE(IsUnlocked(*contexts.gameMetaState, TerrainType::Forest));
    EXPECT_FALSE(IsUnlocked(*contexts.gameMetaState, BuildingType::Stockpile));
}

}  // namespace
}  // namespace game
