#include "game/rules/stash/TransactionTools.h"

#include <algorithm>

#include "engine/time/Routines.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

void TransactionTools::AddEntry(GameMetaStateContext& meta, Tx_TxType type,
                                std::span<GameMetaStateEntity* const> newItems,
                                const std::function<void(GameMetaStateEntity& entry)>& tell) {
    const int transaction = GetNextTxId(meta);
    std::vector<int> ids;
    for (GameMetaStateEntity* item : newItems) {
        item->AddTxOrigin(transaction);
        ids.push_back(item->itemId().Value);
    }
    GameMetaStateEntity& entry = *meta.CreateEntity();
    if (!ids.empty()) entry.AddTxItemsCreated(std::move(ids));
    tell(entry);
    entry.AddTx(transaction, type);
}

GameMetaStateEntity* TransactionTools::GetLatestCheckpoint(GameMetaStateContext& meta) {
    GameMetaStateEntity* latest = nullptr;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxCp)->GetEntities()) {
        if (!latest || entity->txCp().CpId > latest->txCp().CpId) latest = entity;
    }
    return latest;
}

int TransactionTools::GetLastConfirmedTxId(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    return checkpoint ? checkpoint->txCp().TxEndId : -1;
}

int TransactionTools::GetLastTxId(GameMetaStateContext& meta) {
    int last = 0;
    for (const GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
        last = std::max(last, entry->tx().Id);
    }
    return last;
}

int TransactionTools::GetNextTxId(GameMetaStateContext& meta) {
    const GameMetaStateEntity* checkpoint = GetLatestCheckpoint(meta);
    return std::max(GetLastTxId(meta) + 1, checkpoint ? checkpoint->txCp().NextTx : 1);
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

GameMetaStateEntity* TransactionTools::GetLastTxWith(GameMetaStateContext& meta, Tx_TxType type,
                                                     std::string_view productId) {
    const auto isOfProduct = [&](const GameMetaStateEntity* entity) {
        return entity && entity->hasTxProductId() && entity->txProductId().Data == productId;
    };
    const auto isConcerned = [&](const GameMetaStateEntity& entry) {
        if (isOfProduct(&entry)) return true;
        return entry.hasTxItemsCreated() && std::ranges::any_of(entry.txItemsCreated().Ids, [&](int id) {
                   return isOfProduct(meta.GetEntityWithItemId(id));
               });
    };
    GameMetaStateEntity* last = nullptr;
    for (GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
        const bool isLater = entry->tx().Type == type && (!last || entry->tx().Id > last->tx().Id);
        if (isLater && isConcerned(*entry)) last = entry;
    }
    return last;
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

int TransactionTools::GetGemTotal(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    int gems = checkpoint && checkpoint->hasGemDelta() ? checkpoint->gemDelta().Value : 0;
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::GemDelta)->GetEntities()) {
        const bool counts = !checkpoint || (entity->hasTx() && entity->tx().Id > checkpoint->txCp().TxEndId);
        if (counts) gems += entity->gemDelta().Value;
    }
    return gems;
}

int32_t TransactionTools::GetSaveStartSeed(GameMetaStateContext& meta) {
    return meta.hasSaveGameInfo() ? static_cast<int32_t>(meta.saveGameInfo().SaveStart.utcTicks) : 0;
}

void TransactionTools::EnsureInitialCheckpoint(GameMetaStateContext& meta) {
    if (meta.GetGroup(GameMetaStateMatcher::TxCp)->count() > 0) return;
    GameMetaStateEntity* entity = meta.CreateEntity();
    TxCp& first = entity->CreateTxCp();
    first = {};
    first.CpId = first.NextItem = first.NextTx = 1;
    first.Seed = static_cast<int>(GetSaveStartSeed(meta) % kSeeds);
    entity->AddTxCp(first);
}

namespace {

bool IsPossible() { return ContextsExt::AreTransactionsPossible(Contexts::sharedInstance()); }

engine::Routine ActWhenPossible(std::function<void()> act) {
    co_await engine::Until(IsPossible);
    act();
}

}  // namespace

void TransactionTools::WhenPossible(std::function<void()> act) {
    if (IsPossible()) return act();
    engine::Routines::Start(ActWhenPossible(std::move(act)));
}

}  // namespace game
