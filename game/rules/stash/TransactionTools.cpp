#include "game/rules/stash/TransactionTools.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/TimedBoosts.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {
namespace {
// The backend reckons seeds in the same way.
constexpr int64_t kSeeds = 131071;
}  // namespace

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

std::vector<GameMetaStateEntity*> TransactionTools::GetTransactionsAfterLastCheckpoint(GameMetaStateContext& meta) {
    const GameMetaStateEntity* checkpoint = GetLatestCheckpoint(meta);
    std::vector<GameMetaStateEntity*> later;
    if (!checkpoint) return later;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
        if (entity->tx().Id > checkpoint->txCp().TxEndId) later.push_back(entity);
    }
    return later;
}

GameMetaStateEntity* TransactionTools::GetLastTxWithContentVersionInContext(GameMetaStateContext& meta) {
    const auto idOf = [](const GameMetaStateEntity& entity) {
        return entity.hasTxCp() ? entity.txCp().TxEndId : entity.hasTx() ? entity.tx().Id : -1;
    };
    GameMetaStateEntity* last = nullptr;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxContentVersion)->GetEntities()) {
        if (!last || idOf(*entity) > idOf(*last)) last = entity;
    }
    return last;
}

void TransactionTools::EnsureInitialCheckpoint(GameMetaStateContext& meta) {
    if (meta.GetGroup(GameMetaStateMatcher::TxCp)->count() > 0) return;
    const int64_t start = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart.utcTicks : 0;
    GameMetaStateEntity* entity = meta.CreateEntity();
    TxCp& first = entity->CreateTxCp();
    first = {};
    first.CpId = first.NextItem = first.NextTx = 1;
    first.Seed = static_cast<int>(static_cast<int32_t>(start) % kSeeds);
    entity->AddTxCp(first);
}

void TransactionTools::ReattachBoostsToItemsAndCheckExpiration(Contexts& contexts) {
    const auto items = contexts.gameMetaState->GetGroup(GameMetaStateMatcher::TxProductId)->GetEntities();
    for (GameEntity* boost : contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities()) {
        if (boost->hasTerrain() || boost->isPlayerOwned() || !boost->hasFsmData()) continue;
        const std::string& id = boost->boostId().Data;
        const TimedBoosts::BoostInfo* info = TimedBoosts::GetBoostInfo(id);
        if (!info || info->Type != TimedBoosts::Type::Global) continue;

        const auto item = std::ranges::find_if(items, [&](const GameMetaStateEntity* entity) {
            return entity->hasItemId() && entity->txProductId().Data == id && !entity->hasItemLinkRuntime();
        });
        if (item == items.end() || boost->fsmData().State == FsmData_FsmState::Ready) {
            boost->isDestroy(true);
        } else {
            (*item)->AddItemLinkRuntime(boost);
        }
    }
}

int TransactionTools::CreateCollectibleChest(GameMetaStateContext& meta, int mapId, int collectibleId) {
    constexpr const char* kProduct = "Lc.Green.1";
    constexpr int kFirstVersionWithOwnTag = 17;
    constexpr int64_t kMapFactor = 1009;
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

namespace {

/// The place of an upgrade's level among the six.
size_t PlaceOf(ResourceUpgradeType type) {
    const int category = static_cast<int>(type) / 2 - 1;  // the types of all resources come first
    if (category < 0 || category > 2) throw std::out_of_range("No permanent upgrade is for all resources.");
    return static_cast<size_t>(category + static_cast<int>(type) % 2 * 3);
}

}  // namespace

std::array<int, 6> TransactionTools::GetCurrentPermaUpgradeLevels(GameMetaStateContext& meta, bool ignoreCheckpoints) {
    std::array<int, 6> levels{};
    int confirmed = -1;
    const GameMetaStateEntity* const checkpoint = ignoreCheckpoints ? nullptr : GetLatestCheckpoint(meta);
    if (checkpoint && checkpoint->txCp().PuL.size() == levels.size()) {
        std::ranges::copy(checkpoint->txCp().PuL, levels.begin());
        confirmed = checkpoint->txCp().TxEndId;
    }
    for (const GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::TxItemsConsumed)->GetEntities()) {
        if (!entry->hasTx() || entry->tx().Id <= confirmed) continue;
        for (const int id : entry->txItemsConsumed().Ids) {
            const GameMetaStateEntity* const item = meta.GetEntityWithItemId(id);
            const bool isUpgrade = item && item->isItemConsumed() && item->hasTxProductId() &&
                                   TxProductIdExt::GetIdType(item->txProductId().Data) == ProductIdType::PermaUpgrade;
            const auto* const info =
                isUpgrade ? BalanceTools::Data().ItemDefinitions.Find(item->txProductId().Data) : nullptr;
            if (const auto* const upgrade = info ? dynamic_cast<const ItemInfoPermaUpgrade*>(info->get()) : nullptr)
                levels[PlaceOf(upgrade->Type)] += upgrade->Amount;
        }
    }
    return levels;
}

}  // namespace game
