/*
 * Checks the walks over connected land and the rebuilding of the terrain grids. The flood fill
 * works in rings: seeding fills the current ring, marked entries expand into the next one, and a
 * swap makes that the current ring. Connectivity and orphaned tiles tell what removing a cell
 * would cut off. The grids are restored from the positions and terrains of the cells alone.
 */
#include "engine/base/Log.h"
#include "game/entities/CellStateTools.h"
#include "tests/game/SmallMap.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class TerrainToolsTests : public SmallMap {};

TEST_F(TerrainToolsTests, WaterIsCrossedOnlyAlongABridge) {
    constexpr HexCoord kWest{-1, 0}, kWater{0, 0}, kEast{1, 0}, kNorthEast{0, 1};
    Own({kWest, kWater, kEast, kNorthEast});
    At(kNorthEast).isPlayerOwned(false);
    SetTerrain(kWater, TerrainType::Water);
    // Water belongs to the set because it can be entered, but without a bridge the walk ends
    // there.
    EXPECT_THAT(TerrainTools::GetConnectedSet(game, kWest, HexCoord::Invalid), UnorderedElementsAre(kWest, kWater));

    At(kWater).AddBuilding(BuildingType::Bridge);
    At(kNorthEast).isPlayerOwned(true);
    EXPECT_THAT(TerrainTools::GetConnectedSet(game, kWest, HexCoord::Invalid),
                UnorderedElementsAre(kWest, kWater, kEast, kNorthEast));  // the last one from the east
    // The last argument shuts a place out. What remains beside the start is the water, whose
    // bridge does not point this way.
    EXPECT_THAT(TerrainTools::GetConnectedSet(game, kNorthEast, kEast), UnorderedElementsAre(kNorthEast));

    FloodfillState fill;
    TerrainTools::SeedFloodFill(game, kWest, fill);
    EXPECT_THAT(fill.FloodFillCurrent, ElementsAre(kWater));
    // The index refers to FloodFillCurrent. Marking comes before expanding, and the new ring can
    // be read as the current one only after the swap.
    TerrainTools::FloodFillMarkExpandFrom(0, fill);
    TerrainTools::ExpandFloodFillFromMarked(game, fill);
    TerrainTools::SwapFloodFill(fill);
    EXPECT_THAT(fill.FloodFillCurrent, ElementsAre(kEast));
    EXPECT_TRUE(fill.HasConnectorOnPathCurrent[0]);
    EXPECT_THAT(fill.Connectors, ElementsAre(kWater));
    EXPECT_THAT(fill.ConnectorDistance, ElementsAre(1));
}

TEST_F(TerrainToolsTests, AWalkKeepsToTheLandThatItMayEnter) {
    SetTerrain({1, 0}, TerrainType::Ocean);
    CellStateTools::AddCellStateFlags(At({0, 1}), CellStates::AffectedByVillage);
    Own({{-1, 1}});
    game.DestroyEntity(&At({0, -1}));  // a place outside of the map, but inside the grid
    const auto ringOf = [&](bool everywhere, bool villages) {
        FloodfillState fill;
        fill.IgnorePlayerOwnership = everywhere;
        fill.AllowNeutralVillageTiles = villages;
        // The six neighbours differ: {1, 0} is ocean, {0, 1} village land, {-1, 1} owned, {-1, 0}
        // shut out by the last argument, {0, -1} without a cell and {1, -1} plain land of nobody.
        // ElementsAre also fixes their order.
        TerrainTools::SeedFloodFill(game, {0, 0}, fill, std::array{HexCoord{-1, 0}});
        return fill.FloodFillCurrent;
    };
    EXPECT_THAT(ringOf(false, false), ElementsAre(HexCoord{-1, 1}));
    EXPECT_THAT(ringOf(false, true), ElementsAre(HexCoord{0, 1}, HexCoord{-1, 1}));
    // Ignoring ownership lets the village tile in as well, even though village tiles were not
    // asked for.
    EXPECT_THAT(ringOf(true, false), ElementsAre(HexCoord{0, 1}, HexCoord{-1, 1}, HexCoord{1, -1}));
}

TEST_F(TerrainToolsTests, RemovingALinkCutsLandOff) {
    Own({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {0, 1}});
    EXPECT_FALSE(TerrainTools::CheckConnectivity(game, At({1, 0})));
    EXPECT_TRUE(TerrainTools::CheckConnectivity(game, At({3, 0})));
    // Only the far side is reported; {0, 0} and {0, 1} still hold together.
    EXPECT_THAT(TerrainTools::GetOrphanedTilesOnDestroy(game, At({1, 0})),
                UnorderedElementsAre(HexCoord{2, 0}, HexCoord{3, 0}));

    SetTerrain({0, 0}, TerrainType::Mountain);
    SetTerrain({2, 0}, TerrainType::Water);
    At({0, 1}).isPlayerOwned(false);
    EXPECT_TRUE(TerrainTools::CheckConnectivity(game, At({1, 0}))) << "nothing around it could be crossed anyway";
}

TEST_F(TerrainToolsTests, TheGridsComeBackFromTheCells) {
    SetTerrain({2, 1}, TerrainType::Forest);
    // With a radius of 4 the place {9, 9} is off the grid, so this cell has to be reported and
    // left out.
    GameEntity* lost = game.CreateEntity();
    lost->AddPosition({9, 9, 0});
    lost->AddTerrain(TerrainType::Forest);
    // The radius is kept while the terrain data is emptied, so the forest checked below can only
    // come from its cell.
    game.ReplaceTerrainData({}, 4);
    game.RemoveTerrainEntityGrid();

    std::vector<std::string> errors;
    // The hook writes into errors, which is declared first and therefore outlives it.
    const engine::Subscription hook =
        engine::Log::Hook([&](const engine::Log::Entry& entry) { errors.push_back(entry.text); });
    TerrainTools::CreateTerrainGridsFromEntities(game);
    EXPECT_EQ((game.terrainData().Data[{2, 1}]), TerrainType::Forest);
    EXPECT_EQ(At({2, 1}).terrain().Type, TerrainType::Forest);
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_THAT(errors[0], testing::HasSubstr("invalid position setting up terrain grid: 9, 9"));

    for (const int radius : {0, -5, 1'000'000})
        EXPECT_THROW(TerrainTools::CreateStorage(radius), std::invalid_argument);
}

}  // namespace
}  // namespace game
