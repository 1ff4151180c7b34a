/*
 * Checks how a schedule made from the flows in a network reaches the carts, and whether they then
 * carry what flows. The first two tests apply an EconomyResult and look at the room for carts and
 * at their next rounds. The last one sends the scheduled rounds itself and compares ten minutes of
 * deliveries with the flows.
 */
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/network/ResourceCollectorSchedule.h"
#include "tests/game/rules/transport/Flows.h"

namespace game {
namespace {

using enum ResourceType;

class ScheduledCarts : public Flows {};

TEST_F(ScheduledCarts, KeepTheirRoundsWithoutASchedule) {
    GameEntity& home = BuildHome({-2, 0}, 2);
    EconomyResult result;
    result.Success = true;
    result.ApplyToSimulation(contexts);
    EXPECT_EQ(home.resourceCollectorHome().Limit, 2);
    // An empty schedule differs from none: it has no rounds for this home, so the room drops from
    // 2 to 0, while a result without a schedule leaves it alone.
    result.CollectorSchedule.emplace();
    result.ApplyToSimulation(contexts);
    EXPECT_EQ(home.resourceCollectorHome().Limit, 0);
}

/// Else each new schedule would cost them a round.
TEST_F(ScheduledCarts, KeepARoundThatStays) {
    const HexCoord home{0, 1}, farms[] = {{3, -1}, {-3, 1}, {0, -3}};
    Build(home, BuildingType::FoodStore);
    for (const HexCoord farm : farms) Build(farm, BuildingType::Farm);
    // Without an idle farm the comparison below holds for each farm, so all three flow.
    const auto apply = [&](std::optional<HexCoord> idleFarm) {
        // Flow only adds, so the flows of the last call have to go first.
        network.Clear();
        for (const HexCoord farm : farms) {
            if (farm != idleFarm) Flow({farm, home, 1});
        }
        EconomyResult result;
        result.Success = true;
        result.WithBacklog = network;
        result.CollectorSchedule = ResourceCollectorSchedule::CreateScheduleFromResult(contexts, network);
        result.ApplyToSimulation(contexts);
    };
    // Finds the farm in the next round of a cart, whichever of the two stops it is. Gives Invalid
    // if no cart with this id has a round of two stops.
    const auto farmOf = [&](int spawnId) {
        for (const GameEntity* cart : game.GetEntitiesWithResourceCollector(home).GetEntities()) {
            const std::vector<HexCoord>& route = cart->resourceCollector().NextJobList.Route;
            if (cart->resourceCollector().SpawnId == spawnId && route.size() == 2)
                return route[0] == home ? route[1] : route[0];
        }
        return HexCoord::Invalid;
    };
    apply({});
    // Which cart gets which farm is left open, so the test remembers it.
    const HexCoord first = farmOf(0), second = farmOf(1), third = farmOf(2);
    // Two rounds are left for carts 0 and 1. Cart 1 keeps its farm, and cart 0, whose farm is
    // idle, takes over the round of cart 2.
    apply(first);
    EXPECT_EQ(farmOf(0), third);
    EXPECT_EQ(farmOf(1), second);
}

/// Ten minutes of a small kingdom.
TEST_F(ScheduledCarts, DeliverWhatFlows) {
    // Takes the place of the castle that Roads built here.
    Build({0, 0}, BuildingType::FoodStore);
    Build({-2, 3}, BuildingType::Stockpile);
    Build({1, 0}, BuildingType::Bridge);
    SetTerrain({1, 0}, TerrainType::Water);
    const Route routes[] = {{{3, 0}, {0, 0}, 1},           {{2, 1}, {0, 0}, 2},        {{0, -3}, {0, 0}, 0.5},
                            {{-3, 0}, {0, 0}, 4},          {{-2, 0}, {0, 0}, 1},       {{-3, 1}, {-2, 3}, 3, Wood},
                            {{0, 3}, {-2, 3}, 2, Science}, {{0, -3}, {-2, 3}, 1, Wood}};
    for (const Route& route : routes) {
        Build(route.from, BuildingType::Farm);
        Flow(route);
    }
    for (const auto& [home, rounds] : ResourceCollectorSchedule::CreateScheduleFromResult(contexts, network)) {
        const HexCoord place = network.Buildings[home].Position;
        // One cart for each round, so the home needs as much room as it has rounds.
        At(place).ReplaceResourceCollectorHome(static_cast<int>(rounds.size()));
        for (size_t i = 0; i < rounds.size(); ++i) Send(place, rounds[i], static_cast<int>(i));
    }
    constexpr float kFrame = 1.0f / 30, kSeconds = 600;
    for (float played = 0; played < kSeconds; played += kFrame) {
        for (const Route& route : routes) {
            // Amounts are per second: a route of 4 adds 4/30 in each frame.
            At(route.from).resourceTable().Amount.AddResource(route.resource, route.amount * kFrame);
        }
        PlayFrame(kFrame);
    }
    // Routes with the same end and resource share one stock, so they are added up. Food for {0, 0}
    // is 1 + 2 + 0.5 + 4 + 1 = 8.5 a second, or 5100 in 600 seconds.
    std::map<std::pair<int, ResourceType>, double> expected;
    for (const Route& route : routes) expected[{NodeOf(route.to), route.resource}] += route.amount * kSeconds;
    for (const auto& [end, amount] : expected) {
        const HexCoord place = network.Buildings[end.first].Position;
        // A tenth is allowed for goods that are still waiting or on carts at the end.
        EXPECT_NEAR(Stock(At(place), end.second), amount, amount * 0.1) << NameOf(end.second);
    }
}

}  // namespace
}  // namespace game
