/*
 * Checks the path search on a small map: its step limit, the land it may cross, bridges and
 * trading posts. Steps reduces a path to its length, which suits the single rules. The last test
 * compares whole paths on random maps with those of FindSlowly, a plain search that has to break
 * ties in the same way.
 */
#include <random>

#include "game/entities/CellStateTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/land/PathCacheExt.h"
#include "tests/game/SmallMap.h"

namespace game {
namespace {

using enum PfOptions;
using testing::ElementsAre;

PathBlacklistAndOptions With(PfOptions options, std::vector<HexCoord> blacklist = {}) {
    return {std::move(blacklist), options};
}

class PathFinderTests : public SmallMap {
protected:
    void OwnAll() {
        for (const HexCoord place : game.terrainEntityGrid().Grid.Points()) At(place).isPlayerOwned(true);
    }
    /// Steps from start to goal; -1 without a way.
    int Steps(HexCoord start, HexCoord goal, const PathBlacklistAndOptions& options = {}) {
        // A path holds both its ends, so a way from a cell to itself has one entry and gives 0
        // steps.
        const HexPath path = PathFinder(game).Find(start, goal, options);
        return path ? static_cast<int>(path->size()) - 1 : -1;
    }
};

TEST_F(PathFinderTests, TheUsualWayHasAtMostFiveStepsOverOwnedLand) {
    EXPECT_EQ(Steps({0, 0}, {0, 0}), 0);
    EXPECT_EQ(Steps({0, 0}, {0, 1}), 1) << "the goal may be anybody's";
    EXPECT_EQ(Steps({0, 0}, {0, 2}), -1);
    EXPECT_EQ(Steps({0, 0}, {0, 2}, With(AllowUnowned)), 2);
    OwnAll();
    EXPECT_EQ(Steps({-3, 0}, {2, 0}), 5);
    EXPECT_EQ(Steps({-3, 0}, {3, 0}), -1);
    EXPECT_EQ(Steps({-3, 0}, {3, 0}, With(UnlimitedPathLength)), 6);
    // The straight way takes 2 steps; around the blacklisted cell it takes 3. As the goal, the
    // same cell can still be reached.
    EXPECT_EQ(Steps({0, 0}, {2, 0}, With(None, {{1, 0}})), 3);
    EXPECT_EQ(Steps({0, 0}, {1, 0}, With(None, {{1, 0}})), 1);
    EXPECT_EQ(Steps({0, 0}, HexCoord::Invalid), -1);
    EXPECT_EQ(Steps(HexCoord::Invalid, {0, 0}), -1);
    // Cut down to eight bits, as the nodes in FindSlowly are, 256 would become 0 and so name the
    // start; it has to be refused as off the grid.
    EXPECT_EQ(Steps({0, 0}, {256, 0}), -1);
}

TEST_F(PathFinderTests, VillageTilesAreCrossedOnRequest) {
    CellStateTools::AddCellStateFlags(At({1, 0}), CellStates::AffectedByVillage);
    EXPECT_EQ(Steps({0, 0}, {2, 0}), -1);
    EXPECT_EQ(Steps({0, 0}, {2, 0}, With(AllowVillageTiles)), 2);
}

TEST_F(PathFinderTests, WaterIsCrossedOverABridgeAlongItsAxis) {
    Own({{-1, 1}, {0, 0}, {1, -1}, {1, 0}});
    SetTerrain({0, 0}, TerrainType::Water);
    EXPECT_EQ(Steps({-1, 1}, {1, -1}), -1);
    EXPECT_EQ(Steps({-1, 1}, {0, 0}), 1);
    EXPECT_EQ(Steps({0, 0}, {1, 0}), 1) << "who stands in the water may leave it";
    At({0, 0}).AddBuilding(BuildingType::BridgeSouthEastNorthWest);
    EXPECT_EQ(Steps({-1, 1}, {1, -1}), 2);
    // The two cells touch, but the bridge runs from {-1, 1} to {1, -1}. The way therefore goes by
    // {1, -1} and enters from there.
    EXPECT_EQ(Steps({1, 0}, {0, 0}), 2) << "around to its end";
    EXPECT_EQ(Steps({-1, 1}, {1, -1}, With(ForbidConnectors)), -1);
}

TEST_F(PathFinderTests, TradingPostsLengthenATradeRoute) {
    OwnAll();
    const PathBlacklistAndOptions trade = With(TradePostBoostedRemoteSourceToVillageMode);
    EXPECT_EQ(Steps({-3, 0}, {-2, 0}, trade), 1);
    EXPECT_EQ(Steps({-3, 0}, {-1, 0}, trade), -1);
    At({-2, 0}).AddBuilding(BuildingType::TradingPost);
    // Without a post a trade route reaches one step. Here it is one step to the post and five
    // beyond it.
    EXPECT_EQ(Steps({-3, 0}, {3, 0}, trade), 6);
    SetTerrain({-2, 0}, TerrainType::Forest);
    EXPECT_EQ(Steps({-3, 0}, {3, 0}, trade), -1);
}

/// The search as one would write it first: with sets of nodes, and a look at all open ones for the best.
std::vector<HexCoord> FindSlowly(GameContext& game, HexCoord start, HexCoord goal, int16_t energy) {
    const auto& cells = game.terrainEntityGrid().Grid;
    const auto needsConnector = [&](HexCoord place) {
        const TerrainType terrain = game.terrainData().Data[place];
        return terrain == TerrainType::Mountain || terrain == TerrainType::Water;
    };
    // A node is a place together with the energy left there, so one place can be open several
    // times with different energy.
    const auto node = [](HexCoord at, int left) {
        return AStarNode(static_cast<int8_t>(at.x), static_cast<int8_t>(at.y), static_cast<int16_t>(left));
    };
    OrderedSet<AStarNode> open;
    OrderedMap<AStarNode, AStarNode> cameFrom;
    OrderedMap<AStarNode, float> cost, score;
    OrderedMap<HexCoord, int> most;
    const AStarNode first = node(start, energy);
    open.insert(first);
    cost[first] = 0;
    most[start] = energy;
    while (!open.empty()) {
        // Only a strictly lower score replaces the candidate, so among equals the first in the
        // set's order wins. The first node has no score of its own, which does not matter because
        // it is alone when it is looked at.
        AStarNode current = *open.begin();
        for (const AStarNode& other : open) {
            if (score[other] < score[current]) current = other;
        }
        const HexCoord from = current.ToHexCoord();
        if (from == goal) {
            // The path is built backwards from the goal. If start and goal are the same, the loop
            // does not run and the goal is the whole path.
            std::vector<HexCoord> path{goal};
            while (!(current == first)) path.insert(path.begin(), (current = cameFrom[current]).ToHexCoord());
            return path;
        }
        open.erase(current);
        // A mountain or water can be entered as the goal, but only a search that starts there
        // leads out of it; connectors are not looked at.
        if (needsConnector(from) && from != start) continue;
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            const HexCoord next = from + direction;
            if (!cells.Contains(next) || (!cells[next]->isPlayerOwned() && next != goal)) continue;
            const int left = current.energy - 1;
            // With energy 5 a cell on the way must keep at least 1, while the goal may be reached
            // with 0, which makes 5 steps the longest way. A place is visited again only with more
            // energy than before.
            if ((left <= 0 && next != goal) || most.ValueOr(next, -1) >= left) continue;
            const AStarNode reached = node(next, left);
            cameFrom[reached] = current;
            cost[reached] = cost[current] + (needsConnector(next) ? 2000 : 1);
            score[reached] = cost[reached] + static_cast<float>(GridExt::DistanceToPoint(next, goal));
            most[next] = left;
            // The first way to touch the goal wins: with all other nodes gone, the goal is taken
            // next, even if a cheaper way was still open.
            if (next == goal) open.clear();
            open.insert(reached);
            if (next == goal) break;
        }
    }
    return {};
}

TEST_F(PathFinderTests, OfEqualWaysItTakesTheSameAsAPlainSearch) {
    // The fixed seed gives the same maps in every run, so a failure can be repeated.
    std::mt19937 random(7);
    const std::vector<HexCoord>& places = game.terrainEntityGrid().Grid.Points();
    const auto anywhere = [&] { return places[random() % places.size()]; };
    // One finder serves all maps, so nothing it keeps from an earlier search may leak into a later
    // one.
    PathFinder finder(game);
    for (int map = 0; map < 20; ++map) {
        for (const HexCoord place : places) {
            At(place).isPlayerOwned(random() % 5 > 0);
            SetTerrain(place, random() % 6 > 0 ? TerrainType::Grassland : TerrainType::Mountain);
        }
        for (int i = 0; i < 10; ++i) {
            const HexCoord start = anywhere(), goal = anywhere();
            const bool isLong = i % 2 > 0;
            const HexPath path = finder.Find(start, goal, With(isLong ? UnlimitedPathLength : None));
            // 32767 is the largest int16_t and stands for no limit; 5 is the usual one. No path
            // compares equal to the empty list.
            ASSERT_EQ(path ? *path : std::vector<HexCoord>{}, FindSlowly(game, start, goal, isLong ? 32767 : 5));
        }
    }
}

}  // namespace
}  // namespace game
