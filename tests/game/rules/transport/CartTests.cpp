/*
 * Sends carts between a home and farms on a small map and checks where goods and carts are after a
 * time played. Rounds go out through Send and Give, time moves through Play and PlayFrame, and
 * stocks are read back from home, farm and cart. Several tests rest on no goods being made or
 * lost: the farm begins with 100 food, so the three stocks must add up to 100. Tests with several
 * cases run them one after another in the same world, so each cart must be removed before the next
 * case.
 */
#include "game/entities/CacheContext.h"
#include "game/entities/InputContext.h"
#include "tests/Allocations.h"
#include "tests/game/rules/transport/Roads.h"

namespace game {
namespace {

using enum ResourceType;
// A negative amount unloads. This one is larger than any load here, so the cart drops all it has.
constexpr double kAll = -1e306;
constexpr HexCoord kHome{-2, 0}, kFarm{2, 0};

class Carts : public Roads {
protected:
    /// Fetches food from the farm.
    static ResourceCollectorJobList Fetch(double amount, HexCoord from = kFarm) {
        // Three lists read by index: place, resource, amount. Entry 0 unloads at home, entry 1
        // loads at the farm, so the first stop of a new cart finds nothing to unload.
        return {{kHome, from}, {Food, Food}, {kAll, amount}};
    }
    static HexCoord CellOf(const GameEntity& cart) { return GridEntityExt::GetCellPositionRounded(cart); }

    // Members are initialised after the constructor of Roads, so the castle and the systems are
    // there before these buildings.
    GameEntity& home = BuildHome(kHome);
    GameEntity& farm = Build(kFarm, BuildingType::Farm, {{Food, 100}});
};

TEST_F(Carts, CarryTheirLoadsHomeAgainAndAgain) {
    GameEntity& cart = Send(kHome, Fetch(10));
    Play(14);  // four cells there and back, and three stops
    EXPECT_EQ(Stock(home), 10);
    Play(120);
    // Up to 10 of the 100 may still be on the cart, so 90 is enough.
    EXPECT_GE(Stock(home), 90);
    EXPECT_EQ(Stock(home) + Stock(farm) + Stock(cart), 100);
}

TEST_F(Carts, MoveSmoothlyAlsoOverBridges) {
    // Water on the neighbouring cells makes the bridge the short way between home and farm.
    SetTerrain({1, 0}, TerrainType::Water);
    SetTerrain({1, -1}, TerrainType::Water);
    SetTerrain({0, 1}, TerrainType::Water);
    Build({1, 0}, BuildingType::Bridge);
    const GameEntity& cart = Send(kHome, Fetch(10));
    bool crossed = false;
    engine::Vector3 before = cart.position().Pos;
    for (int frame = 0; frame < 900; ++frame) {
        PlayFrame();
        const engine::Vector3 way = cart.position().Pos - before;
        before = cart.position().Pos;
        // At 30 frames a second this allows 4.5 units a second, so a jump from one cell to the
        // next shows as one step that is too long. Height is left out.
        EXPECT_LT(std::hypot(way.x, way.y), 0.15f) << "in frame " << frame;
        // The cart is on the bridge for some frames only, so the flag keeps what one of them saw.
        crossed |= CellOf(cart) == HexCoord{1, 0};
    }
    EXPECT_TRUE(crossed);
    EXPECT_GE(Stock(home), 10);
}

TEST_F(Carts, GoOnWhenABridgeThatWasTakenFromUnderThemIsBack) {
    constexpr HexCoord kBridge{1, 0};
    for (const HexCoord place : {kBridge, HexCoord{1, -1}, HexCoord{0, 1}}) SetTerrain(place, TerrainType::Water);
    Build(kBridge, BuildingType::Bridge);
    const GameEntity& cart = Send(kHome, Fetch(10));
    // Stops in the first frame on the bridge. The limit of 900 frames keeps a cart that never gets
    // there from hanging the test, and the assertion after the loop reports it.
    for (int frame = 0; frame < 900 && CellOf(cart) != kBridge; ++frame) PlayFrame();
    ASSERT_EQ(CellOf(cart), kBridge);
    At(kBridge).RemoveBuilding();
    Play(60);
    const double before = Stock(home);
    // The cart is counted too, because it may hold a load while it is cut off.
    EXPECT_EQ(before + Stock(farm) + Stock(cart), 100);
    Build(kBridge, BuildingType::Bridge);
    Play(60);
    EXPECT_GT(Stock(home), before);
    EXPECT_EQ(Stock(home) + Stock(farm) + Stock(cart), 100);
}

TEST_F(Carts, AskForNoMemoryOnTheirWay) {
    // Enough food that the farm can't run empty while the carts are measured.
    farm.resourceTable().Amount.SetResource(Food, 1e9);
    home.ReplaceResourceCollectorHome(5);
    for (int i = 0; i < 5; ++i) Send(kHome, Fetch(10), i);
    // Two minutes of warming up, so that what is allocated once, on the first rounds, is not
    // counted.
    Play(120);
    const double before = Stock(home);
    const int64_t allocations = CountAllocations([this] { Play(60); });
    // Shows that the carts still delivered while allocations were counted; idle carts would prove
    // nothing.
    EXPECT_GT(Stock(home), before);
    EXPECT_LE(allocations, 0);
}

TEST_F(Carts, TakeOnlyWhatIsThereAndLeaveOnlyWhatTheyHave) {
    farm.resourceTable().Amount.SetResource(Food, 3);
    // The farm has 3 food and no wood, so the cart loads 3 instead of 10, then no wood, and leaves
    // 2 of its 3 at home. One stays on the cart. A second unloading would change these numbers, so
    // the time played has to end before it.
    const GameEntity& cart = Send(kHome, {{kHome, kFarm, kFarm}, {Food, Food, Wood}, {-2, 10, 10}});
    Play(15);
    EXPECT_EQ(Stock(farm), 0);
    EXPECT_EQ(Stock(home), 2);
    EXPECT_EQ(Stock(cart), 1);
}

TEST_F(Carts, FinishTheirRoundBeforeTheyBeginANewOne) {
    GameEntity& other = Build({0, 2}, BuildingType::Farm, {{Food, 100}});
    GameEntity& cart = Send(kHome, Fetch(10));
    Play(4);
    // The cart is under way to the first farm by now. Give writes only the next round, so the 10
    // from the old round are still fetched, then 7 from the other farm: 90 and 93 are left.
    Give(cart, Fetch(7, {0, 2}));
    Play(20);
    EXPECT_EQ(Stock(farm), 90);
    EXPECT_EQ(Stock(other), 93);
}

TEST_F(Carts, WaitInTheirHomeUntilThereIsWork) {
    GameEntity& cart = Send(kHome, {});
    Play(3);
    // Without a round the cart exists but has no position on the map.
    EXPECT_FALSE(cart.hasPosition());
    Give(cart, Fetch(10));
    Play(2);
    EXPECT_TRUE(cart.hasPosition());
    Play(20);
    EXPECT_EQ(Stock(home), 10);
}

TEST_F(Carts, AreGivenUpWhenTheirHomeHasNoRoomForThem) {
    home.ReplaceResourceCollectorHome(2);
    Send(kHome, Fetch(10), 0);
    // The second stop has amount 0 and moves nothing, so this cart keeps its food on board and has
    // something to hand over when it is given up.
    Send(kHome, {{kFarm, {0, 1}}, {Food, Count}, {10, 0}}, 1);
    Play(8);
    home.ReplaceResourceCollectorHome(1);
    Play(30);
    EXPECT_EQ(game.GetEntitiesWithResourceCollector(kHome).size(), 1u);
    EXPECT_GT(Stock(At({0, 0})), 0) << "what it had loaded goes to the castle";
}

/// Whatever happens to a cart's world, it works on, or goes.
TEST_F(Carts, SurviveWhatHappensToTheirWorld) {
    // A case with goes set expects the cart to vanish; the others expect it to stay in the group
    // of its home.
    struct Case {
        const char* what;
        std::function<void()> happens;
        bool goes = false;
    };
    // The changes are not undone, so each case also meets what the earlier ones did. The loss of
    // the home has to be last, as the others need it.
    const Case cases[] = {
        {"the farm is gone", [&] { farm.RemoveBuilding(), farm.RemoveResourceTable(); }},
        {"the land under the cart is lost",
         [&] {
             At({0, 0}).isPlayerOwned(false), At({1, 0}).isPlayerOwned(false);
         }},
        {"all land is lost",
         [&] {
             for (const HexCoord place : game.terrainData().Data.Points()) At(place).isPlayerOwned(false);
         }},
        {"water cuts the way",
         [&] {
             for (int y = -4; y <= 4; ++y) {
                 // The column is longer than the map is high in places, so cells outside are
                 // skipped.
                 if (game.terrainData().Data.Contains({1, y})) SetTerrain({1, y}, TerrainType::Water);
             }
             At({3, 0}).isPlayerOwned(false);  // whoever knows a way forgets it
         }},
        {"the home is gone", [&] { home.RemoveResourceCollectorHome(); }, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        GameEntity& cart = Send(kHome, Fetch(1));
        Play(4);
        c.happens();
        Play(30);
        EXPECT_EQ(game.GetEntitiesWithResourceCollector(kHome).empty(), c.goes);
        // Leaves the next case with one cart only. A cart that went was destroyed by PlayFrame, so
        // its reference must not be touched.
        if (!c.goes) game.DestroyEntity(&cart);
    }
}

TEST_F(Carts, FromDamagedSavesAreMendedOrGo) {
    const std::function<void(GameEntity&)> damages[] = {
        [](GameEntity& cart) {
            // Two places, one resource and three amounts: the lists no longer match by index.
            cart.resourceCollector().JobList = {{kFarm, kFarm}, {Food}, {1, 2, 3}};
        },
        [](GameEntity& cart) { cart.resourceCollector().CurrentGoal = 12; },
        [](GameEntity& cart) { cart.ReplacePath({kFarm}, 7); },
        [](GameEntity& cart) { cart.ReplaceMoverDestination({}); },
        [](GameEntity& cart) {
            cart.ReplaceMoverDestination({{1, 1}, {1, 1}, {1, 1}, {NAN, 1}});
        },
        [](GameEntity& cart) {
            cart.ReplacePosition({INFINITY, NAN, 0});
        },
        [](GameEntity& cart) {
            // Moves the cart to a home off the map, so it also leaves the group that is looked up
            // by kHome.
            cart.ReplaceResourceCollector({90, 90}, 0, {}, Fetch(1), 0);
        },
        [](GameEntity& cart) { cart.RemoveTimestamp(); },
    };
    for (const auto& damage : damages) {
        for (const auto state : {FsmData_FsmState::Wait, FsmData_FsmState::GotoTarget, FsmData_FsmState::LoadUnload}) {
            SCOPED_TRACE(::testing::Message() << &damage - damages << " in state " << static_cast<int>(state));
            const double before = Stock(home);
            GameEntity& cart = Send(kHome, Fetch(1));
            // Send fills only the next round. A cart put into the middle of its work needs a
            // current one too.
            cart.resourceCollector().JobList = Fetch(1);
            cart.ReplaceFsmData(state, FsmData_FsmType::ResourceCollector);
            // Comes after the state is set, so that the setup can't overwrite the damage.
            damage(cart);
            Play(30);
            const auto& carts = game.GetEntitiesWithResourceCollector(kHome);
            // Either outcome will do, but a cart that stays must have delivered something since it
            // was sent.
            EXPECT_TRUE(carts.empty() || Stock(home) > before);
            if (!carts.empty()) game.DestroyEntity(&cart);
        }
    }
}

TEST_F(Carts, AreKnownToTheCellsThatTheyPass) {
    using namespace ResourceCollectorAssignmentCacheExt;
    GameEntity& cart = Send(kHome, Fetch(10));
    Play(1);
    const auto passes = [&](HexCoord place) {
        contexts.input->ReplaceSelectedGridCell(place);
        return IsSelected(contexts, cart);
    };
    EXPECT_TRUE(passes(kHome) && passes(kFarm));
    EXPECT_FALSE(passes({0, 2}));
    Give(cart, Fetch(10, {0, 2}));
    // Long enough for the old round to end and the new one to take its place; from then on the old
    // farm is no longer on the route.
    Play(15);
    EXPECT_TRUE(passes(kHome) && passes({0, 2}));
    EXPECT_FALSE(passes(kFarm));
}

}  // namespace
}  // namespace game
