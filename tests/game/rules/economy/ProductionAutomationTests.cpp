#include "game/rules/economy/EconomyUtils.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

TEST(ProductionAutomationTests, ABuildingIsAutomatedOnceAndForAPrice) {
    using enum ResourceType;
    Realm realm;
    const HexCoord place = GridEntityExt::GetCellPosition(realm.Castle()) + HexCoord{1, 0};
    GameEntity& cell = realm.Shape(place, TerrainType::Forest);
    realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Woodcutter, place, 3, false);
    realm.PlayFrames(2);
    const auto buy = [&](int times) {
        for (int i = 0; i < times; ++i)
            realm.contexts.input->CreateEntity()->AddBuyProductionAutomationInputCommand(place);
        realm.PlayFrames(1);
        EXPECT_EQ(realm.contexts.input->GetGroup(InputMatcher::BuyProductionAutomationInputCommand)->count(), 0);
    };

    realm.Stock().SetResource(Wood, 100);
    buy(1);
    EXPECT_FALSE(cell.hasConstruction());

    realm.Stock().SetResource(Wood, 1000);
    buy(2);
    ASSERT_TRUE(cell.hasConstruction());
    EXPECT_NEAR(cell.construction().ResourcesNeeded[Wood], 113.35, 0.01) << "the second order costs nothing";
    EXPECT_EQ(cell.construction().Level, 3);

    realm.Play(60);
    EXPECT_FALSE(cell.hasConstruction());
    EXPECT_TRUE(cell.isResourceProducerAutoStart() && cell.isResourceCollectorTarget());
    buy(1);
    EXPECT_FALSE(cell.hasConstruction()) << "it is automatic already";
}

TEST(ProductionAutomationTests, CartsAreBoughtOnceForABuildingThatWorksByItself) {
    Realm realm;
    const HexCoord place = GridEntityExt::GetCellPosition(realm.Castle()) + HexCoord{1, 0};
    GameEntity& cell = realm.Shape(place, TerrainType::Forest);
    realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Woodcutter, place, 9, false);
    realm.PlayFrames(2);
    cell.isResourceProducerAutoStart(true);
    realm.FillTheStores();
    const auto buyTwice = [&] {
        for (int i = 0; i < 2; ++i) realm.contexts.input->CreateEntity()->AddBuyCollectionAutomationInputCommand(place);
        realm.PlayFrames(1);
        EXPECT_EQ(realm.contexts.input->GetGroup(InputMatcher::BuyCollectionAutomationInputCommand)->count(), 0);
    };
    buyTwice();
    EXPECT_FALSE(cell.hasConstruction()) << "its level is too low";

    cell.ReplaceLevel(10);
    buyTwice();
    ASSERT_TRUE(cell.hasConstruction());
    EXPECT_EQ(cell.construction().ResourcesNeeded[ResourceType::Wood], 10365) << "the second order costs nothing";
    realm.Play(60);
    EXPECT_FALSE(cell.hasConstruction());
    EXPECT_TRUE(cell.isResourceCollectorTarget());
    EXPECT_EQ(cell.level().Data, 10);
}

TEST(ProductionAutomationTests, WhatIsBeingBuiltStaysSo) {
    Realm realm;
    const HexCoord place = GridEntityExt::GetCellPosition(realm.Castle()) + HexCoord{1, 0};
    GameEntity& cell = realm.Shape(place, TerrainType::Forest);
    const auto begin = [&] {
        if (cell.hasConstruction()) cell.RemoveConstruction();
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Woodcutter, place, 1, false);
        realm.PlayFrames(2);
        realm.FillTheStores();
    };
    begin();
    realm.Order(place, BuildingType::Woodcutter);
    realm.contexts.input->CreateEntity()->AddBuyProductionAutomationInputCommand(place);
    realm.Play(60);
    EXPECT_FALSE(cell.hasConstruction());
    EXPECT_TRUE(cell.isResourceProducerAutoStart());
    EXPECT_EQ(cell.level().Data, 2) << "an upgrade ordered in the same frame";

    cell.isResourceProducerAutoStart(false);
    begin();
    cell.AddConstruction(BuildingType::Farm, 1, {{ResourceType::Food, 1e40}}, {{ResourceType::Food, 1e40}}, {},
                         ResourceType::Count, false, false);
    realm.contexts.input->CreateEntity()->AddBuyProductionAutomationInputCommand(place);
    realm.PlayFrames(2);
    EXPECT_EQ(cell.construction().Type, BuildingType::Farm) << "that takes the place of the old building";
}

}  // namespace
}  // namespace game
