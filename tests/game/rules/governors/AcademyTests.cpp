/*
 * Follows a governor in an academy, from the goods delivered there to the levels he gains. A
 * delivery changes the academy's resource table, and the training reacts within that change: it
 * moves the goods to the governor's own table and raises his level when they suffice. No frame has
 * to be played after a delivery. Pausing, the highest level, a missing governor and a running time
 * leap stop this flow.
 */
#include "game/content/Advancement.h"
#include "game/content/Production.h"
#include "game/rules/governors/GovernorTools.h"
#include "tests/game/Realm.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

using enum ResourceType;

/// An academy beside the castle, where a governor of the first level learns from food.
class Academy : public testing::Test {
protected:
    static constexpr HexCoord kPlace{1, 0};

    Academy() {
        realm.Shape(kPlace, TerrainType::Grassland);
        // The academy is built by the game itself through an event, which takes a few frames.
        // Training can start only after them.
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Academy, kPlace, 1, true);
        realm.PlayFrames(3);
        GovernorTools::StartTraining(realm.contexts, governor, academy);
    }
    static double Cost(int level) { return BalanceTools::GovernorLevelupCost(GovernorClass::Food, level)[Food]; }
    void Bring(double amount, ResourceType type = Food) {
        academy.resourceTable().Amount.AddResource(type, amount);
        // Adding to the table in place tells nobody. Replacing it with itself raises the change
        // that the training listens to.
        academy.ReplaceResourceTable(academy.resourceTable());
    }
    double Left() { return academy.resourceTable().Amount[Food]; }
    double Paid() { return governor.resourceTable().Amount[Food]; }
    bool IsActive() { return GovernorTools::IsTrainingActive(&academy); }

    Realm realm;
    GameEntity& academy = realm.Cell(kPlace);
    GameMetaStateEntity& governor =
        AddGovernor(*realm.contexts.gameMetaState, {{"Trt.FGG.FoodProd"}, {"Trt.FGG.Grower"}});
};

TEST_F(Academy, TeachesLevelAfterLevel) {
    ASSERT_EQ(GovernorTools::GetGovernorInTraining(realm.contexts, academy), &governor);
    // Half the price of level 2 is paid here. With the 10 left lying during the pause and the
    // later delivery, levels 2 and 3 are bought, and half of Cost(2) plus 10 remains on the
    // governor's account.
    Bring(Cost(2) / 2);
    EXPECT_EQ(GovernorTools::GetLevelupTrainingProgress(&governor), 0.5f);
    GovernorTools::PauseTraining(realm.contexts, academy);
    Bring(10);
    EXPECT_EQ(Left(), 10) << "it rests";
    GovernorTools::StartTraining(realm.contexts, governor, academy);
    Bring(Cost(2) + Cost(3));
    EXPECT_EQ(governor.level().Data, 3);
    EXPECT_NEAR(Paid(), Cost(2) / 2 + 10, 1);
    EXPECT_EQ(Left(), 0);

    const double before = Paid();
    Bring(1000, Grains);
    // Other goods are converted into food by their value, so nothing but food is on the account.
    EXPECT_DOUBLE_EQ(Paid(), before + 1000 * BalanceTools::ResourceValue(Grains));
}

TEST_F(Academy, EndsWithTheHighestLevelOrWithoutAGovernor) {
    // A level above the maximum can come from a save made with other content. It must end the
    // training like the maximum itself and must not be lowered.
    for (const int level : {BalanceTools::GovernorMaxLevel(), BalanceTools::GovernorMaxLevel() + 5}) {
        governor.ReplaceLevel(level);
        GovernorTools::StartTraining(realm.contexts, governor, academy);
        // Clears in place, without a change event, so that exactly the 100 delivered next can be
        // found again.
        academy.resourceTable().Amount.Clear();
        Bring(100);
        EXPECT_FALSE(IsActive());
        EXPECT_EQ(Left(), 100);
        EXPECT_EQ(governor.level().Data, level);
    }
    GameMetaStateEntity& other = AddGovernor(*realm.contexts.gameMetaState, {{"A"}, {"B"}}, "Gov.S.Rnd.1");
    GovernorTools::StartTraining(realm.contexts, other, academy);
    // An academy teaches one governor at a time, so starting with another sends the first away.
    // What it consumes follows the new one's class.
    EXPECT_FALSE(governor.hasGridPosition());
    EXPECT_EQ(academy.resourceConsumer().AmountPerSecond[Science], 1);
    GovernorTools::DeployGovernor(realm.contexts, other, realm.Castle(), 0);
    // Sending the governor to the castle does not stop the academy at once. The next delivery
    // finds nobody to teach and ends the training.
    EXPECT_TRUE(IsActive());
    Bring(1);
    EXPECT_FALSE(IsActive());
}

TEST_F(Academy, WaitsWhileThePlayerIsAway) {
    GameEventsEntity* const leap = realm.contexts.gameEvents->CreateEntity();
    leap->AddTimeLeapEvent(100, false, {});
    Bring(5);
    // While the leap event exists, deliveries pile up untouched. The first one after it takes the
    // whole pile, 5 + 1 = 6.
    EXPECT_EQ(Left(), 5);
    realm.contexts.gameEvents->DestroyEntity(leap);
    Bring(1);
    EXPECT_EQ(Paid(), 6);
}

}  // namespace
}  // namespace game
