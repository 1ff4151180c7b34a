#include "game/features/meta/TransactionTools.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

GameMetaStateEntity* TransactionTools::GetLatestCheckpoint(GameMetaStateContext& meta) {
    GameMetaStateEntity* latest = nullptr;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxCp)->GetEntities()) {
        if (!latest || entity->txCp().CpId > latest->txCp().CpId) latest = entity;
    }
    return latest;
}

int TransactionTools::GetNextTxId(GameMetaStateContext& meta) {
    const GameMetaStateEntity* checkpoint = GetLatestCheckpoint(meta);
    int next = checkpoint ? checkpoint->txCp().NextTx : 1;
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
        next = std::max(next, entity->tx().Id + 1);
    }
    return next;
}

int TransactionTools::GetNextItemId(GameMetaStateContext& meta) {
    const GameMetaStateEntity* checkpoint = GetLatestCheckpoint(meta);
    int next = checkpoint ? checkpoint->txCp().NextItem : 1;
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::ItemId)->GetEntities()) {
        next = std::max(next, entity->itemId().Value + 1);
    }
    return next;
}

int TransactionTools::CreateCollectibleChest(GameMetaStateContext& meta, int mapId, int collectibleId) {
    constexpr const char* kProduct = "Lc.Green.1";
    constexpr int kFirstVersionWithOwnTag = 17;
    // The backend reckons the seed in the same way.
    constexpr int64_t kMapFactor = 1009, kSeeds = 131071;
    const int64_t start = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart.utcTicks : 0;
    const auto seed = static_cast<int>((collectibleId + mapId * kMapFactor + static_cast<uint32_t>(start)) % kSeeds);

    const int transaction = GetNextTxId(meta), item = GetNextItemId(meta);
    GameMetaStateEntity* chest = meta.CreateEntity();
    chest->AddTxSeed(seed);
    chest->AddTxProductId(kProduct);
    chest->AddTxOrigin(transaction);
    chest->AddItemId(item);
    const int version = BalanceTools::Data().DataVersion;
    if (version >= kFirstVersionWithOwnTag) chest->AddTxBVer(version);

    GameMetaStateEntity* entry = meta.CreateEntity();
    entry->AddTxProductId(kProduct);
    entry->AddTxItemsCreated({item});
    entry->AddTx(transaction, Tx_TxType::Map2Collectible);
    entry->AddTxCollectibleId({mapId, collectibleId});
    return item;
}

std::vector<std::pair<int, int>> TransactionTools::GetCurrentCollectiblesState(GameMetaStateContext& meta,
                                                                               bool ignoreCheckpoints) {
    std::vector<std::pair<int, int>> found;
    int confirmed = -1;
    if (const GameMetaStateEntity* checkpoint = ignoreCheckpoints ? nullptr : GetLatestCheckpoint(meta)) {
        found = checkpoint->txCp().Collectibles;
        confirmed = checkpoint->txCp().TxEndId;
    }
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxCollectibleId)->GetEntities()) {
        const bool counts = entity->hasTx() && entity->tx().Type == Tx_TxType::Map2Collectible;
        if (counts && entity->tx().Id > confirmed) found.push_back(entity->txCollectibleId().Data);
    }
    return found;
}

}  // namespace game
