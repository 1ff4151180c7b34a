/*
 * Checks how far a village reaches over trading posts, which cells there it can use, and when
 * links to distant buildings end. The tests on the small map ask the trade network functions
 * directly or run the one system that removes links. The last test plays a whole realm and
 * compares the grain that arrives in a granary with the flow in the economy result.
 */
#include "game/entities/CellStateTools.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/TradeNetworkTools.h"
#include "tests/game/Realm.h"
#include "tests/game/SmallMap.h"

namespace game {

// Declared outside the unnamed namespace, where it would be a different type.
class CheckRemoteVillageLinksValidSystem;

namespace {

using namespace TradeNetworkTools;
using enum BuildingType;
constexpr HexCoord kVillage{-3, 0}, kFarPost{3, 0}, kNearPost{0, 3};

class TradeNetworks : public SmallMap {
protected:
    TradeNetworks() {
        data->BuildingProductionBaseTable[Farm] = {{ResourceType::Grains, 1}};
        Activate();
        for (const HexCoord place : game.terrainData().Data.Points()) At(place).isPlayerOwned(true);
        Build(kVillage, VillageCenter);
    }
    GameEntity& Build(HexCoord place, BuildingType type) {
        At(place).ReplaceBuilding(type);
        At(place).ReplaceLevel(1);
        return At(place);
    }
    /// Paths may be remembered, so each question is asked of a world that is told of the change.
    int Posts() {
        contexts.cache->DestroyAllEntities();
        return GetReachableTradepostsAmount(contexts, kVillage);
    }
};

TEST_F(TradeNetworks, ReachEightStepsOverTheirOwnLandFromPostToPost) {
    Build(kFarPost, TradingPost);
    // Closes the straight way of six steps. The way over {0, 2} takes 5 + 3 = 8 steps; once that
    // cell is lost too, the way over {0, 3} takes 6 + 3 = 9.
    for (int y = -3; y <= 1; ++y) At({0, y}).isPlayerOwned(false);
    EXPECT_EQ(Posts(), 1) << "eight steps around what is not theirs";
    At({0, 2}).isPlayerOwned(false);
    EXPECT_EQ(Posts(), 0) << "nine steps";
    // The near post is six steps from the village and the far one three steps further. The count
    // begins anew at a post, so both are reached.
    Build(kNearPost, TradingPost);
    EXPECT_EQ(Posts(), 2) << "the near post passes the reach on";
    // Now column 0 has no cell of theirs left between -3 and 3, so neither post can be reached.
    At(kNearPost).isPlayerOwned(false);
    EXPECT_EQ(Posts(), 0);
}

TEST_F(TradeNetworks, TakeInWhatMovesGoodsBesideAPost) {
    const HexCoord post{0, 0}, other{2, -1}, between{1, 0};
    Build(post, TradingPost);
    Build(other, TradingPost);
    Build(between, Farm);
    Build({0, 1}, Settlement);
    Build({-1, 1}, FoodStore);
    Build({-1, 0}, Bridge);
    // Left out of the result because a village already affects it.
    CellStateTools::AddCellStateFlags(Build({0, -1}, Farm), CellStates::AffectedByVillage);
    Build({1, -1}, Farm).isPlayerOwned(false);
    // Two steps from the nearer post, so not beside one.
    Build({3, 0}, Farm);
    std::vector<HexCoord> cells = FindEligibleTradeRouteCells(contexts, kVillage);
    // The farm between the posts touches both and is listed once for each. The settlement is left
    // out although it is beside a post.
    EXPECT_THAT(cells, testing::UnorderedElementsAre(between, between, HexCoord{-1, 1}, HexCoord{-1, 0}));
}

TEST_F(TradeNetworks, LoseTheLinksOfWhatIsGone) {
    FreezableFeature systems("Links", contexts);
    systems.Add(MakeSystem<CheckRemoteVillageLinksValidSystem>({contexts, systems, false}));
    const HexCoord first{1, 0}, second{2, 0}, third{3, 0}, otherVillage{0, -3};
    Build(otherVillage, VillageCenter);
    for (const HexCoord place : {first, second, third}) Build(place, Farm).ReplaceGridPosition(kVillage);
    // Moves one of the three links to the other village, which gives the counts 2 and 1 below.
    At(third).ReplaceGridPosition(otherVillage);
    systems.Execute();
    const Links links = GetUtilizedRemoteBoostAmount(contexts, kVillage);
    EXPECT_EQ(links.toVillage, 2);
    EXPECT_EQ(links.elsewhere, 1);

    // A settlement can't keep the link that the farm had. The link goes when the system runs, not
    // when the building changes.
    Build(first, Settlement);
    systems.Execute();
    EXPECT_FALSE(At(first).hasGridPosition());
    EXPECT_TRUE(At(second).hasGridPosition());
    // Without its village centre the village loses the links that are left. The third farm belongs
    // to the other village and keeps its own.
    Build(kVillage, Farm);
    systems.Execute();
    EXPECT_FALSE(At(second).hasGridPosition());
    EXPECT_TRUE(At(third).hasGridPosition());
}

/// A farm far away feeds the granary of a village over two trading posts.
TEST(TradeRoutes, BringWhatFlows) {
    Realm realm;
    // The row starts seven cells before the castle, so step 7 is the castle itself and is skipped
    // in both loops.
    const HexCoord castle = GridEntityExt::GetCastlePos(*realm.contexts.game), start = castle + HexCoord{-7, 0};
    const auto build = [&](int step, BuildingType type) -> GameEntity& {
        const HexCoord place = start + HexCoord{step, 0};
        // Only asks for the building; it stands once the realm has played on.
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, 1, true);
        return realm.Cell(place);
    };
    for (int step = 0; step < 14; ++step) {
        if (start + HexCoord{step, 0} != castle) realm.Shape(start + HexCoord{step, 0}, TerrainType::Grassland);
    }
    realm.contexts.game->ReplaceTerrainData(realm.contexts.game->terrainData());  // the solver has a copy
    // From the village at step 12 it is 4 steps to the post at 8, and 7 more to the post at 1,
    // both within the reach of eight. Steps not listed become settlements.
    const OrderedMap<int, BuildingType> kinds{{0, Farm},        {1, TradingPost}, {8, TradingPost},
                                              {11, FoodStore}, {12, VillageCenter}};
    for (int step = 0; step < 14; ++step) {
        if (start + HexCoord{step, 0} != castle) build(step, kinds.ValueOr(step, Settlement));
    }
    // Lets the build events take effect before flags and the link are set on the buildings.
    realm.Play(1);
    GameEntity &farm = realm.Cell(start), &granary = realm.Cell(start + HexCoord{11, 0});
    CellStateTools::RemoveCellStateFlags(farm, CellStates::AffectedByVillage);
    CellStateTools::AddCellStateFlags(granary, CellStates::AffectedByVillage);
    // Links the farm to the village at step 12, far beyond its own surroundings.
    farm.ReplaceGridPosition(start + HexCoord{12, 0});
    // Gives solver and carts a minute to get going, so that the measurement starts with goods
    // already on their way.
    realm.Play(60, 0.05f);

    const double before = granary.resourceTable().Amount[ResourceType::Grains];
    realm.Play(120, 0.05f);
    const EconomyResult& result = *realm.contexts.resourceCollectors->resourceTransportEconomyResult().Data;
    const EconomyNetworkNode* node = result.WithoutBacklog.GetNode(start + HexCoord{11, 0});
    ASSERT_TRUE(node);
    const double flow = node->GetIngressForResource(ResourceType::Grains);
    // Without this, no flow and no delivery would agree and pass.
    EXPECT_GT(flow, 0);
    // Allows a tenth, as carts bring goods in loads: a flow of 0.5 means 60 in 120 seconds, give
    // or take 6.
    EXPECT_NEAR(granary.resourceTable().Amount[ResourceType::Grains] - before, flow * 120, flow * 12);
}

}  // namespace
}  // namespace game
