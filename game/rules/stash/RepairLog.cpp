#include <algorithm>

#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

bool IsStrange(int id) { return id < 0 || id > TransactionTools::kHighestId; }

/// Gives strange ids anew, above all others.
template <class IdOf, class Renumber>
void Repair(const EntityRange<GameMetaStateEntity>& entities, int next, IdOf idOf, Renumber renumber) {
    for (const GameMetaStateEntity* entity : entities) {
        if (!IsStrange(idOf(*entity))) next = std::max(next, idOf(*entity) + 1);
    }
    for (GameMetaStateEntity* entity : entities) {
        if (!IsStrange(idOf(*entity))) continue;
        Logger::Error("The save holds a strange id, it becomes " + std::to_string(next) + ": " + entity->ToString());
        renumber(*entity, next++);
    }
}

}  // namespace

void TransactionTools::RepairLog(GameMetaStateContext& meta) {
    int nextTx = 1, nextItem = 1;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxCp)->GetEntities()) {
        TxCp& checkpoint = entity->txCp();
        for (int* id : {&checkpoint.TxEndId, &checkpoint.NextTx, &checkpoint.NextItem}) {
            if (!IsStrange(*id)) continue;
            Logger::Error("The save holds a strange checkpoint: " + entity->ToString());
            *id = std::clamp(*id, 0, kHighestId);
        }
        nextTx = std::max({nextTx, checkpoint.NextTx, checkpoint.TxEndId + 1});
        nextItem = std::max(nextItem, checkpoint.NextItem);
    }
    Repair(
        meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities(), nextTx,
        [](const GameMetaStateEntity& entry) { return entry.tx().Id; },
        [](GameMetaStateEntity& entry, int id) { entry.ReplaceTx(id, entry.tx().Type); });
    Repair(
        meta.GetGroup(GameMetaStateMatcher::ItemId)->GetEntities(), nextItem,
        [](const GameMetaStateEntity& item) { return item.itemId().Value; },
        [](GameMetaStateEntity& item, int id) { item.ReplaceItemId(id); });
}

}  // namespace game
