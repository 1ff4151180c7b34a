#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

/// The openings of one kind of chest that the backend has not counted yet.
class Openings {
public:
    Openings(GameMetaStateContext& meta, std::string_view container)
        : meta_(meta), checkpoint_(TransactionTools::GetLatestCheckpoint(meta)) {
        if (!checkpoint_) return;
        confirmed_ = checkpoint_->txCp().DropRollHistories.Find(std::string(container));
        for (const GameMetaStateEntity* entry : TransactionTools::GetTransactionsAfterLastCheckpoint(meta)) {
            if (IsOpening(*entry, container)) entries_.push_back(entry);
        }
        std::ranges::sort(entries_, {}, [](const GameMetaStateEntity* entry) { return entry->tx().Id; });
    }

    int SinceDropOf(std::string_view productId) const {
        using namespace DropRollHistoryExt;
        if (!checkpoint_) return UNKNOWN_ROLL_HISTORY;
        const bool countsAll = productId == TOTAL_OPEN_TRACKER_KEY;
        int count = countsAll && !confirmed_ ? 0 : UNKNOWN_ROLL_HISTORY;
        if (const int* known = confirmed_ ? confirmed_->RollsSinceDrop.Find(std::string(productId)) : nullptr)
            count = std::min(*known, UNKNOWN_ROLL_HISTORY);
        for (const GameMetaStateEntity* entry : entries_) {
            count = !countsAll && HasGiven(*entry, productId) ? 0 : count + 1;
        }
        return std::min(count, UNKNOWN_ROLL_HISTORY);
    }

private:
    bool IsOpening(const GameMetaStateEntity& entry, std::string_view container) const {
        if (entry.tx().Type != Tx_TxType::ConsumeItem || !entry.hasTxItemsCreated() || !entry.hasTxItemsConsumed())
            return false;
        return std::ranges::any_of(entry.txItemsConsumed().Ids, [&](int id) {
            const GameMetaStateEntity* const chest = meta_.GetEntityWithItemId(id);
            return chest && chest->hasTxProductId() && chest->txProductId().Data == container &&
                   TransactionTools::GetChestDataVersion(*chest) >= ContentVersionManager::LATEST_SHOP_ITEM_VERSION;
        });
    }

    bool HasGiven(const GameMetaStateEntity& entry, std::string_view productId) const {
        return std::ranges::any_of(entry.txItemsCreated().Ids, [&](int id) {
            const GameMetaStateEntity* const item = meta_.GetEntityWithItemId(id);
            return item && item->hasTxProductId() && item->txProductId().Data == productId;
        });
    }

    GameMetaStateContext& meta_;
    const GameMetaStateEntity* const checkpoint_;
    const DropRollHistory* confirmed_ = nullptr;
    std::vector<const GameMetaStateEntity*> entries_;
};

}  // namespace

int DropRollHistoryExt::GetRollsSinceDrop(GameMetaStateContext& meta, std::string_view container,
                                          std::string_view productId) {
    return Openings(meta, container).SinceDropOf(productId);
}

int DropRollHistoryExt::GetRollsSincePermaDrop(GameMetaStateContext& meta, std::string_view container) {
    const Openings openings(meta, container);
    int least = UNKNOWN_ROLL_HISTORY;
    for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
        if (TxProductIdExt::GetIdType(id) == ProductIdType::PermaUpgrade)
            least = std::min(least, openings.SinceDropOf(id));
    }
    return least;
}

int DropRollHistoryExt::GetTotalAmountOfOpens(GameMetaStateContext& meta, std::string_view container) {
    const int opens = GetRollsSinceDrop(meta, container, TOTAL_OPEN_TRACKER_KEY);
    return opens == UNKNOWN_ROLL_HISTORY ? 0 : opens;
}

int DropRollHistoryExt::GetTimeTillGuaranteedDrop(GameMetaStateContext& meta, const ItemInfoLChest& chest) {
    const int rolls = GetRollsSincePermaDrop(meta, chest.Id);
    return chest.PermaGuaranteeInterval -
           (rolls == UNKNOWN_ROLL_HISTORY ? GetTotalAmountOfOpens(meta, chest.Id) : rolls);
}

}  // namespace game
