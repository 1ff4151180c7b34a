// A kingdom of 300 tiles whose player comes back after a day and after a month, beside a single solve of its economy.
#include <benchmark/benchmark.h>

#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "tests/game/World.h"

namespace game {
namespace {

class BigKingdom : public World {
public:
    BigKingdom() : World(5) {
        Kingdom::Found(contexts, 300);
        Play(60, 0.1f);
    }
};

void OneSolve(benchmark::State& state) {
    BigKingdom world;
    for (auto _ : state) {
        world.contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
        world.PlayFrames(2);
    }
}
BENCHMARK(OneSolve)->Unit(benchmark::kMillisecond);

void BeingAwayForDays(benchmark::State& state) {
    BigKingdom world;
    for (auto _ : state) {
        world.contexts.gameEvents->CreateEntity()->AddTimeLeapEvent(86400.0 * static_cast<double>(state.range(0)),
                                                                    false, {});
        world.PlayFrames(1);
        state.PauseTiming();
        world.PlayFrames(5);
        state.ResumeTiming();
    }
}
BENCHMARK(BeingAwayForDays)->Arg(1)->Arg(30)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
