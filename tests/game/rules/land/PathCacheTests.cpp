/*
 * Checks when remembered paths are kept and when a change to a cell makes them void. Path asks for
 * a way from the castle, and Version reads the counter that rises when ways may have changed. The
 * test changes a single cell between the castle and the goal, and compares the counter and the
 * answers before and after.
 */
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/rules/land/PathCacheExt.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

class PathCacheTests : public testing::Test {
protected:
    int Version() { return realm.contexts.cache->pathCacheVersion().Version; }
    HexPath Path(HexCoord to, PfOptions options = PfOptions::None) {
        return PathCacheExt::GetPath(realm.contexts, castle, to, {{}, options});
    }
    /// A free cell of the castle's land, owned.
    GameEntity& Land(HexCoord step) {
        GameEntity& cell = realm.Shape(castle + step, TerrainType::Grassland);
        cell.isPlayerOwned(true);
        return cell;
    }

    Realm realm;
    // Initialised from realm, so it has to be declared after it.
    const HexCoord castle = GridEntityExt::GetCastlePos(*realm.contexts.game);
};

TEST_F(PathCacheTests, AnswersAreKeptUntilWaysChange) {
    Land({1, 0});
    const HexPath path = Path(castle + HexCoord{2, 0});
    ASSERT_TRUE(path);
    EXPECT_EQ(Path(castle + HexCoord{2, 0}), path);
    // The options are part of the question, so an answer found under others is not handed out,
    // even for a way of two steps.
    EXPECT_NE(Path(castle + HexCoord{2, 0}, PfOptions::UnlimitedPathLength), path) << "another question";

    const auto changes = [&](const auto& change) {
        const int before = Version();
        change();
        return Version() - before;
    };
    GameEntity& cell = Land({1, 0});
    EXPECT_EQ(changes([&] { cell.ReplaceBuilding(BuildingType::Farm); }), 0);
    EXPECT_EQ(changes([&] { CellStateTools::AddCellStateFlags(cell, CellStates::AffectedByVillage); }), 0);
    // This path was fetched before the second call of Land, so shaping the cell to what it already
    // was must not void it either.
    EXPECT_EQ(Path(castle + HexCoord{2, 0}), path);

    // From here on the cell is village land without an owner, which only AllowVillageTiles lets a
    // path cross.
    EXPECT_EQ(changes([&] { cell.isPlayerOwned(false); }), 1);
    EXPECT_FALSE(Path(castle + HexCoord{2, 0}));
    EXPECT_TRUE(Path(castle + HexCoord{2, 0}, PfOptions::AllowVillageTiles));
    EXPECT_EQ(changes([&] { CellStateTools::RemoveCellStateFlags(cell, CellStates::AffectedByVillage); }), 1);
    EXPECT_FALSE(Path(castle + HexCoord{2, 0}, PfOptions::AllowVillageTiles));
    EXPECT_GE(changes([&] { cell.ReplaceBuilding(BuildingType::TradingPost); }), 1);
    // Trading posts affect the length of routes, so removing one counts as a change just like
    // placing it, whereas the farm above did not.
    EXPECT_GE(changes([&] { cell.ReplaceBuilding(BuildingType::Farm); }), 1);
    EXPECT_EQ(path->size(), 3u) << "who holds a path keeps it";
}

}  // namespace
}  // namespace game
