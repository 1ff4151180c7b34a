#include "game/rules/stash/Purchases.h"

#include <algorithm>
#include <stdexcept>

#include "engine/time/DateText.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

/// Only what the active content has is for sale.
const ItemInfo& InfoOf(std::string_view productId) {
    return *BalanceTools::Data().ItemDefinitions.at(std::string(productId));
}

/// The gems and the items change hands in one step.
void Record(GameMetaStateContext& meta, const ItemInfo& info, int64_t time,
            const std::vector<GameMetaStateEntity*>& items) {
    TransactionTools::AddEntry(meta, Tx_TxType::Gem2Item, items, [&](GameMetaStateEntity& entry) {
        entry.AddTxProductId(info.Id);
        if (info.CooldownSec > 0) entry.AddTxTimestamp(time);
        entry.AddGemDelta(-info.GemPrice);
    });
}

bool IsDoubled(GameMetaStateContext& meta, const ItemInfo& info) {
    if (info.Id != TransactionTools::DOUBLED_GOVCHEST_PROD_ID) return false;
    const std::string unlock(TransactionTools::SECOND_GOVCHEST_UNLOCK_PROD_ID);
    return std::ranges::any_of(meta.GetEntitiesWithTxProductId(unlock), [](const GameMetaStateEntity* item) {
        return item->hasItemId() && !item->isItemConsumed();
    });
}

int32_t Following(int32_t seed) { return static_cast<int32_t>(static_cast<uint32_t>(seed) + 1); }

}  // namespace

int TransactionTools::BuyItemWithGems(GameMetaStateContext& meta, std::string_view productId,
                                      int64_t governorGameTime) {
    const ItemInfo& info = InfoOf(productId);
    if (dynamic_cast<const ItemInfoLChest*>(&info)) return BuyChestWithGems(meta, productId, governorGameTime);
    if (GetGemTotal(meta) < info.GemPrice) return 0;
    GameMetaStateEntity& item = CreateItem(meta, info.Id);
    Record(meta, info, governorGameTime, {&item});
    return item.itemId().Value;
}

int TransactionTools::BuyChestWithGems(GameMetaStateContext& meta, std::string_view productId,
                                       int64_t governorGameTime) {
    const ItemInfo& info = InfoOf(productId);
    if (GetGemTotal(meta) < info.GemPrice) return 0;
    const engine::TimeSpan rest = GetCooldownTimerForItem(meta, productId, governorGameTime);
    if (rest.ticks > 0) {
        Logger::Debug("Failed, cooldown at " + engine::ToText(rest));
        return 0;
    }
    const int seed = ConsumeNextSeed(meta, GetNextTxId(meta), productId);
    std::vector<GameMetaStateEntity*> chests{&CreateChest(meta, info.Id, seed)};
    if (IsDoubled(meta, info)) chests.push_back(&CreateChest(meta, info.Id, Following(seed)));
    Record(meta, info, governorGameTime, chests);
    return chests.back()->itemId().Value;
}

engine::TimeSpan TransactionTools::GetCooldownTimerForItem(GameMetaStateContext& meta, std::string_view productId,
                                                           int64_t governorGameTime) {
    const ItemInfo& info = InfoOf(productId);
    const GameMetaStateEntity* const last =
        info.CooldownSec > 0 ? GetLastTxWith(meta, Tx_TxType::Gem2Item, productId) : nullptr;
    if (!last || !last->hasTxTimestamp()) return {};
    const int64_t left = last->txTimestamp().T + info.CooldownSec - governorGameTime;
    return engine::TimeSpan::FromSeconds(static_cast<double>(std::max<int64_t>(0, left)));
}

bool TransactionTools::HasUnconfirmedChest(GameMetaStateContext& meta,
                                           const std::function<bool(const GameMetaStateEntity&)>& filter) {
    const int confirmed = GetLastConfirmedTxId(meta);
    return std::ranges::any_of(
        meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities(), [&](const GameMetaStateEntity* entry) {
            const bool isWaiting = entry->tx().Id > confirmed && entry->tx().Type == Tx_TxType::Gem2Item &&
                                   entry->hasTxProductId() &&
                                   TxProductIdExt::GetIdType(entry->txProductId().Data) == ProductIdType::LootChest;
            return isWaiting && (!filter || filter(*entry));
        });
}

bool TransactionTools::HasUnconfirmedChest(GameMetaStateContext& meta, std::string_view productId) {
    return HasUnconfirmedChest(
        meta, [productId](const GameMetaStateEntity& purchase) { return purchase.txProductId().Data == productId; });
}

void TransactionTools::GiveGemsTest(GameMetaStateContext& meta, int amount) {
    EnsureInitialCheckpoint(meta);
    GameMetaStateEntity& checkpoint = *GetLatestCheckpoint(meta);
    checkpoint.ReplaceGemDelta((checkpoint.hasGemDelta() ? checkpoint.gemDelta().Value : 0) + amount);
}

}  // namespace game
