// What the backend does for an uploaded save, with ten slots in its file and with 10,000, beside reading the save
// alone; and for the openings in its log, of which each takes as long as the others.
#include <benchmark/benchmark.h>

#include "backend/service/Answers.h"
#include "backend/service/Checkpoint.h"
#include "bench/FullSize.h"
#include "engine/storage/Files.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveText.h"
#include "tests/game/World.h"

namespace backend {
namespace {

/// A kingdom of 300 tiles on the largest map.
const std::string& Save() {
    // Built at the first call and then kept, so both benchmarks work on the same text. They call
    // this before their loops, which leaves the making of the world out of the measured time.
    static const std::string save = [] {
        game::World world(5);
        int tiles = 300;
        for (game::GameEntity* cell : world.contexts.game->GetGroup(game::GameMatcher::Terrain)->GetEntities()) {
            // Counts 300 down to 0 and stops before the 301st cell. The first cell gets level 299
            // and 299.1 food, the last level 0 and 0.1 food.
            if (tiles-- == 0) break;
            cell->isPlayerOwned(true);
            cell->ReplaceLevel(tiles);
            // The thirds, such as 299 / 3.0, mostly have no short decimal form.
            cell->ReplaceResourceTable(
                {{game::ResourceType::Food, tiles + 0.1}, {game::ResourceType::Wood, tiles / 3.0}});
        }
        return game::SaveText::Pack(game::SaveText::ToJson(*game::GameSaveSystem::TakeSnapshot(world.contexts)));
    }();
    return save;
}

// Only unpacks the text. It shows how much of an upload goes into reading rather than into the
// store and the answer.
void ReadingAlone(benchmark::State& state) {
    const std::string& save = Save();
    for (auto _ : state) benchmark::DoNotOptimize(game::SaveText::Unpack(save));
}
BENCHMARK(ReadingAlone)->Unit(benchmark::kMicrosecond);

// Sends the same save again and again as one player. Each pass goes on from the version that the
// pass before it was given, so the passes form one chain of uploads and can't be reordered.
void Upload(benchmark::State& state) {
    const std::string& save = Save();
    // The number of slots is part of the name, so that the runs with different arguments don't
    // share a file.
    const std::filesystem::path file = engine::Files::DataFolder() / ("slots" + std::to_string(state.range(0)));
    Store store(file, "key", Database::Readers::None);
    store.Do([&](Store::Tables& tables) {
        // All of these slots have the SaveId and the Maker that the upload comes from. They differ
        // in Pw and Version only, so the upload finds them all under its own player.
        for (int64_t i = 0; i < state.range(0); ++i)
            Slots(tables).Put(
                {.SaveId = "player", .Pw = std::to_string(i), .Maker = "player", .Version = std::to_string(i)},
                "small");
        return 0;
    });
    Guesses guesses;
    // "own" is not among the numbers that the slots above have as Pw.
    const game::RequestBundle bundle{.Id = 1, .SaveId = "player", .Pw = "own", .Version = 1000, .Requests = {}};
    // The request shares this object rather than holding a copy. That is how the loop can change
    // LastSaveVersionId in a request that is itself const.
    const auto data = std::make_shared<game::SaveGameRequestData>();
    data->SaveGame = save;
    const game::Request request{.Type = game::RequestType::SaveGame, .Id = 1, .Payload = data};
    for (auto _ : state) {
        // The same moment in every pass, so no time goes by between the uploads.
        const auto now = engine::DateTimeOffset::FromUnixSeconds(1'800'000'000);
        const auto answer = Answers(store, guesses, "player", bundle, save.size(), now).To(request);
        const auto* const saved = dynamic_cast<const game::SaveGameResponseData*>(answer.get());
        // The cast gives null for an answer of another type. Without this check a refusal, which
        // may be quicker, would be measured as an upload.
        if (!saved || saved->VersionCode.empty()) return state.SkipWithError("it was refused");
        data->LastSaveVersionId = saved->VersionCode;
    }
}
BENCHMARK(Upload)->Arg(10)->Arg(FullSize(10'000))->Unit(benchmark::kMicrosecond);

/// So many chests were opened since the last checkpoint. Others wait for it.
void Confirmation(benchmark::State& state) {
    const game::World world(1);
    game::GameMetaStateContext log;
    game::GameMetaStateEntity& chest = *log.CreateEntity();
    chest.AddTxBVer(game::BalanceTools::Data().DataVersion);
    chest.AddTxProductId("Lc.Green.1");
    chest.AddItemId(1);
    // Items 2 to 999, which makes 998 of them. Number 1 is the chest.
    for (int i = 2; i < 1000; ++i) {
        game::GameMetaStateEntity& item = *log.CreateEntity();
        item.AddTxProductId("item " + std::to_string(i));
        item.AddItemId(i);
    }
    for (int i = 0; i < state.range(0); ++i) {
        game::GameMetaStateEntity& entry = *log.CreateEntity();
        entry.AddTxItemsConsumed({1});
        // Goes around the 998 items: 0 gives 2, 997 gives 999, and 998 gives 2 again. So every id
        // named here has an entry in the log.
        entry.AddTxItemsCreated({2 + i % 998});
        entry.AddTx(i + 1, game::Tx_TxType::ConsumeItem);
    }
    for (auto _ : state) benchmark::DoNotOptimize(MakeCheckpoint(log, {.Secret = "a"}));
    // Counts openings rather than passes, so the rates for both arguments can be compared
    // directly.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Confirmation)->Arg(1000)->Arg(FullSize(200'000))->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace backend
