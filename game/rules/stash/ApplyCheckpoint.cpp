#include <algorithm>
#include <map>

#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

/// Whether the log can go on after it: a wrong one would take levels, or give ids anew.
bool IsSound(GameMetaStateContext& meta, const TxCp& checkpoint) {
    const GameMetaStateEntity* const latest = TransactionTools::GetLatestCheckpoint(meta);
    const bool isNewer = !latest || checkpoint.CpId > latest->txCp().CpId;
    const bool areLevels = checkpoint.PuL.size() == 6;
    const bool areIds =
        checkpoint.TxEndId >= 0 && checkpoint.NextTx > checkpoint.TxEndId && checkpoint.NextItem > 0 &&
        std::max({checkpoint.CpId, checkpoint.NextTx, checkpoint.NextItem}) < TransactionTools::kHighestId;
    return isNewer && areLevels && areIds;
}

int GemsAfter(GameMetaStateContext& meta, int lastId) {
    int gems = 0;
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::GemDelta)->GetEntities()) {
        if (entity->hasTx() && entity->tx().Id > lastId) gems += entity->gemDelta().Value;
    }
    return gems;
}

/// It gets `TxCp` last: until then the one before is in force.
void Record(GameMetaStateContext& meta, const TxCp& checkpoint) {
    const int gems = TransactionTools::GetGemTotal(meta) - GemsAfter(meta, checkpoint.TxEndId);
    const GameMetaStateEntity* const reward = TransactionTools::GetLatestDailyReward(meta);
    GameMetaStateEntity* const entity = meta.CreateEntity();
    entity->AddGemDelta(gems);
    if (reward) entity->AddTxDailyReward(reward->txDailyReward().Bitmap, reward->txDailyReward().Time);
    TxCp& own = entity->CreateTxCp();
    own = checkpoint;
    entity->AddTxCp(own);
}

class Compaction {
public:
    Compaction(GameMetaStateContext& meta, const TxCp& checkpoint)
        : meta_(meta),
          cpId_(checkpoint.CpId),
          endId_(checkpoint.TxEndId),
          lastTag_(TransactionTools::GetLastTxWithContentVersionInContext(meta)) {}

    void Run() {
        // The purchases that are kept can be told only while their items are there.
        const std::vector<GameMetaStateEntity*> covered = CoveredEntries();
        for (GameMetaStateEntity* item : meta_.GetGroup(GameMetaStateMatcher::ItemConsumed)->GetEntities()) {
            if (item->hasItemId() && !IsKeptItem(*item)) meta_.DestroyEntity(item);
        }
        for (GameMetaStateEntity* entry : covered) meta_.DestroyEntity(entry);
        for (GameMetaStateEntity* old : meta_.GetGroup(GameMetaStateMatcher::TxCp)->GetEntities()) {
            if (old->txCp().CpId < cpId_ && old != lastTag_) meta_.DestroyEntity(old);
        }
        TransactionTools::ClearOldResets(meta_);
    }

private:
    std::vector<GameMetaStateEntity*> CoveredEntries() {
        std::vector<GameMetaStateEntity*> covered;
        for (GameMetaStateEntity* entry : meta_.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
            const bool isKept = entry->tx().Id > endId_ || entry == lastTag_ || entry->hasTxReset();
            if (!isKept && !DrivesACooldown(*entry)) covered.push_back(entry);
        }
        return covered;
    }

    /// The last purchase of a product that rests after each.
    bool DrivesACooldown(const GameMetaStateEntity& entry) {
        if (entry.tx().Type != Tx_TxType::Gem2Item || !entry.hasTxTimestamp() || !entry.hasTxProductId()) return false;
        const std::string& product = entry.txProductId().Data;
        const auto [last, isNew] = lastPurchases_.try_emplace(product);
        if (isNew) last->second = TransactionTools::GetLastTxWith(meta_, Tx_TxType::Gem2Item, product);
        return last->second == &entry;
    }

    bool IsKeptItem(const GameMetaStateEntity& item) const {
        if (item.hasItemLinkRuntime()) return true;
        if (item.hasTxProductId() && item.txProductId().Data == NeutralVillageQuestTools::FIRST_GOV_PRODUCT_ID)
            return true;
        // A village must not offer again whom the player has had.
        return item.hasGovernorTraits() && item.hasTxSeed() && onOffer_ &&
               std::ranges::find(*onOffer_, item.txSeed().Seed) != onOffer_->end();
    }

    GameMetaStateContext& meta_;
    const int cpId_, endId_;
    const GameMetaStateEntity* const lastTag_;
    const std::optional<std::vector<int>> onOffer_{GovernorTools::GetAllCurrentSeeds(meta_)};
    std::map<std::string, const GameMetaStateEntity*> lastPurchases_;
};

}  // namespace

void TransactionTools::ApplyCheckpoint(GameMetaStateContext& meta, const TxCp& checkpoint) {
    if (checkpoint.IsNoop() || GetLastTxId(meta) > checkpoint.TxEndId) return;
    if (!IsSound(meta, checkpoint)) {
        return Logger::Error(Format("Checkpoint {0} does not fit the log, it is ignored", checkpoint.CpId));
    }
    Record(meta, checkpoint);
    Compaction(meta, checkpoint).Run();
}

}  // namespace game
