// A kingdom of 300 tiles and 600 carts on the largest map: what the main thread does for a save, what the save's own
// thread does, and a load, beside the bare reading of the text.
#include <benchmark/benchmark.h>

#include "game/rules/building/BuildingPrices.h"
#include "game/saves/GameLoadSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "tests/game/World.h"

namespace game {
namespace {

class Kingdom : public World {
public:
    Kingdom() : World(5) {
        GameContext& game = *contexts.game;
        int tiles = 300;
        for (GameEntity* cell : game.GetGroup(GameMatcher::Terrain)->GetEntities()) {
            if (tiles-- == 0) break;
            cell->isPlayerOwned(true);
            cell->ReplaceLevel(tiles);
            cell->ReplaceResourceTable({{ResourceType::Food, tiles + 0.1}, {ResourceType::Wood, tiles / 3.0}});
            for (const int number : {0, 1}) SendCart(GridEntityExt::GetCellPosition(*cell), number);
        }
    }

private:
    void SendCart(HexCoord home, int number) {
        GameEntity* cart = contexts.game->CreateEntity();
        const std::vector<HexCoord> route{home, {1, 0}, {2, 0}, {3, 0}, home};
        const ResourceCollectorJobList jobs{route, std::vector(5, ResourceType::Wood), {0.1, 0.2, 0, 0, -7}, 1};
        cart->AddResourceCollector(home, number, jobs, jobs, 1);
        cart->AddPosition({0.1f, 0.2f, 0});
        cart->AddPath(route, 1);
        cart->AddMoverDestination({{0.5f, 1}, {2, 3}});
        cart->AddResourceTable({{ResourceType::Wood, 0.7}});
        cart->AddFsmData(FsmData_FsmState::GotoTarget, FsmData_FsmType::ResourceCollector);
        cart->AddTimestamp(1, 2, 3);
    }
};

void SnapshotOnTheMainThread(benchmark::State& state) {
    Kingdom kingdom;
    for (auto _ : state) {
        auto save = GameSaveSystem::TakeSnapshot(kingdom.contexts);
        state.PauseTiming();  // another thread lets go of it
        state.counters["entities"] = static_cast<double>(save->Data.size());
        save.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(SnapshotOnTheMainThread)->Unit(benchmark::kMicrosecond);

void TextOnItsOwnThread(benchmark::State& state) {
    Kingdom kingdom;
    const auto save = GameSaveSystem::TakeSnapshot(kingdom.contexts);
    size_t bytes = 0;
    for (auto _ : state) bytes = SaveText::Pack(SaveText::ToJson(*save)).size();
    state.counters["bytes"] = static_cast<double>(bytes);
}
BENCHMARK(TextOnItsOwnThread)->Unit(benchmark::kMicrosecond);

void BareReadingOfTheText(benchmark::State& state) {
    Kingdom kingdom;
    const std::string text = SaveText::ToJson(*GameSaveSystem::TakeSnapshot(kingdom.contexts));
    for (auto _ : state) benchmark::DoNotOptimize(engine::JsonDocument(text).Root().Count());
}
BENCHMARK(BareReadingOfTheText)->Unit(benchmark::kMicrosecond);

void Load(benchmark::State& state) {
    Kingdom kingdom;
    const std::string text = SaveText::Pack(SaveText::ToJson(*GameSaveSystem::TakeSnapshot(kingdom.contexts)));
    for (auto _ : state) {
        Contexts contexts;
        BalanceTools::InitForContext(contexts);
        GameLoadSystem::Reload(contexts, *SaveText::Unpack(text).game);
    }
}
BENCHMARK(Load)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
