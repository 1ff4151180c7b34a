// What governors cost a large kingdom: their boosts on 300 tiles after a deployment, and the possible merges of 300 of
// them. Beside them the bare walks over the same buildings and traits.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "tests/game/World.h"

namespace game {

class CreateGovernorBoostsSystem;

namespace {

struct GovernedKingdom {
    GovernedKingdom() {
        Kingdom::Found(world.contexts, FullSize(300));
        world.Play(1);
        systems.Add(MakeSystem<CreateGovernorBoostsSystem>({world.contexts, systems, false}));
        systems.Initialize();
        governors = GovernorTools::GetLivingGovernors(meta);
    }
    /// More of the same, to 300.
    void Crowd() {
        const size_t first = governors.size();
        for (size_t i = 0; governors.size() < 300; ++i) {
            const GameMetaStateEntity& like = *governors[i % first];
            GameMetaStateEntity& governor = *meta.CreateEntity();
            governor.AddItemId(1'000'000 + static_cast<int>(i));
            governor.AddTxProductId(like.txProductId().Data);
            governor.AddGovernorTraits(like.governorTraits().Roll, like.governorTraits().Degree);
            governors.push_back(&governor);
        }
    }

    World world{5};
    GameMetaStateContext& meta = *world.contexts.gameMetaState;
    FreezableFeature systems{"Governors", world.contexts};
    std::vector<GameMetaStateEntity*> governors;
};

void BoostsAfterADeployment(benchmark::State& state) {
    GovernedKingdom kingdom;
    GameMetaStateEntity* const governor =
        GovernorTools::GetDeployedGovernor(kingdom.world.contexts, kingdom.world.Castle(), 0);
    int level = 0;
    for (auto _ : state) {
        governor->ReplaceLevel(1 + ++level % 2);  // all boosts change
        kingdom.systems.Execute();
    }
    int boosts = 0;
    for (const GameEntity* boost : kingdom.world.contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities())
        boosts += boost->boostId().Data.starts_with("GovB");
    state.counters["boosts"] = boosts;
}
BENCHMARK(BoostsAfterADeployment)->Unit(benchmark::kMicrosecond);

void AWalkOverTheBuildings(benchmark::State& state) {
    GovernedKingdom kingdom;
    const auto* buildings =
        kingdom.world.contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned));
    for (auto _ : state) {
        for (const GameEntity* cell : buildings->GetEntities()) benchmark::DoNotOptimize(cell->building().Data);
    }
    state.counters["tiles"] = buildings->count();
}
BENCHMARK(AWalkOverTheBuildings)->Unit(benchmark::kMicrosecond);

void PossibleMerges(benchmark::State& state) {
    GovernedKingdom kingdom;
    kingdom.Crowd();
    for (auto _ : state)
        benchmark::DoNotOptimize(GovernorMergeUpgradeCacheBuilder::BuildCache(kingdom.world.contexts).size());
    state.counters["governors"] = static_cast<double>(kingdom.governors.size());
}
BENCHMARK(PossibleMerges)->Unit(benchmark::kMicrosecond);

void AWalkOverTheTraits(benchmark::State& state) {
    GovernedKingdom kingdom;
    kingdom.Crowd();
    for (auto _ : state) {
        for (const GameMetaStateEntity* governor : GovernorTools::GetLivingGovernors(kingdom.meta)) {
            for (const auto& [id, degree] : governor->governorTraits().Degree) benchmark::DoNotOptimize(degree);
        }
    }
}
BENCHMARK(AWalkOverTheTraits)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
