#include "backend/service/Checkpoint.h"

#include <algorithm>
#include <map>
#include <set>

#include "engine/storage/Encoding.h"
#include "game/content/ContentVersions.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/ContextsExt.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"

namespace backend {

using game::GameMetaStateEntity;
using game::Tx_TxType;
using game::TxCp;
using Entries = std::vector<GameMetaStateEntity*>;
namespace TransactionTools = game::TransactionTools;

namespace {

Entries NewEntries(game::GameMetaStateContext& log) {
    Entries entries = TransactionTools::GetTransactionsAfterLastCheckpoint(log);
    std::ranges::sort(entries, {}, [](const GameMetaStateEntity* entry) { return entry->tx().Id; });
    return entries;
}

/// Of 30 bits.
int SeedOf(const SlotFacts& slot, const std::string& product, int transaction) {
    const auto digest = engine::Sha1(slot.Secret + '/' + product + '/' + std::to_string(transaction));
    uint32_t seed = 0;
    for (size_t i = 0; i < 4; ++i) seed = seed << 8 | static_cast<uint8_t>(digest[i]);
    return static_cast<int>(seed >> 2);
}

/// A chest can be bought again once its purchase is confirmed, and its next seed is then a new one.
void NameNextSeeds(const Entries& entries, const SlotFacts& slot, TxCp& checkpoint) {
    for (const GameMetaStateEntity* entry : entries) {
        if (entry->tx().Type != Tx_TxType::Gem2Item || !entry->hasTxProductId()) continue;
        const std::string& product = entry->txProductId().Data;
        if (game::TxProductIdExt::GetIdType(product) == game::ProductIdType::LootChest)
            checkpoint.NextProductSeed[product] = SeedOf(slot, product, entry->tx().Id);
    }
}

/// None for an entry that opens no chest whose openings count.
const GameMetaStateEntity* OpenedBy(const GameMetaStateEntity& entry, game::GameMetaStateContext& log) {
    if (entry.tx().Type != Tx_TxType::ConsumeItem || !entry.hasTxItemsCreated()) return nullptr;
    const Entries used = game::GameMetaStateEntityExt::GetConsumedEntities(entry, log);
    const GameMetaStateEntity* const chest = used.size() == 1 ? used.front() : nullptr;
    const bool isCounted =
        chest && chest->hasTxProductId() &&
        game::TxProductIdExt::GetIdType(chest->txProductId().Data) == game::ProductIdType::LootChest &&
        TransactionTools::GetChestDataVersion(*chest) >= game::ContentVersionManager::LATEST_SHOP_ITEM_VERSION;
    return isCounted ? chest : nullptr;
}

/// A log may be long: each opening, and each item that it gave, is looked at once.
void CountOpenings(game::GameMetaStateContext& log, const Entries& entries, TxCp& checkpoint) {
    constexpr int kUnknown = game::DropRollHistoryExt::UNKNOWN_ROLL_HISTORY;
    std::map<std::string, int> openings;
    std::set<const GameMetaStateEntity*> given;
    for (const GameMetaStateEntity* entry : entries) {
        const GameMetaStateEntity* const chest = OpenedBy(*entry, log);
        if (!chest) continue;
        const std::string& product = chest->txProductId().Data;
        const int opening = ++openings[product];
        auto& rolls = checkpoint.DropRollHistories[product].RollsSinceDrop;
        for (const GameMetaStateEntity* item : game::GameMetaStateEntityExt::GetCreatedEntities(*entry, log)) {
            if (item->hasTxProductId() && given.insert(item).second) rolls[item->txProductId().Data] = -opening;
        }
    }
    for (const auto& [product, count] : openings) {
        for (auto& [item, rolls] : checkpoint.DropRollHistories[product].RollsSinceDrop)
            rolls = std::min(std::min(rolls, kUnknown) + count, kUnknown);
    }
}

/// The player may shift the governors' clock once at a time. A shift counts as soon as it is over.
void ShiftGovernorTime(game::GameMetaStateContext& log, const Entries& entries, TxCp& checkpoint) {
    int64_t &start = checkpoint.GovernorPendingUserTimeOffsetStartSecUTC,
            &length = checkpoint.GovernorPendingUserTimeOffsetSec;
    const auto finish = [&] {
        checkpoint.GovernorTotalUserTimeOffsetSec += length;
        start = length = 0;
    };
    for (const GameMetaStateEntity* entry : entries) {
        if (entry->tx().Type != Tx_TxType::GovAdjustUserTimeOffset || !entry->hasTxTimestamp() || !entry->hasTxValue())
            continue;
        finish();
        start = entry->txTimestamp().T;
        length = entry->txValue().V;
    }
    const auto played = static_cast<int64_t>(log.hasCurrentTime() ? log.currentTime().Time : 0);
    if (start > 0 && checkpoint.GovernorTimeAnchorSecUTC + played >= start + length) finish();
}

}  // namespace

TxCp MakeCheckpoint(game::GameMetaStateContext& log, const SlotFacts& slot) {
    TransactionTools::EnsureInitialCheckpoint(log);
    const TxCp before = TransactionTools::GetLatestCheckpoint(log)->txCp();
    const Entries entries = NewEntries(log);

    TxCp checkpoint = before;
    checkpoint.CpId = std::max(before.CpId, slot.HighestCheckpointId) + 1;
    checkpoint.TxStartId = before.TxEndId + 1;
    checkpoint.TxEndId = std::max(before.TxEndId, TransactionTools::GetLastTxId(log));
    checkpoint.NextTx = std::max(TransactionTools::GetNextTxId(log), checkpoint.TxEndId + 1);
    checkpoint.NextItem = TransactionTools::GetNextItemId(log);

    const auto levels = TransactionTools::GetCurrentPermaUpgradeLevels(log, false);
    checkpoint.PuL.assign(levels.begin(), levels.end());
    checkpoint.DailyRewardsReceived = TransactionTools::GetTotalAmountsOfDailyRewardsReceived(log);
    checkpoint.Collectibles = TransactionTools::GetCurrentCollectiblesState(log, false);
    checkpoint.RollsSinceLastTraitMaxRoll = TransactionTools::GetNumRollsSinceLastTraitMaxRoll(log);
    CountOpenings(log, entries, checkpoint);
    NameNextSeeds(entries, slot, checkpoint);

    const int64_t own = log.hasGovernorQuestState() ? log.governorQuestState().GovernorTimeAnchorSecUTC : 0;
    checkpoint.GovernorTimeAnchorSecUTC = std::min(std::max(own, before.GovernorTimeAnchorSecUTC), slot.ServerTime);
    checkpoint.GovernorTimeAnchorSecShiftNextReset = 0;
    ShiftGovernorTime(log, entries, checkpoint);
    return checkpoint;
}

}  // namespace backend
