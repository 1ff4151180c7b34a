// The largest map of the campaign with 300 tiles of the player's, beside a bare walk over its cells.
#include <benchmark/benchmark.h>
#include <iostream>

#include "bench/FullSize.h"
#include "engine/storage/Preferences.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/prestige/GameReset.h"
#include "tests/game/World.h"

namespace game {
namespace {

constexpr int kLargestMap = 5;

/// With room for all that it makes.
std::unique_ptr<World> MakeKingdom(int tiles, bool useDebugSystems = false) {
    // On the heap, so the caller can keep the world or end it at a moment of its choice.
    auto world = std::make_unique<World>(kLargestMap, useDebugSystems);
    GameContext& game = *world->contexts.game;
    Kingdom::Found(world->contexts, tiles);
    world->Play(1);
    for (const GameEntity* cell : game.GetGroup(GameMatcher::ResourceLimitTable)->GetEntities()) {
        // A reference into the component: the limits change in place, without replacing the
        // component.
        ResourceList& limits = cell->resourceLimitTable().Max;
        // Walks over a copy, because SetResource writes to the very list that is being walked.
        for (const auto& [type, limit] : limits.Copy()) limits.SetResource(type, std::numeric_limits<double>::max());
    }
    // Lets the kingdom run in before anything is measured. In builds with the sanitizers this is 2
    // instead of 60.
    world->Play(static_cast<float>(FullSize(60)));
    return world;
}

void BareWalkOverTheCells(benchmark::State& state) {
    World world(kLargestMap);
    Group<GameEntity>* cells = world.contexts.game->GetGroup(GameMatcher::Terrain);
    for (auto _ : state) {
        int forests = 0;
        // Reads one component of each cell, which is about the least that a system going over the
        // map has to do.
        for (const GameEntity* cell : cells->GetEntities()) forests += cell->terrain().Type == TerrainType::Forest;
        benchmark::DoNotOptimize(forests);
    }
    state.counters["cells"] = cells->count();
}
BENCHMARK(BareWalkOverTheCells)->Unit(benchmark::kMicrosecond);

void FoundKingdom(benchmark::State& state) {
    for (auto _ : state) {
        // Making the empty world is left out. NewWorld measures that.
        state.PauseTiming();
        auto world = std::make_unique<World>(kLargestMap);
        state.ResumeTiming();
        Kingdom::Found(world->contexts, FullSize(300));
        world->PlayFrames(1);
        state.PauseTiming();
        // Ends the world while the clock stands still. Left to the end of the pass, its destructor
        // would be measured.
        world.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(FoundKingdom)->Unit(benchmark::kMillisecond);

void NewWorld(benchmark::State& state) {
    // Measures the making and the destruction of a world, since it goes out of scope in each pass.
    for (auto _ : state) World world(kLargestMap);
}
BENCHMARK(NewWorld)->Unit(benchmark::kMicrosecond);

/// From a kingdom to the next run on the same map, with the saves of both. The solver's thread ends with the old world.
void ResetOfAKingdom(benchmark::State& state) {
    // The reset writes saves. With preferences in a folder of their own they don't touch other
    // ones, and the folder can be removed whole at the end.
    const auto folder = std::filesystem::temp_directory_path() / "wainwright-bench";
    std::filesystem::create_directories(folder);
    engine::Preferences::Main().Open(folder / "preferences");
    for (auto _ : state) {
        state.PauseTiming();
        const auto world = MakeKingdom(FullSize(300));
        world->contexts.gameMetaState->ReplaceMapCampaignNext(kLargestMap);
        // Only asks for the reset. It happens in the measured frame below.
        GameReset::Begin(world->contexts);
        state.ResumeTiming();
        world->PlayFrames(1);
        state.PauseTiming();
        // A new run starts with a single tile. Any other number means that the frame did not reset
        // the kingdom, and its time would say nothing.
        if (GameContextExt::GetTotalLandAmount(*world->contexts.game) != 1) state.SkipWithError("no reset");
        // From here to the end of the pass the clock runs again, so it includes the destruction of
        // the world.
        state.ResumeTiming();
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(ResetOfAKingdom)->Unit(benchmark::kMillisecond)->Iterations(FullSize(3));

// One frame of a kingdom that has already run in, with nothing built or claimed from outside.
void SteadyFrame(benchmark::State& state) {
    const auto world = MakeKingdom(FullSize(300));
    for (auto _ : state) world->PlayFrames(1);
    state.counters["tiles"] = GameContextExt::GetTotalLandAmount(*world->contexts.game);
}
BENCHMARK(SteadyFrame)->Unit(benchmark::kMicrosecond);

/// The solver's threads count too.
void MinutesOfPlay(benchmark::State& state) {
    const auto world = MakeKingdom(FullSize(300));
    // The argument is in minutes: 10 plays 600 seconds. All passes use the same world, so each
    // goes on where the last one ended.
    for (auto _ : state) world->Play(60 * static_cast<float>(state.range(0)));
}
BENCHMARK(MinutesOfPlay)
    ->Arg(FullSize(10))
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->Iterations(FullSize(3));

/// Frames of the same kingdom, measured system by system: prints which of them take longest.
void SteadyFrameBySystem(benchmark::State& state) {
    // Always 300 tiles, in builds with the sanitizers too. The debug systems are what keeps the
    // times.
    const auto world = MakeKingdom(300, true);
    // Drops what was gathered while the kingdom was founded and run in, so that only the frames
    // below are printed.
    world->Systems().ResetTimingData();
    for (auto _ : state) world->PlayFrames(1);
    std::cout << world->Systems().GetTimingData();
}
BENCHMARK(SteadyFrameBySystem)->Unit(benchmark::kMicrosecond)->Iterations(1000);

/// With the frames that it takes until the next land can be claimed.
void ClaimOfATile(benchmark::State& state) {
    const auto world = MakeKingdom(FullSize(300));
    Group<GameEntity>* frontier = world->contexts.game->GetGroup(GameMatcher::LockState);
    for (auto _ : state) {
        state.PauseTiming();
        const GameEntity* next = nullptr;
        // Goes on to the end and takes the last cell that fits. The clock stands still, so the
        // length of this search doesn't matter.
        for (const GameEntity* cell : frontier->GetEntities())
            if (GridEntityExt::IsUnlockable(*cell) && !cell->hasBuilding()) next = cell;
        if (!next) return state.SkipWithError("no land left");
        state.ResumeTiming();
        // The claim goes in as an event, as the systems take it up in the next frame.
        world->contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Settlement,
                                                                  GridEntityExt::GetCellPosition(*next), 1, false);
        world->PlayFrames(2);
    }
}
// The kingdom grows with each claim, so the fixed number of passes also fixes its size: at most
// 100 more tiles, or 3 with the sanitizers.
BENCHMARK(ClaimOfATile)->Unit(benchmark::kMicrosecond)->Iterations(FullSize(100));

}  // namespace
}  // namespace game
