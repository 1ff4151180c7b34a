// What the solver's thread costs the main one, in a kingdom of 300 tiles, beside a bare copy of all stocks.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/rules/economy/solver/EconomyWorker.h"
#include "tests/game/rules/economy/Kingdom.h"

namespace game {
namespace {

std::unique_ptr<World> MakeKingdom() {
    auto world = std::make_unique<World>(5);
    BuildRandomKingdom(*world, FullSize(300), 1);
    world->Play(2);
    return world;
}

void BareCopyOfAllStocks(benchmark::State& state) {
    const auto world = MakeKingdom();
    Group<GameEntity>* stocks = world->contexts.game->GetGroup(GameMatcher::ResourceTable);
    for (auto _ : state) {
        for (const GameEntity* cell : stocks->GetEntities())
            benchmark::DoNotOptimize(cell->resourceTable().Amount.Copy());
    }
}
BENCHMARK(BareCopyOfAllStocks)->Unit(benchmark::kMicrosecond);

/// All that has changed in 15 seconds of play.
void CopyOfTheGame(benchmark::State& state) {
    const auto world = MakeKingdom();
    Contexts copy;
    StateCopySyncer syncer(world->contexts, copy);
    syncer.Update();
    for (auto _ : state) {
        state.PauseTiming();
        world->Play(15);
        state.ResumeTiming();
        syncer.Update();
    }
}
BENCHMARK(CopyOfTheGame)->Unit(benchmark::kMicrosecond)->Iterations(5);

void ApplyingAResult(benchmark::State& state) {
    const auto world = MakeKingdom();
    EconomyWorker worker(world->contexts);
    worker.Ask({.intervalSeconds = 15, .isUrgent = true});
    if (!worker.WaitForAnswer(60) || !worker.Result().Success) return state.SkipWithError("no result");
    for (auto _ : state) worker.Result().ApplyToSimulation(world->contexts);
}
BENCHMARK(ApplyingAResult)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
