#include <limits>

#include "game/entities/GameMetaStateContext.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace TechStateTools;
using testing::ElementsAre;

class Research : public Rules {
protected:
    Research() {
        auto& tree = data->Techtree.Data;
        tree["Tech.Kiln"] = {.Type = TechType::Refinery, .Building = BuildingType::Kiln, .LevelUnlock = {10, 20}};
        tree["Tech.Kiln.Later"] = {.Type = TechType::Generator, .Building = BuildingType::Kiln, .Tier = 3};
        tree["Tech.BridgeBuilding"] = {
            .Type = TechType::Connector, .Building = BuildingType::Bridge, .Prereq = {"Tech.Kiln"}, .PrereqLvl = {2}};
        tree["Tech.Castle"] = {.Type = TechType::Infrastructure,
                               .Building = BuildingType::Castle,
                               .AmountUnlock = {1, 1, 2, 2, 3},
                               .LevelUnlock = {21}};
        tree["Tech.ForestSettlement"] = {
            .Type = TechType::TileUnlock, .Terrain = TerrainType::Forest, .AmountUnlock = {2, 5}};
        tree["Near"] = {.Type = TechType::Adjacency, .Building = BuildingType::Farm, .Tier = 6};
        Activate();
        contexts.gameMetaState->SetContentLockState({}, {});
    }
    bool IsOpen(BuildingType type) { return ContentUnlockTools::IsUnlocked(*contexts.gameMetaState, type); }
};

TEST_F(Research, OneTechnologyIsActiveAtATime) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    StartResearch(contexts, "Tech.Kiln");
    GameMetaStateEntity* const kiln = GetActiveResearch(meta);
    kiln->techStateInfo().Paid.SetResource(ResourceType::Science, 5);
    StartResearch(contexts, "Tech.Castle");
    EXPECT_TRUE(IsActiveResearch(meta, "Tech.Castle"));
    EXPECT_EQ(meta.techResearchLastActive().Id, "Tech.Castle");
    EXPECT_EQ(kiln->techStateInfo().Paid[ResourceType::Science], 5);

    EXPECT_FALSE(UnlockTechImmediate(contexts, "Tech.Kiln")) << "begun already";
    EXPECT_FALSE(IsUnlocked(contexts, "Tech.Kiln", false));
    PauseResearch(contexts);
    EXPECT_FALSE(IsTechResearchActive(meta));
    ResetTech(contexts, "Tech.Kiln");
    EXPECT_EQ(GetCurrentLevel(contexts, "Tech.Kiln"), 0);
}

TEST_F(Research, LevelsUnlockContentAndRaiseLimits) {
    EXPECT_EQ(GetCurrentBuildingMaxLevel(contexts, BuildingType::Farm), std::numeric_limits<int>::max());
    EXPECT_EQ(GetCurrentBuildingMaxLevel(contexts, BuildingType::Kiln), 0);
    EXPECT_EQ(GetCurrentBuildingMaxLevel(contexts, BuildingType::Castle), CastleUnlocks::LastUnlockLevel());
    EXPECT_TRUE(HasMissingDependencies(contexts, "Tech.BridgeBuilding"));
    UnlockTechImmediate(contexts, "Tech.Kiln");
    EXPECT_TRUE(IsOpen(BuildingType::Kiln));
    EXPECT_TRUE(HasMissingDependencies(contexts, "Tech.BridgeBuilding"));
    UnlockOrLevelupTechImmediate(contexts, "Tech.Kiln");
    EXPECT_EQ(GetCurrentBuildingMaxLevel(contexts, BuildingType::Kiln), 20);
    EXPECT_FALSE(HasMissingDependencies(contexts, "Tech.BridgeBuilding"));

    UnlockTechImmediate(contexts, "Tech.BridgeBuilding");
    EXPECT_TRUE(IsOpen(BuildingType::BridgeSouthWestNorthEast));
    const int kLengths[][2] = {{29, 1}, {30, 2}, {75, 2}, {76, 3}};
    for (const auto& [level, length] : kLengths) {
        contexts.gameMetaState->GetEntityWithTechStateInfo("Tech.BridgeBuilding")->ReplaceLevel(level);
        EXPECT_EQ(GetMaxConnectorLength(contexts, BuildingType::BridgeSouthEastNorthWest), length) << level;
    }
    EXPECT_EQ(GetMaxConnectorLength(contexts, BuildingType::Tunnel), 0);
    EXPECT_EQ(GetCastleSlotUnlockLevels(), std::pair(2, 4));

    UnlockTechImmediate(contexts, "Tech.ForestSettlement");
    EXPECT_EQ(GetFreeLand(contexts, TerrainType::Forest), 2);
    EXPECT_EQ(GetFreeLand(contexts, TerrainType::Ocean), 0);
}

TEST_F(Research, SearchesFollowTheFile) {
    EXPECT_EQ(FindTechIdForBuilding(BuildingType::Kiln), "Tech.Kiln");
    EXPECT_EQ(FindTechIdForTerrain(TerrainType::Forest), "Tech.ForestSettlement");
    EXPECT_EQ(FindTechIdForBuilding(BuildingType::Farm), "") << "neighbours unlock nothing";
    EXPECT_EQ(GetBuildingTechTier(BuildingType::Farm), -1);
    EXPECT_TRUE(IsNotImplementedYet(contexts, "Near"));
}

TEST_F(Research, FinishedLevelsWaitForThePlayer) {
    RecordResearchFinished(contexts, "Tech.Kiln", 3);
    RecordResearchFinished(contexts, "Tech.Kiln", 4);
    EXPECT_THAT(contexts.gameMetaState->techResearchFinishedQueue().Data.at("Tech.Kiln"), ElementsAre(3, 4));
    ClearResearchFinishedQueue(contexts);
    EXPECT_FALSE(HasFinishedResearchInQueue(contexts));
}

TEST_F(Research, ExperimentsCountAsTheVersionOfTheirSize) {
    data->DataVersion = -10;
    EXPECT_TRUE(IsBuildingNotImplementedYet(BuildingType::Kiln));
    EXPECT_FALSE(IsBuildingNotImplementedYet(BuildingType::FishermanHut));
    EXPECT_TRUE(IsBuildingNotImplementedYet(BuildingType::Tavern));
}

}  // namespace
}  // namespace game
