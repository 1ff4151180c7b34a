#include "game/entities/CellStateTools.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/economy/network/EconomyResolver.h"
#include "tests/game/Realm.h"
#include "tests/game/rules/economy/Kingdom.h"

namespace game {
namespace {

using enum ResourceType;
using BuildingType::Bakery, BuildingType::Bridge, BuildingType::Farm, BuildingType::Foodgatherer,
    BuildingType::FoodStore;

constexpr float kInterval = 15;

/// What a converter uses up of an input.
double UsedUp(const EconomyNetworkNode& node, ResourceType type) {
    if (!BalanceTools::IsConverter(node.BuildingType)) return 0;
    const BalanceData& data = BalanceTools::Data();
    return node.Production * data.ResourceConverterTable.at(node.BuildingType).ConsumptionPerSecond[type] /
           data.BuildingProductionBaseTable.at(node.BuildingType).begin()->V;
}

/// Whatever is made or taken from stocks is used up or stays somewhere, at each building and in the whole kingdom, and
/// nothing carries more than it can.
void ExpectNothingFromNowhere(const EconomyNetwork& network) {
    std::map<ResourceType, double> gained, spent;
    for (const EconomyNetworkNode& node : network.Buildings) {
        SCOPED_TRACE(node.ToString());
        const double precision = 1e-6 * std::max({1.0, node.TotalIngress, node.Production});
        const ResourceType product = BalanceTools::ProducedResource(node.BuildingType);
        for (const HandledResource& resource : node.Resources) {
            const double made = resource.Type == product ? node.Production : 0, used = UsedUp(node, resource.Type);
            EXPECT_NEAR(node.GetIngressForResource(resource.Type) + resource.Backlog + made,
                        resource.Egress + resource.Surplus + used, precision);
            gained[resource.Type] += resource.Backlog + made;
            spent[resource.Type] += resource.Surplus + used;
        }
        for (const SinkLink& link : node.Sinks) {
            const EconomyNetworkNode& sink = network.Buildings[link.Building];
            EXPECT_EQ(link.Amount, sink.Sources[link.Link].Amount);
        }
        EXPECT_LE(node.TotalIngress, node.MaxIngress + precision);
        EXPECT_LE(node.Production, node.MaxProduction + precision);
    }
    for (const auto& [type, amount] : gained)
        EXPECT_NEAR(amount, spent[type], 1e-6 * std::max(1.0, amount)) << NameOf(type);
}

class Economy : public testing::Test {
protected:
    /// On grassland, with all it needs to work.
    GameEntity& Build(HexCoord place, BuildingType type, double perSecond = 0) {
        if (type != Bridge) realm.Shape(place, TerrainType::Grassland);
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, 1, true);
        realm.PlayFrames(2);
        GameEntity& cell = realm.Cell(place);
        if (perSecond > 0)
            cell.resourceProducer().AmountPerSecond = {{EconomyUtils::GetProducedResource(cell), perSecond}};
        return cell;
    }
    const EconomyNetworkNode& Node(const GameEntity& cell) {
        return *resolver.Result.WithoutBacklog.GetNode(GridEntityExt::GetCellPosition(cell));
    }
    void Solve() {
        ASSERT_TRUE(resolver.Do(false, kInterval, HexCoord::Invalid));
        ExpectNothingFromNowhere(resolver.Result.WithoutBacklog);
        ExpectNothingFromNowhere(resolver.Result.WithBacklog);
    }

    Realm realm;
    EconomyResolver resolver{realm.contexts};
};

TEST_F(Economy, AStoreTakesWhatItsCartsCanCarry) {
    GameEntity& store = Build({1, 0}, FoodStore);
    GameEntity& hut = Build({2, 0}, Foodgatherer, 0.5);
    const ResourceType product = EconomyUtils::GetProducedResource(hut);
    Solve();
    EXPECT_NEAR(Node(store).GetSurplusForResource(product), 0.5, 1e-9);
    EXPECT_NEAR(Node(hut).Production, 0.5, 1e-9);
    EXPECT_FALSE(Node(hut).IsOutputLimited(product));

    hut.resourceProducer().AmountPerSecond = {{EconomyUtils::GetProducedResource(hut), 100}};
    Solve();
    const double capacity = BalanceTools::ResourceCollectorCapacity(&store, FoodStore, 1, &realm.contexts);
    EXPECT_NEAR(Node(store).GetSurplusForResource(product), capacity, 1e-9);
    EXPECT_NEAR(Node(hut).GetEgressForResource(product), capacity, 1e-9);
    EXPECT_TRUE(Node(hut).IsOutputLimited(product));
}

TEST_F(Economy, AConverterGetsAndDeliversInItsRatio) {
    GameEntity& store = Build({1, 0}, FoodStore, 0);
    store.ReplaceLevel(50);
    GameEntity& bakery = Build({2, 0}, Bakery, 1);
    bakery.resourceConverter().ConsumptionPerSecond = {{Grains, 100}};
    GameEntity& farm = Build({3, 0}, Farm, 0.25);
    Solve();
    const double used = UsedUp(Node(bakery), Grains);
    EXPECT_NEAR(used, 0.25, 1e-9) << "all grains are baked";
    EXPECT_NEAR(Node(store).GetSurplusForResource(Bread), Node(bakery).Production, 1e-9);
    EXPECT_NEAR(Node(farm).Production, 0.25, 1e-9);
    EXPECT_TRUE(Node(bakery).IsInputLimited());
}

TEST_F(Economy, ARouteOverABridgeIsLimitedByIt) {
    Build({1, 0}, FoodStore).ReplaceLevel(200);
    realm.Shape({2, 0}, TerrainType::Water);
    GameEntity& bridge = Build({2, 0}, Bridge);
    GameEntity& hut = Build({3, 0}, Foodgatherer, 1e6);
    Solve();
    const double capacity = BalanceTools::LandConnectorCapacity(&bridge, Bridge, 1, &realm.contexts);
    EXPECT_NEAR(Node(hut).Production, capacity, 1e-6 * capacity);
    EXPECT_NEAR(Node(bridge).TotalIngress, capacity, 1e-6 * capacity);
    EXPECT_EQ(Node(bridge).Sinks.front().FlowId, Node(hut).Sinks.front().FlowId);
}

TEST_F(Economy, StocksAreDeliveredBesidesWhatIsMade) {
    Build({1, 0}, FoodStore).ReplaceLevel(500);
    GameEntity& farm = Build({2, 0}, Farm, 1);
    farm.resourceLimitTable().Max = {{Grains, 60}};
    for (const auto& [stock, released] : {std::pair{30.0, 2.0}, std::pair{11.0, 0.0}}) {
        farm.resourceTable().Amount = {{Grains, stock}};
        Solve();
        const EconomyNetworkNode& node = *resolver.Result.WithBacklog.GetNode({2, 0});
        EXPECT_NEAR(node.Find(Grains)->Backlog, released, 1e-9) << "of " << stock;
        EXPECT_NEAR(Node(farm).GetEgressForResource(Grains), 1, 1e-9);
    }
}

TEST_F(Economy, InALongAbsenceProducersFillTheirStores) {
    GameEntity& hut = Build({3, 0}, Foodgatherer, 2);
    ASSERT_TRUE(resolver.Do(true, 3600, HexCoord::Invalid));
    EXPECT_TRUE(resolver.Result.WithoutBacklog.Buildings.empty());
    const EconomyNetworkNode& node = *resolver.Result.WithBacklog.GetNode(GridEntityExt::GetCellPosition(hut));
    EXPECT_NEAR(node.GetSurplusForResource(EconomyUtils::GetProducedResource(hut)), 2, 1e-9);
}

TEST_F(Economy, NothingToCollectIsAResultToo) {
    Solve();
    EXPECT_TRUE(resolver.Result.WithoutBacklog.Buildings.empty());
}

TEST_F(Economy, DamageEndsTheSolveWithItsReason) {
    Build({1, 0}, FoodStore);
    GameEntity& hut = Build({2, 0}, Foodgatherer, 1);
    std::string reason;
    const engine::Subscription reading =
        engine::Log::Hook([&](const engine::Log::Entry& entry) { reason = entry.text; });
    for (const double damage :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity(), -1.0}) {
        hut.resourceProducer().AmountPerSecond = {{EconomyUtils::GetProducedResource(hut), damage}};
        EXPECT_FALSE(resolver.Do(false, kInterval, HexCoord::Invalid)) << damage;
        EXPECT_FALSE(resolver.Result.Success);
        EXPECT_THAT(reason, testing::HasSubstr("are no numbers from 0 on")) << "the solver need not find out";
    }
    hut.resourceProducer().AmountPerSecond = {{EconomyUtils::GetProducedResource(hut), 0.5}};
    Solve();
    EXPECT_NEAR(Node(hut).Production, 0.5, 1e-9);
}

TEST_F(Economy, AStockThatIsNoNumberCountsAsNone) {
    Build({1, 0}, FoodStore);
    GameEntity& hut = Build({2, 0}, Foodgatherer, 0.5);
    int told = 0;
    const engine::Subscription reading = engine::Log::Hook(
        [&](const engine::Log::Entry& entry) { told += entry.text.find("is no number") != std::string::npos; });
    for (const double damage : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        hut.resourceTable().Amount = {{EconomyUtils::GetProducedResource(hut), damage}};
        Solve();
        EXPECT_NEAR(Node(hut).Production, 0.5, 1e-9);
    }
    EXPECT_EQ(told, 2);
}

TEST_F(Economy, OnlyTheFirstFailuresAreToldInFull) {
    Build({1, 0}, FoodStore);
    GameEntity& hut = Build({2, 0}, Foodgatherer, 1);
    hut.resourceProducer().AmountPerSecond = {
        {EconomyUtils::GetProducedResource(hut), std::numeric_limits<double>::quiet_NaN()}};
    int told = 0, inFull = 0;
    const engine::Subscription reading = engine::Log::Hook([&](const engine::Log::Entry& entry) {
        told += entry.text.find("Solve error") != std::string::npos;
        inFull += entry.text.find("are no numbers") != std::string::npos;
    });
    for (int i = 0; i < 12; ++i) EXPECT_FALSE(resolver.Do(false, kInterval, HexCoord::Invalid));
    EXPECT_EQ(told, 12);
    EXPECT_EQ(inFull, 10);
}

TEST_F(Economy, AnAppliedResultIsTheGames) {
    GameEntity& store = Build({1, 0}, FoodStore);
    GameEntity& hut = Build({2, 0}, Foodgatherer, 0.5);
    Solve();
    resolver.Result.ApplyToSimulation(realm.contexts);
    ResourceCollectorsContext& collectors = *realm.contexts.resourceCollectors;
    EXPECT_NEAR(collectors.totalTransportByType().Current[Food], 0.5, 1e-9);
    EXPECT_NEAR(collectors.totalTransportByType().Production[EconomyUtils::GetProducedResource(hut)], 0.5, 1e-9);
    EXPECT_NEAR(EconomyUtils::GetResourceSurplusPerSecond(store, realm.contexts, Food), 0.5, 1e-9);
    EXPECT_NEAR(collectors.resourceTransportCommitment().IngressLoad.at({2, 0}).LoadwithoutBacklog, 1, 1e-6);
    EXPECT_EQ(store.resourceCollectorHome().Limit, 1);
    EXPECT_EQ(realm.contexts.game->GetEntitiesWithResourceCollector({1, 0}).size(), 1u);

    hut.resourceProducer().AmountPerSecond = {{EconomyUtils::GetProducedResource(hut), 0.25}};
    Solve();
    hut.ReplaceLevel(2);
    resolver.Result.ApplyToSimulation(realm.contexts);
    EXPECT_NEAR(collectors.totalTransportByType().Current[Food], 0.5, 1e-9) << "the building is another one by now";
}

class RandomKingdom : public testing::TestWithParam<int> {};

TEST_P(RandomKingdom, NothingComesFromNowhere) {
    Realm realm(GetParam());
    BuildRandomKingdom(realm, 120, GetParam());
    EconomyResolver resolver(realm.contexts);
    ASSERT_TRUE(resolver.Do(false, kInterval, HexCoord::Invalid));
    ExpectNothingFromNowhere(resolver.Result.WithoutBacklog);
    ExpectNothingFromNowhere(resolver.Result.WithBacklog);
    EXPECT_GT(resolver.Result.WithBacklog.Buildings.size(), 30u);
    ASSERT_TRUE(resolver.Do(true, 600, HexCoord::Invalid));
    ExpectNothingFromNowhere(resolver.Result.WithBacklog);
}
INSTANTIATE_TEST_SUITE_P(EachMap, RandomKingdom, testing::Range(0, 6));

}  // namespace
}  // namespace game
