#include "game/rules/building/CellRules.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/economy/TransportCapacity.h"
#include "tests/Allocations.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using enum BuildingType;
using namespace BalanceTools;

class Production : public Rules {
protected:
    GameEntity* Boost(const char* id) {
        GameEntity* boost = contexts.game->CreateEntity();
        boost->AddBoostId(id);
        boost->AddGridPosition(HexCoord::Zero);
        boost->isBoostActive(true);
        return boost;
    }
    double Rate(BuildingType type, int level = 1) {
        return BuildingProductionWithAllBoosts(contexts, type, level, HexCoord::Zero).Sum();
    }
};

TEST_F(Production, TiersDoubleTheRateAndHalveTheCycle) {
    data->BuildingProductionBaseTable = {{Farm, {{ResourceType::Grains, 2}}},
                                         {Shaman, {{ResourceType::Science, 0.01}}}};
    data->ProductionTimerTable = {{Farm, 8}, {Shaman, 60}};
    Activate();
    EXPECT_EQ(Rate(Farm, 9), 18);
    EXPECT_EQ(Rate(Farm, 25), 25 * 2 * 4);
    EXPECT_EQ(BuildingProductionTime(Farm, 25), 2);
    EXPECT_EQ(BuildingProductionPerCycle(contexts, Farm, 25, HexCoord::Zero).Sum(), 25 * 2 * 8);
    EXPECT_THROW(Rate(Kiln), std::out_of_range);

    const Storage shaman = BuildingStorage(contexts, HexCoord::Zero, Shaman, 1);
    EXPECT_DOUBLE_EQ(shaman.Capacity, 1.8);
    EXPECT_EQ(shaman.Resource, ResourceType::Science);
    EXPECT_EQ(BuildingStorage(contexts, HexCoord::Zero, Farm, 10).Capacity, 2 * (10 * 2 * 2 * 15));
    EXPECT_EQ(BuildingStorage(contexts, HexCoord::Zero, University, 1).Resource, ResourceType::Count);
}

TEST_F(Production, BoostsOfTheRealmAndOfTheCellWorkTogether) {
    data->BuildingProductionBaseTable = {{Farm, {{ResourceType::Grains, 1}}},
                                         {Foodgatherer, {{ResourceType::Food, 1}}}};
    Activate();
    std::vector<double> ofResources(43, 1);
    ofResources[static_cast<size_t>(ResourceType::Food)] = 1.1;
    ofResources[static_cast<size_t>(ResourceType::Grains)] = 1.2;
    contexts.cache->SetAggregatedGlobalProductionBoosts({{Farm, 1.5}, {Foodgatherer, 1.5}}, ofResources, 2);
    EXPECT_DOUBLE_EQ(Rate(Farm), 1.1 * (1.5 * 2 * 1.2));
    EXPECT_DOUBLE_EQ(Rate(Foodgatherer), 1.5 * 2 * 1.1);

    contexts.cache->RemoveAggregatedGlobalProductionBoosts();
    Boost("ProductionBoostLong1")->AddProductionBoost(3, {}, ResourceType::Count);
    EXPECT_EQ(Rate(Farm), 3);
    Boost("GovB_C")->AddProductionBoost(1.5, {}, ResourceType::Count);
    Boost("GovB_V")->AddProductionBoost(2, {}, ResourceType::Count);
    EXPECT_EQ(Rate(Farm), 10.5);
    EXPECT_LE(CountAllocations([&] { Rate(Farm); }), 0);
}

TEST_F(Production, ConvertersTakeInWhatTheirTableSays) {
    data->ResourceConverterTable[Kiln].ConsumptionPerSecond = {{ResourceType::Logs, 1}, {ResourceType::Clay, 2}};
    data->ProductionTimerTable[Kiln] = 4;
    Activate();
    EXPECT_EQ(ConverterResourcesRequiredPerCycle(contexts, Kiln, 10, HexCoord::Zero).ToString(), "[Logs:40, Clay:80]");
    EXPECT_EQ(CollectedResourceCategoryForBuildingType(FoodStore), ResourceType::Food);
    // Carts have eight seconds for a round.
    EXPECT_EQ(ResourceCollectorCapacity(nullptr, Kiln, 1, nullptr), 3 * 8);
}

TEST_F(Production, CellsAskForTheirBuilding) {
    data->ResourceConverterTable[Kiln].ConsumptionPerSecond = {{ResourceType::Logs, 1}, {ResourceType::Clay, 2}};
    data->BuildingProductionBaseTable = {{Kiln, {{ResourceType::Bricks, 1}}}};
    Activate();
    GameEntity& cell = *contexts.game->CreateEntity();
    EXPECT_FALSE(GridEntityExt::IsProductionBuilding(cell));
    cell.AddBuilding(Kiln);
    EXPECT_TRUE(GridEntityExt::IsProductionBuilding(cell));
    EXPECT_TRUE(GridEntityExt::IsResourceConverter(cell));
    EXPECT_FALSE(GridEntityExt::WantsOverloadTest(cell));
    cell.AddResourceConverter({{ResourceType::Logs, 1}, {ResourceType::Clay, 2}}, {});
    EXPECT_TRUE(GridEntityExt::WantsOverloadTest(cell));
    cell.ReplaceBuilding(TunnelSouthEastNorthWest);
    EXPECT_TRUE(GridEntityExt::WantsOverloadTest(cell));
}

class Transport : public Production {};

TEST_F(Transport, CartsMultiplyWithLevels) {
    Activate();
    const auto carts = ResourceCollectorCountWithLevelTierBoosts;
    struct {
        BuildingType type;
        int level;
        double count;
    } const cases[] = {
        {University, 50, 6},
        {Stockpile, 499, 8},
        {Stockpile, 500, 2 * 9},
        {FoodStore, 749, 9},
        {FoodStore, 750, 2 * 10},
        {FoodStore, 1099, 4 * 10},
        {FoodStore, 1100, 4 * 10 * 1.9},
        {FoodStore, 1299, 4 * 10 * 1.9 * 1.8},
    };
    for (const auto& [type, level, count] : cases) EXPECT_DOUBLE_EQ(carts(type, level), count) << level;
    EXPECT_NEAR(carts(Library, 2500), carts(Library, 1900), 1e-6 * carts(Library, 1900));
}

TEST_F(Transport, EachBuildingHasItsCapacity) {
    data->UniIntake = {10, 20};
    data->AcaIntake = {5};
    Activate();
    const auto ofACart = [&](BuildingType type) {
        return ResourceCollectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts(&contexts, type, 10);
    };
    EXPECT_NEAR(ofACart(FoodStore), 8.297, 0.001);
    EXPECT_DOUBLE_EQ(ofACart(Stockpile), 13.875);
    EXPECT_NEAR(ofACart(Library), 0.8789, 0.0001);
    EXPECT_EQ(ResourceCollectorCapacity(nullptr, University, 2, &contexts), 20);
    EXPECT_EQ(ResourceCollectorCapacity(nullptr, Academy, 50, &contexts), 5) << "the last row";
    EXPECT_EQ(ResourceCollectorCapacity(nullptr, Farm, 5, &contexts), 0);
    EXPECT_DOUBLE_EQ(LandConnectorCapacity(nullptr, BridgeSouthWestNorthEast, 1, &contexts), 221.25);
    EXPECT_EQ(LandConnectorCapacity(nullptr, Farm, 1, &contexts), 0);
    EXPECT_THROW(TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(University, 1), std::invalid_argument);

    GameEntity* store = contexts.game->CreateEntity();
    store->AddPosition({});
    Boost("GovB_C")->AddCartCapacityBoost(2, {}, ResourceType::Count);
    Boost("TransportBoostAuto3")->AddCartCapacityBoost(1.5, {}, ResourceType::Count);
    Boost("TransportBoostAuto1")->AddCartCapacityBoost(7, {}, ResourceType::Food);
    EXPECT_EQ(GetAutoCartBoostMultiplierForBuilding(&contexts, store), 3);
    EXPECT_EQ(ResourceCollectorCapacity(store, University, 1, &contexts), 30);
    contexts.cache->SetAggregatedResourceCollectorSpeed(2);
    EXPECT_EQ(ResourceCollectorLoadTime(contexts), 0.5f);
    EXPECT_EQ(ResourceCollectorCapacity(store, University, 1, &contexts), 60);
}

}  // namespace
}  // namespace game
