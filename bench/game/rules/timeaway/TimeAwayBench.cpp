// Kingdoms whose player comes back after a day and after a month, beside a single solve of their economy.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "tests/game/World.h"

namespace game {
namespace {

const std::vector<int64_t> kTiles{FullSize(300), FullSize(900)};

class BigKingdom : public World {
public:
    explicit BigKingdom(int64_t tiles) : World(5) {
        Kingdom::Found(contexts, static_cast<int>(tiles));
        Play(60, 0.1f);
    }
};

void OneSolve(benchmark::State& state) {
    BigKingdom world(state.range(0));
    for (auto _ : state) {
        world.contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
        world.PlayFrames(2);
    }
}
BENCHMARK(OneSolve)->ArgName("tiles")->ArgsProduct({kTiles})->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

void BeingAwayForDays(benchmark::State& state) {
    BigKingdom world(state.range(1));
    for (auto _ : state) {
        world.contexts.gameEvents->CreateEntity()->AddTimeLeapEvent(86400.0 * static_cast<double>(state.range(0)),
                                                                    false, {});
        world.PlayFrames(1);
        state.PauseTiming();
        world.PlayFrames(5);
        state.ResumeTiming();
    }
}
BENCHMARK(BeingAwayForDays)
    ->ArgNames({"days", "tiles"})
    ->ArgsProduct({{1, 30}, kTiles})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();

}  // namespace
}  // namespace game
