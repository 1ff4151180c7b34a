#include "game/content/Advancement.h"
#include "game/content/Production.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum ResourceType;
using testing::ElementsAre;

/// A university of the player beside the castle. Each technology's first two levels are bought with what a test brings.
class University : public testing::Test {
protected:
    static constexpr HexCoord kPlace{1, 0};

    University() {
        realm.Shape(kPlace, TerrainType::Grassland);
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::University, kPlace, 1, true);
        realm.PlayFrames(3);
    }
    double Cost(const char* tech, int level) { return BalanceTools::GetResearchCost(tech, level)[Science]; }
    void Bring(double amount, ResourceType type = Science) {
        GameEntity& cell = realm.Cell(kPlace);
        cell.resourceTable().Amount.AddResource(type, amount);
        cell.ReplaceResourceTable(cell.resourceTable());
    }
    double Left() { return realm.Cell(kPlace).resourceTable().Amount[Science]; }
    GameMetaStateEntity& State(const char* tech) {
        return *realm.contexts.gameMetaState->GetEntityWithTechStateInfo(tech);
    }

    Realm realm;
};

TEST_F(University, PaysLevelAfterLevel) {
    constexpr const char* kTech = "Tech.Sawmill";
    const double first = Cost(kTech, 1), second = Cost(kTech, 2);
    Bring(10);
    EXPECT_EQ(Left(), 10) << "nothing is researched";
    TechStateTools::StartResearch(realm.contexts, kTech);
    Bring(first / 2);
    EXPECT_EQ(Left(), 0);
    EXPECT_EQ(State(kTech).techStateInfo().Paid[Science], first / 2 + 10);
    Bring(first + second);
    EXPECT_EQ(State(kTech).level().Data, 2);
    EXPECT_EQ(Left(), 0) << "the rest goes into the third level";
    EXPECT_NEAR(State(kTech).techStateInfo().Paid[Science], first / 2 + 10, 1e-6 * second);
    EXPECT_THAT(realm.contexts.gameMetaState->techResearchFinishedQueue().Data.at(kTech), ElementsAre(1, 2));
    EXPECT_TRUE(ContentUnlockTools::IsUnlocked(*realm.contexts.gameMetaState, BuildingType::Sawmill));

    State(kTech).techStateInfo().Paid.Clear();
    Bring(1, Papyrus);
    EXPECT_EQ(State(kTech).techStateInfo().Paid[Science], BalanceTools::ResourceValue(Papyrus));
}

TEST_F(University, LandOpensOneLevelAtATime) {
    constexpr const char* kTech = "Tech.WaterSettlement";
    TechStateTools::StartResearch(realm.contexts, kTech);
    Bring(Cost(kTech, 1) + Cost(kTech, 2) + Cost(kTech, 3));
    EXPECT_EQ(State(kTech).level().Data, 1);
    Bring(1);
    EXPECT_EQ(State(kTech).level().Data, 2);
}

TEST_F(University, ATechnologyEndsWithItsLastLevel) {
    constexpr const char* kTech = "Tech.Sawmill";
    const int last = TechStateTools::GetMaxLevel(kTech);
    TechStateTools::StartResearch(realm.contexts, kTech);
    State(kTech).ReplaceLevel(last - 1);
    Bring(Cost(kTech, last) * 2);
    EXPECT_EQ(State(kTech).level().Data, last);
    EXPECT_GT(Left(), 0);
    EXPECT_FALSE(TechStateTools::IsTechResearchActive(*realm.contexts.gameMetaState));

    TechStateTools::StartResearch(realm.contexts, kTech);
    Bring(1);
    EXPECT_FALSE(TechStateTools::IsTechResearchActive(*realm.contexts.gameMetaState));
}

TEST_F(University, ScienceWaitsWhileThePlayerIsAway) {
    TechStateTools::StartResearch(realm.contexts, "Tech.Sawmill");
    GameEventsEntity* const leap = realm.contexts.gameEvents->CreateEntity();
    leap->AddTimeLeapEvent(100, false, {});
    Bring(5);
    EXPECT_EQ(Left(), 5);
    realm.contexts.gameEvents->DestroyEntity(leap);
    Bring(1);
    EXPECT_EQ(State("Tech.Sawmill").techStateInfo().Paid[Science], 6);
}

}  // namespace
}  // namespace game
