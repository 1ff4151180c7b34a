/*
 * Builds small maps with a few buildings and flows, lets ResourceCollectorSchedule turn them into
 * cart rounds, and compares stops, goods and amounts. A test first places the buildings, then adds
 * the flows between them, and last asks RoundsOf for the rounds kept under the node of one
 * building. The expected amounts are rates per second multiplied by the length of a round, so each
 * expectation first works out that length.
 */
#include "game/rules/economy/network/ResourceCollectorSchedule.h"
#include "tests/game/rules/transport/Flows.h"

namespace game {

// Compares amounts exactly, so an expected value must be computed in the same way as the schedule
// does it. Like PrintTo, it stands outside the unnamed namespace, where argument-dependent lookup
// from within googletest finds it.
bool operator==(const ResourceCollectorJobList& a, const ResourceCollectorJobList& b) {
    return a.Route == b.Route && a.Resource == b.Resource && a.Amount == b.Amount;
}
void PrintTo(const ResourceCollectorJobList& list, std::ostream* out) {
    // The three lists run in parallel, one entry for a stop and a good, so Resource and Amount
    // must be at least as long as Route.
    for (size_t i = 0; i < list.Route.size(); ++i) {
        *out << " (" << list.Route[i].x << "," << list.Route[i].y << ") " << NameOf(list.Resource[i]) << " "
             << list.Amount[i];
    }
}

namespace {

using enum ResourceType;
using testing::ElementsAre;
constexpr double kAll = ResourceCollectorSchedule::UnloadAmount;

class Schedules : public Flows {
protected:
    std::vector<ResourceCollectorJobList> RoundsOf(HexCoord home) {
        // The schedule is made anew from the fixture's network at each call, so flows must be
        // added before it. A node without rounds gives an empty list.
        const auto rounds = ResourceCollectorSchedule::CreateScheduleFromResult(contexts, network);
        return rounds.ValueOr(NodeOf(home), {});
    }
};

TEST_F(Schedules, ACartTakesInOneRoundWhatFlowsMeanwhile) {
    Build({-1, 0}, BuildingType::FoodStore);
    Build({2, 0}, BuildingType::Farm);
    Flow({{2, 0}, {-1, 0}, 2});
    // Three tiles out, one second for each of the two entries, and three tiles back make 8
    // seconds. The farm's flow of 2 per second thus loads 16.
    const double seconds = 3 + 2 * 1 + 3;
    EXPECT_THAT(RoundsOf({-1, 0}),
                ElementsAre(ResourceCollectorJobList{{{-1, 0}, {2, 0}}, {Food, Food}, {kAll * seconds, 2 * seconds}}));
}

TEST_F(Schedules, ACartServesWhatLiesOnItsWayOrBesideIt) {
    Build({-2, 0}, BuildingType::FoodStore);
    for (const HexCoord place : {HexCoord{2, 0}, {1, 0}, {-1, 1}}) Build(place, BuildingType::Farm);
    Flow({{2, 0}, {-2, 0}, 1});
    Flow({{1, 0}, {-2, 0}, 1, Wood});
    Flow({{-1, 1}, {-2, 0}, 1, Science});
    const auto rounds = RoundsOf({-2, 0});
    ASSERT_EQ(rounds.size(), 1u);
    // Three goods are each loaded once and unloaded once, which makes six entries in a single
    // round. The order is left open, since several orders of the stops would do.
    EXPECT_THAT(rounds[0].Resource, testing::UnorderedElementsAre(Food, Food, Wood, Wood, Science, Science));
}

TEST_F(Schedules, EachGoodTakesItsTimeToUnload) {
    Build({-2, 0}, BuildingType::FoodStore);
    for (const HexCoord place : {HexCoord{2, 0}, {1, 0}}) Build(place, BuildingType::Farm);
    Flow({{2, 0}, {-2, 0}, 1});
    Flow({{1, 0}, {-2, 0}, 1, Wood});
    // The stops on the way cost no extra distance, but two goods with a loading and an unloading
    // each make four entries: 4 + 4 + 4 = 12 seconds.
    const double seconds = 4 + 4 * 1 + 4;
    const auto rounds = RoundsOf({-2, 0});
    ASSERT_EQ(rounds.size(), 1u);
    EXPECT_THAT(rounds[0].Amount, testing::UnorderedElementsAre(kAll * seconds, kAll * seconds, seconds, seconds));
}

TEST_F(Schedules, FlowsOverABridgeGoApart) {
    // Water fills the whole column x = 1, so that the bridge built on it next is the one crossing.
    // Places outside the map are skipped.
    for (const HexCoord place : {HexCoord{1, 0}, {1, -1}, {1, -2}, {1, 1}, {1, 2}, {1, -3}, {1, 3}})
        if (game.terrainData().Data.Contains(place)) SetTerrain(place, TerrainType::Water);
    Build({1, 0}, BuildingType::Bridge);
    Build({-2, 0}, BuildingType::FoodStore);
    for (const HexCoord place : {HexCoord{2, 0}, {-1, 0}}) Build(place, BuildingType::Farm);
    Flow({{2, 0}, {-2, 0}, 1});
    Flow({{-1, 0}, {-2, 0}, 1});
    const auto rounds = RoundsOf({-2, 0});
    ASSERT_EQ(rounds.size(), 2u);
    // The bridge is a stop in both directions, though nothing is produced there. The farm at {-1,
    // 0} lies on the near side and gets the second round.
    EXPECT_THAT(rounds[0].Route, ElementsAre(HexCoord{-2, 0}, HexCoord{1, 0}, HexCoord{2, 0}, HexCoord{1, 0}));
}

TEST_F(Schedules, OneCartBringsTheGoodsOfAProducerToSeveralStores) {
    Build({-2, 0}, BuildingType::Farm);
    for (const HexCoord place : {HexCoord{0, 0}, {2, 0}}) Build(place, BuildingType::FoodStore);
    Flow({{-2, 0}, {2, 0}, 1});
    Flow({{-2, 0}, {0, 0}, 2});
    Flow({{-2, 0}, {0, 0}, 3});  // over another way, say
    // The cart starts at the farm here. Four tiles each way and three entries make 11 seconds: it
    // loads 6 * 11 = 66, leaves 55 at the nearer store, where the flows of 2 and 3 are merged, and
    // unloads the rest at the last one.
    const double seconds = 4 + 3 * 1 + 4;
    EXPECT_THAT(RoundsOf({2, 0}),
                ElementsAre(ResourceCollectorJobList{
                    {{-2, 0}, {0, 0}, {2, 0}}, {Food, Food, Food}, {6 * seconds, -5 * seconds, kAll * seconds}}));
}

TEST_F(Schedules, CartsDriveFromTradingPostToTradingPost) {
    Build({-3, 0}, BuildingType::Farm);
    Build({3, 0}, BuildingType::VillageCenter);
    for (const HexCoord place : {HexCoord{-1, 0}, {1, 0}}) Build(place, BuildingType::TradingPost);
    Flow({{-3, 0}, {3, 0}, 1});
    const HexCoord stops[] = {{-3, 0}, {-1, 0}, {1, 0}, {3, 0}};
    // The single flow is cut at both trading posts. Each stop after the farm has one round, which
    // leads to the stop before it, so no cart drives the whole way.
    for (int i = 1; i < 4; ++i) {
        const auto rounds = RoundsOf(stops[i]);
        ASSERT_EQ(rounds.size(), 1u);
        EXPECT_THAT(rounds[0].Route, testing::UnorderedElementsAre(stops[i - 1], stops[i]));
    }
}

}  // namespace
}  // namespace game
