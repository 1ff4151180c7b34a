// All systems of boosts on 300 tiles with their edicts, beside a bare walk over the boosts.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Spiral.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "tests/game/World.h"

namespace game {

class UpdatePrestigeProductionBoostSystem;
class CreateBuildingBoostsSystem;
class CreateGlobalAdBoostsSystem;
class AttachBoostEffectForBoostIdSystem;
class ProcessBoostFsmSystem;
class UpdateMaximumBuildingBoostsSystem;
class CreateBoostsForPermaUpgradeSystem;
class ActivateGlobalBoostsSystem;
class CreateBoostsFromTechLevelSystem;
class CreateBoostsFromIapSystem;
class CreateBoostsFromMapProgressSystem;
class CreateBoostsFromAdjacencySystem;
class AggregatedGlobalProductionBoostsSystem;
class AggregatedGlobalCartCapacityBoostsSystem;
class AggregatedGlobalPrestigeBoostsSystem;
class AggregatedGlobalResourceCollectorSpeedSystem;

namespace {

/// Beside the world's own systems, so that they can be run alone.
template <class... System>
void AddSystems(FreezableFeature& group, Contexts& contexts) {
    (group.Add(MakeSystem<System>({contexts, group, false})), ...);
}

struct BoostedKingdom {
    BoostedKingdom() {
        world.Research(12);
        world.Castle().ReplaceLevel(100);
        for (const HexCoord place : GridExt::Spiral(11).subspan(1, FullSize(300))) {
            world.Shape(place, TerrainType::Grassland);
            world.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Farm, place, 8, true);
        }
        world.Play(10);
        AddSystems<UpdatePrestigeProductionBoostSystem, CreateBuildingBoostsSystem, CreateGlobalAdBoostsSystem,
                   AttachBoostEffectForBoostIdSystem, ProcessBoostFsmSystem, UpdateMaximumBuildingBoostsSystem,
                   CreateBoostsForPermaUpgradeSystem, ActivateGlobalBoostsSystem, CreateBoostsFromTechLevelSystem,
                   CreateBoostsFromIapSystem, CreateBoostsFromMapProgressSystem, CreateBoostsFromAdjacencySystem,
                   AggregatedGlobalProductionBoostsSystem, AggregatedGlobalCartCapacityBoostsSystem,
                   AggregatedGlobalPrestigeBoostsSystem, AggregatedGlobalResourceCollectorSpeedSystem>(systems,
                                                                                                       world.contexts);
    }
    Group<GameEntity>* Buildings() {
        return world.contexts.game->GetGroup(
            GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level, GameMatcher::PlayerOwned));
    }
    Group<GameEntity>* Boosts() { return world.contexts.game->GetGroup(GameMatcher::BoostId); }
    void Count(benchmark::State& state) {
        state.counters["tiles"] = Buildings()->count();
        state.counters["boosts"] = Boosts()->count();
    }

    World world;
    FreezableFeature systems{"Boosts", world.contexts};
};

void BareWalkOverTheBoosts(benchmark::State& state) {
    BoostedKingdom kingdom;
    for (auto _ : state) {
        int active = 0;
        for (const GameEntity* boost : kingdom.Boosts()->GetEntities()) active += boost->isBoostActive();
        benchmark::DoNotOptimize(active);
    }
    kingdom.Count(state);
}
BENCHMARK(BareWalkOverTheBoosts)->Unit(benchmark::kMicrosecond);

void SteadyFrameOfBoosts(benchmark::State& state) {
    BoostedKingdom kingdom;
    for (auto _ : state) kingdom.systems.Execute();
    kingdom.Count(state);
}
BENCHMARK(SteadyFrameOfBoosts)->Unit(benchmark::kMicrosecond);

void ChangeAtOneTile(benchmark::State& state) {
    BoostedKingdom kingdom;
    GameEntity& cell = *kingdom.Buildings()->GetEntities()[FullSize(100)];
    for (auto _ : state) {
        cell.ReplaceLevel(cell.level().Data);
        cell.ReplaceBuilding(cell.building().Data);
        kingdom.systems.Execute();
    }
    kingdom.Count(state);
}
BENCHMARK(ChangeAtOneTile)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
