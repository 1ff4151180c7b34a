#include "game/content/BuildingCosts.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageTools.h"
#include "tests/game/SmallMap.h"

namespace game {
namespace {

using namespace VillageTools;
using testing::ElementsAre;

class VillageToolsTests : public SmallMap {
protected:
    static constexpr HexCoord kCenter{0, 0}, kNear{1, 0}, kFar{2, 0}, kAside{0, 2};

    void TakeIn(HexCoord place) {
        Own({place});
        CellStateTools::AddCellStateFlags(At(place), CellStates::AffectedByVillage);
    }
    bool IsFree(HexCoord place, bool ignoreTileCount = false) {
        return IsFreelyClaimableVillageTile(contexts, &At(place), ignoreTileCount);
    }
};

TEST_F(VillageToolsTests, AVillageOfThePlayerGrowsFromTileToTile) {
    At(kCenter).AddBuilding(BuildingType::VillageCenter);
    EXPECT_FALSE(IsFree(kNear, true)) << "it is neutral, and this is none of its buildings";
    Own({kCenter});
    At(kCenter).AddLevel(100);
    const int tiles = VillageCenterFreeTiles(contexts, &At(kCenter));
    ASSERT_GT(tiles, 1);

    EXPECT_TRUE(IsFree(kNear));
    EXPECT_FALSE(IsFree(kFar)) << "the tile between is not the village's";
    TakeIn(kNear);
    EXPECT_TRUE(IsFree(kFar));
    EXPECT_FALSE(IsFree(kNear)) << "it has it already";
    EXPECT_FALSE(IsFree({3, 0}));
    EXPECT_EQ(VillageCenterFreeTiles(contexts, &At(kCenter)), tiles - 1);
    TakeIn(kAside);
    EXPECT_THAT(GetVillageTiles(contexts, At(kCenter)), ElementsAre(kNear, kAside));
    EXPECT_EQ(VillageTilesUsed(contexts, At(kCenter)), 2);

    At(kFar).isHidden(true);
    EXPECT_FALSE(IsFree(kFar));
    EXPECT_FALSE(IsFreelyClaimableVillageTile(contexts, nullptr, true));
}

TEST_F(VillageToolsTests, ANeutralVillageOpensWithItsDeliveries) {
    data->MapCampaign.Maps.resize(1);
    data->MapCampaign.Maps[0].VillageId[kCenter] = 7;
    Activate();
    game.SetMapVersion(1, 0);
    GameEntity& center = At(kCenter);
    center.AddBuilding(BuildingType::VillageCenter);
    center.AddResourceTable({{ResourceType::Food, 100}, {ResourceType::Grains, 50}});
    EXPECT_EQ(NeutralVillageQuestTools::QuestPercentDone(contexts, center), 0) << "nothing is on record";

    GameMetaStateEntity& governor = *contexts.gameMetaState->CreateEntity();
    governor.AddTxProductId("Gov.F.Rnd.1");
    governor.AddTxSeed(0);
    governor.AddGovernorEphemeral(100, 0, 0, 7, 25);
    GovernorQuestState::I quest{.MapId = 0, .SlotId = 7, .Cost = {{ResourceType::Food, 500}}};
    contexts.gameMetaState->SetGovernorQuestState({quest}, 0);
    EXPECT_EQ(NeutralVillageQuestTools::QuestPercentDone(contexts, center), 0.5f);
    EXPECT_FALSE(IsFree(kCenter));
    center.resourceTable().Amount.AddResource(ResourceType::Food, 1000);
    EXPECT_TRUE(IsFree(kCenter));
}

}  // namespace
}  // namespace game
