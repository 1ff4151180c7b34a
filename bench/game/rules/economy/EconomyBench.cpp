// A whole solve of the economy, beside the solver library alone with the same five programs: without backlog, its three
// variants, and with backlog. All ways over the map are known.
#include <ClpSimplex.hpp>
#include <ClpSolve.hpp>
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/network/EconomyResolver.h"
#include "game/rules/economy/network/ReadSolution.h"
#include "game/rules/economy/solver/ClpModelHandle.h"
#include "tests/game/rules/economy/Kingdom.h"

namespace game {
namespace {

constexpr int kLargestMap = 5;
constexpr float kInterval = 15;

/// No map has so much land, so all the rest of the largest one becomes land too.
void MakeMoreLand(World& world) {
    for (const GameEntity* cell : world.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
        if (GameRules::IsBlockerTerrain(*cell)) world.Shape(GridEntityExt::GetCellPosition(*cell), TerrainType::Forest);
    }
}

Group<GameEntity>* Producers(World& world) {
    return world.contexts.game->GetGroup(
        GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::ResourceProducerAutoStart));
}

/// Kingdoms of one size are the same in all benchmarks.
World& KingdomOf(int producers) {
    static auto& worlds = *new std::map<int, std::unique_ptr<World>>;  // ends with the process
    std::unique_ptr<World>& world = worlds[producers];
    if (world) return *world;
    world = std::make_unique<World>(kLargestMap);
    if (producers > 500) MakeMoreLand(*world);
    for (int seed = 1; Producers(*world)->count() < producers; ++seed) {
        constexpr int kManyRounds = 50;  // some bring nothing but stores
        if (seed > kManyRounds) throw std::runtime_error("no land is left");
        BuildRandomKingdom(*world, producers - Producers(*world)->count(), seed);
    }
    return *world;
}

/// The programs of one solve, in numbers that the library can handle.
std::vector<LinearProgram> ProgramsOf(World& world) {
    std::vector<LinearProgram> programs;
    LinearProgram program;
    ClpRunner runner([](const std::string&) {}, [](const std::string&, bool) {});
    const auto keep = [&] {
        programs.push_back(program);
        programs.back().ScaleDown(0.01, 7.1);
    };
    EconomyNetwork without, with;
    NetworkBuilder(world.contexts).BuildNetwork(without, false);
    with = without;
    WriteProgram(world.contexts, {.intervalSeconds = kInterval}, without, program);
    keep();
    runner.RunProblem(program, 0.01, false, kInterval, 7.1f, 100000);
    for (LinearProgramPatch* variant :
         {&program.outputBottleneckDetectionVariant, &program.inputBottleneckDetectionVariant,
          &program.collectorOverloadTestVariant}) {
        variant->SetFlaggedColumnBoundsFromResult(program.nbl.lastResultColumnResult);
        program.ApplyPatch(*variant);
        keep();
        program.ApplyPatch(*variant);
    }
    ReadSolution(program, false, without);
    WriteProgram(world.contexts, {.withBacklog = true, .intervalSeconds = kInterval, .withoutBacklog = &without}, with,
                 program);
    keep();
    return programs;
}

void SolverLibraryAlone(benchmark::State& state) {
    const std::vector<LinearProgram> programs = ProgramsOf(KingdomOf(static_cast<int>(state.range(0))));
    for (auto _ : state) {
        for (const LinearProgram& program : programs) {
            ClpSimplex model;
            model.setLogLevel(0);
            model.setPrimalTolerance(ClpModelHandle::kTolerance);
            model.setDualTolerance(ClpModelHandle::kTolerance);
            model.loadProblem(program.Columns(), program.Rows(), program.start.data(), program.rowIdx.data(),
                              program.coefficient.data(), program.varLl.data(), program.varUl.data(),
                              program.objectives.data(), program.rowLl.data(), program.rowUl.data());
            ClpSolve options;
            options.setPresolveType(ClpSolve::presolveOn);
            model.initialSolve(options);
            if (model.status() != 0) state.SkipWithError("not solved");
        }
    }
    state.counters["columns"] = programs.front().Columns();
}

void FirstSolve(benchmark::State& state) {
    World& world = KingdomOf(static_cast<int>(state.range(0)));
    EconomyResolver(world.contexts).Do(false, kInterval, HexCoord::Invalid);
    for (auto _ : state) {
        state.PauseTiming();
        EconomyResolver resolver(world.contexts);
        state.ResumeTiming();
        if (!resolver.Do(false, kInterval, HexCoord::Invalid)) state.SkipWithError("not solved");
    }
}

/// What a start waits for, also when the player owns the whole of the largest map.
void FirstSolveOfAKingdom(benchmark::State& state) {
    World world(kLargestMap);
    Kingdom::Found(world.contexts, static_cast<int>(state.range(0)));
    world.PlayFrames(5);
    for (auto _ : state) {
        if (!EconomyResolver(world.contexts).Do(false, kInterval, HexCoord::Invalid)) state.SkipWithError("not solved");
    }
}

void SameNetworkAgain(benchmark::State& state) {
    World& world = KingdomOf(static_cast<int>(state.range(0)));
    EconomyResolver resolver(world.contexts);
    resolver.Do(false, kInterval, HexCoord::Invalid);
    for (auto _ : state) {
        if (!resolver.Do(false, kInterval, HexCoord::Invalid)) state.SkipWithError("not solved");
    }
}

/// One producer joins the network or leaves it before each solve.
void ABuildingMore(benchmark::State& state) {
    World& world = KingdomOf(static_cast<int>(state.range(0)));
    EconomyResolver resolver(world.contexts);
    resolver.Do(false, kInterval, HexCoord::Invalid);
    GameEntity& producer = *Producers(world)->GetEntities().front();
    for (auto _ : state) {
        producer.isResourceProducerAutoStart(!producer.isResourceProducerAutoStart());
        if (!resolver.Do(false, kInterval, HexCoord::Invalid)) state.SkipWithError("not solved");
    }
    producer.isResourceProducerAutoStart(true);
}

void ApplyResult(benchmark::State& state) {
    World& world = KingdomOf(static_cast<int>(state.range(0)));
    EconomyResolver resolver(world.contexts);
    resolver.Do(false, kInterval, HexCoord::Invalid);
    for (auto _ : state) resolver.Result.ApplyToSimulation(world.contexts);
}

void Sizes(benchmark::internal::Benchmark* bench) {
    bench->Arg(FullSize(100))->Arg(FullSize(300))->Arg(FullSize(1000))->Unit(benchmark::kMillisecond);
}

BENCHMARK(SolverLibraryAlone)->Apply(Sizes);
BENCHMARK(FirstSolve)->Apply(Sizes);
BENCHMARK(FirstSolveOfAKingdom)->Apply(Sizes)->MeasureProcessCPUTime();
BENCHMARK(SameNetworkAgain)->Apply(Sizes);
BENCHMARK(ABuildingMore)->Apply(Sizes);
BENCHMARK(ApplyResult)->Arg(FullSize(300))->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
