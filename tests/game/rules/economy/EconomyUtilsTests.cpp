#include "game/entities/CellStateTools.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/economy/EconomyUtils.h"
#include "tests/game/SmallMap.h"

namespace game {
namespace {

using enum ResourceType;
using namespace EconomyUtils;

/// Grains are worth 3 food, a farm makes grains.
class EconomyUtilsTests : public SmallMap {
protected:
    static constexpr HexCoord kCastle{0, 0}, kFarm{1, 0};

    EconomyUtilsTests() {
        data->BuildingProductionBaseTable[BuildingType::Farm] = {{Grains, 1}};
        data->BuildCostBaseTable[BuildingType::Farm] = {Curve(10)};
        Activate();
        At(kCastle).AddBuilding(BuildingType::Castle);
        At(kCastle).AddResourceTable({});
        At(kCastle).isGlobalResourceProvider(true);
        Own({kCastle, kFarm});
        At(kFarm).AddBuilding(BuildingType::Farm);
        At(kFarm).AddLevel(1);
    }

    ResourceList& Stock() { return At(kCastle).resourceTable().Amount; }
    int Events(const Matcher<GameEventsEntity>& kind) { return contexts.gameEvents->GetGroup(kind)->count(); }
};

TEST_F(EconomyUtilsTests, WhatCanBePaid) {
    const struct {
        ResourceList cost, available;
        bool canPay;
        float percent;
    } cases[] = {
        {{}, {}, true, 1},
        {{{Food, 10}}, {{Food, 9.995}}, true, 0.9995f},
        {{{Food, 10}}, {{Food, 9.98}}, false, 0.998f},
        {{{Food, 10}, {Wood, 10}}, {{Food, 5}}, false, 0.25f},
        {{{Grains, 1}}, {{Food, 5}}, false, 0},
    };
    for (const auto& [cost, available, canPay, percent] : cases) {
        EXPECT_EQ(CanPayCostWithRes(cost, available), canPay) << cost.ToString();
        EXPECT_FLOAT_EQ(CanPayPercent(cost, available), percent) << cost.ToString();
    }
}

TEST_F(EconomyUtilsTests, RefinedGoodsStandInForTheirCategory) {
    Stock() = {{Food, 50}, {Grains, 20}};
    EXPECT_TRUE(CanPayFromGlobal(game, {{Food, 110}}));
    EXPECT_FALSE(CanPayFromGlobal(game, {{Food, 111}}));
    EXPECT_FALSE(CanPayFromGlobal(game, {{Grains, 1}})) << "prices are in food, wood and science";

    // What a construction still needs is spoken for.
    AddOrExtendConstruction(At(kFarm), {{Food, 80}}, BuildingType::Farm, 2, false, false);
    ResourceList available;
    GetTotalAvailableResources(game, available);
    EXPECT_EQ(available[Food], 0);
    EXPECT_EQ(available[Grains], 10);
    EXPECT_TRUE(CanPayFromGlobal(game, {{Food, 30}}));
    EXPECT_FALSE(CanPayFromGlobal(game, {{Food, 31}}));

    EXPECT_EQ(TrySpendFromCell(80, Food, At(kCastle)), 80);
    EXPECT_EQ(Stock()[Food], 0);
    EXPECT_EQ(Stock()[Grains], 10);
    EXPECT_EQ(TrySpendFromCell(80, Food, At(kCastle)), 30) << "no more than there is";
    EXPECT_EQ(TrySpendFromCell(1, Wood, At(kCastle)), 0);
}

TEST_F(EconomyUtilsTests, AProductFillsItsStoreAndNothingElseHasALimit) {
    GameEntity& farm = At(kFarm);
    farm.AddResourceTable({{Grains, 98}});
    farm.AddResourceLimitTable({{Grains, 100}, {Food, 1}});
    const auto store = [&](ResourceType type, double amount, bool force = false) {
        return TryStoreInCell(contexts, farm, type, kFarm, kFarm, amount, {.forceOverLimit = force});
    };
    const auto isFull = [&] { return CellStateTools::HasAllCellStateFlags(farm, CellStates::OutputStorageFull); };
    EXPECT_EQ(store(Grains, 1), 0);
    EXPECT_FALSE(isFull());
    EXPECT_EQ(store(Grains, 5), 4);
    EXPECT_TRUE(isFull());
    EXPECT_EQ(Events(GameEventsMatcher::ResourceStoredEvent), 2);
    EXPECT_EQ(store(Grains, 5), 5);
    EXPECT_EQ(Events(GameEventsMatcher::ResourceStoredEvent), 2) << "nothing was stored";
    EXPECT_EQ(Events(GameEventsMatcher::ResourceTransferEvent), 0) << "nothing moved";
    EXPECT_EQ(ComputeOutputStorageFullness(farm), 1);
    EXPECT_EQ(store(Grains, 20, true), 0);
    EXPECT_EQ(farm.resourceTable().Amount[Grains], 120);
    EXPECT_EQ(store(Grains, 5), 25) << "what is above the limit goes with the next batch";
    EXPECT_EQ(store(Food, 50), 0);

    TryStoreInCastle(contexts, 7, Grains, kFarm);
    EXPECT_EQ(Stock()[Grains], 7);
    EXPECT_EQ(Events(GameEventsMatcher::ResourceTransferEvent), 1);
}

TEST_F(EconomyUtilsTests, ScreensAskWhatAnUpgradeTakes) {
    const auto afford = [this](double food) {
        contexts.viewModel->ReplaceTotalAvailableResources({{Food, food}}, {{Food, food}});
    };
    const double price = BalanceTools::BuildCost(BuildingType::Farm, 2, 1, contexts)[Food];
    afford(price / 2);
    EXPECT_FALSE(CanPayUpgradeFromGlobalPlusSelf(contexts, At(kFarm)).isPossible);
    EXPECT_FLOAT_EQ(CanPayUpgradeFromGlobalPlusSelf(contexts, At(kFarm)).percent, 0.5f);
    afford(price);
    EXPECT_TRUE(CanPayUpgradeFromGlobalPlusSelf(contexts, At(kFarm)).isPossible);
    EXPECT_FALSE(CanPayUpgradeTillNextBoostTier(contexts, At(kFarm)));
    afford(1e9);
    EXPECT_TRUE(CanPayUpgradeTillNextBoostTier(contexts, At(kFarm)));

    At(kFarm).AddConstruction(BuildingType::Farm, 4, {}, {}, {}, Count, false, false);
    EXPECT_EQ(DetermineNextLevel(At(kFarm)), 5) << "a running upgrade counts as done";
    EXPECT_EQ(DetermineNextLevel(At(kFarm), BuildingType::Sawmill), 1);
}

TEST_F(EconomyUtilsTests, HowLongThePlayerMustWait) {
    EXPECT_EQ(ProductionTimeEstimate(contexts, {{Food, 1}}).seconds, -1) << "nobody knows yet";
    contexts.resourceCollectors->SetResourceTransportCommitment({}, {}, {}, {});
    contexts.resourceCollectors->SetTotalTransportByType({{Grains, 1}, {Wood, 2}}, {}, {}, {}, {}, {}, {}, {}, {});
    contexts.viewModel->SetTotalAvailableResources({{Food, 10}}, {{Food, 10}});
    const auto estimate = [this](const ResourceList& cost) {
        const Estimate answer = ProductionTimeEstimate(contexts, cost);
        return std::pair(answer.seconds, answer.slowest);
    };
    EXPECT_EQ(estimate({{Food, 10}}), std::pair(0.0, Count));
    EXPECT_EQ(estimate({{Food, 40}}), std::pair(10.0, Count)) << "no other is missing";
    EXPECT_EQ(estimate({{Food, 40}, {Wood, 40}}), std::pair(20.0, Wood));
    EXPECT_TRUE(std::isnan(estimate({{Science, 1}}).first));
}

TEST_F(EconomyUtilsTests, TheNumberOfAffordableTilesEnds) {
    data->BuildCostBaseTable[BuildingType::Settlement] = {Curve(10, 1, 2)};
    Activate();
    const LandPurchase purchase = CanBuyLandAmount(contexts, 1e4);
    EXPECT_GT(purchase.amount, 1);
    EXPECT_LE(purchase.totalFood, 1e4);
    EXPECT_GT(CanBuyLandAmount(contexts, 1e30).amount, purchase.amount) << "beside so much food the price is nothing";
    data->BuildCostBaseTable[BuildingType::Settlement] = {Curve(0)};
    Activate();
    EXPECT_EQ(CanBuyLandAmount(contexts, 1e4).amount, 0) << "free land has no number";
}

}  // namespace
}  // namespace game
