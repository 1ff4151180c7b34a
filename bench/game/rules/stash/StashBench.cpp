// A log of 10,000 transactions that the backend has not confirmed: what screens ask of it when they open, and what the
// main thread does with it for a save, beside a bare look at each entry.
#include <benchmark/benchmark.h>

#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "tests/game/World.h"

namespace game {
namespace {

class LongLog : public World {
public:
    static constexpr int kEntries = 10'000;

    LongLog() {
        TransactionTools::EnsureInitialCheckpoint(meta);
        for (int id = 1; id <= kEntries; ++id) Add(id);
    }

    GameMetaStateContext& meta = *contexts.gameMetaState;

private:
    void Add(int id) {
        constexpr const char* kProducts[] = {"Lc.Green.1", "Pu.Prd.Food.1", "Tb.Prd.All.1", "Cof.Food.1"};
        const char* const product = kProducts[id % 4];
        GameMetaStateEntity& item = *meta.CreateEntity();
        item.AddTxProductId(product);
        item.AddTxOrigin(id);
        if (id % 4 == 0) {
            item.AddTxSeed(id);
            item.AddTxBVer(25);
        }
        item.AddItemId(id);
        if (id % 8 < 6) item.isItemConsumed(true);
        GameMetaStateEntity& entry = *meta.CreateEntity();
        if (id % 2 == 0) {
            entry.AddTxProductId(product);
            entry.AddGemDelta(id % 3 - 1);
            entry.AddTxItemsCreated({id});
        } else {
            entry.AddTxItemsConsumed({id - 1});
            entry.AddTxItemsCreated({id});
        }
        entry.AddTx(id, id % 2 == 0 ? Tx_TxType::Gem2Item : Tx_TxType::ConsumeItem);
    }
};

template <class Ask>
void Measure(benchmark::State& state, Ask ask) {
    LongLog log;
    for (auto _ : state) benchmark::DoNotOptimize(ask(log));
}

void ALookAtEachEntry(benchmark::State& state) {
    Measure(state, [](LongLog& log) {
        int sum = 0;
        for (const GameMetaStateEntity* entry : log.meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities())
            sum += entry->tx().Id;
        return sum;
    });
}
BENCHMARK(ALookAtEachEntry)->Unit(benchmark::kMicrosecond);

void GemTotal(benchmark::State& state) {
    Measure(state, [](LongLog& log) { return TransactionTools::GetGemTotal(log.meta); });
}
BENCHMARK(GemTotal)->Unit(benchmark::kMicrosecond);

void PermanentLevels(benchmark::State& state) {
    Measure(state, [](LongLog& log) { return TransactionTools::GetCurrentPermaUpgradeLevels(log.meta, false); });
}
BENCHMARK(PermanentLevels)->Unit(benchmark::kMicrosecond);

/// What the stash's chests say of their next sure upgrade.
void GuaranteesOfAllChests(benchmark::State& state) {
    Measure(state, [](LongLog& log) {
        int sum = 0;
        for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
            if (const auto* const chest = dynamic_cast<const ItemInfoLChest*>(item.get()))
                sum += DropRollHistoryExt::GetTimeTillGuaranteedDrop(log.meta, *chest);
        }
        return sum;
    });
}
BENCHMARK(GuaranteesOfAllChests)->Unit(benchmark::kMicrosecond);

void CooldownsOfTheShop(benchmark::State& state) {
    Measure(state, [](LongLog& log) {
        int64_t sum = TransactionTools::HasUnconfirmedChest(log.meta);
        for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions)
            sum += TransactionTools::GetCooldownTimerForItem(log.meta, id, 0).ticks;
        return sum;
    });
}
BENCHMARK(CooldownsOfTheShop)->Unit(benchmark::kMicrosecond);

void SnapshotOnTheMainThread(benchmark::State& state) {
    LongLog log;
    for (auto _ : state) {
        auto save = GameSaveSystem::TakeSnapshot(log.contexts);
        state.PauseTiming();  // another thread lets go of it
        save.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(SnapshotOnTheMainThread)->Name("SnapshotOfALongLog")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
