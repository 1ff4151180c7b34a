#include <benchmark/benchmark.h>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/entities/Contexts.h"
#include "game/rules/economy/BoostedProduction.h"

namespace game {
namespace {

constexpr double kBase = 10;
constexpr float kGrowth = 1.12f;

/// A farm that costs food and wood, and its production.
std::shared_ptr<const BalanceData> FarmAlone() {
    auto data = std::make_shared<BalanceData>();
    const BuildCostInfo curve{{{kBase, 1, 1, 0, kGrowth}}};
    data->BuildCostBaseTable[BuildingType::Farm] = {curve, curve};
    data->BuildingProductionBaseTable[BuildingType::Farm] = {{ResourceType::Grains, 2}};
    return data;
}

void UpgradeOfAHundredLevels(benchmark::State& state) {
    const BalanceTools::Using rules(FarmAlone());
    for (auto _ : state) benchmark::DoNotOptimize(BalanceTools::UpgradeCost(BuildingType::Farm, 100, 100));
}
BENCHMARK(UpgradeOfAHundredLevels);

void BarePowers(benchmark::State& state) {
    for (auto _ : state) {
        double food = 0, wood = 0;
        for (int level = 101; level <= 200; ++level) {
            food += kBase * std::pow(double{kGrowth}, level);
            wood += kBase * std::pow(double{kGrowth}, level);
            benchmark::DoNotOptimize(food);
            benchmark::DoNotOptimize(wood);
        }
    }
}
BENCHMARK(BarePowers);

void ProductionWithAllBoosts(benchmark::State& state) {
    const BalanceTools::Using rules(FarmAlone());
    Contexts contexts;
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            BalanceTools::BuildingProductionWithAllBoosts(contexts, BuildingType::Farm, 100, HexCoord::Zero));
    }
}
BENCHMARK(ProductionWithAllBoosts);

void BareListOfOne(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(std::make_shared<std::vector<double>>(1, 2.0));
}
BENCHMARK(BareListOfOne);

}  // namespace
}  // namespace game
