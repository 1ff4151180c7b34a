#include "game/rules/stash/Boosters.h"

#include "game/content/TimedBoosts.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/Items.h"

namespace game {
namespace {

using TimedBoosts::TimedBoostInfo;

/// One that was just made waits in the same state for the machine that runs boosts.
bool IsOver(const GameEntity& boost) {
    return boost.hasFsmData() && boost.fsmData().State == FsmData_FsmState::Ready && !boost.hasFsmTransition();
}

bool IsRunning(const GameEntity* boost) {
    return boost && boost->hasFsmData() && boost->fsmData().State == FsmData_FsmState::Active && boost->hasTimestamp();
}

GameEntity* FindRunning(GameMetaStateContext& meta, const std::string& product) {
    for (const GameMetaStateEntity* other : meta.GetEntitiesWithTxProductId(product)) {
        GameEntity* const boost = other->hasItemLinkRuntime() ? other->itemLinkRuntime().Link.Get() : nullptr;
        if (IsRunning(boost)) return boost;
    }
    return nullptr;
}

/// None for what is no booster.
const TimedBoosts::BoostInfo* FindBoostInfo(const std::string& product) {
    if (const TimedBoosts::BoostInfo* const known = TimedBoosts::GetBoostInfo(product)) return known;
    if (TxProductIdExt::GetIdType(product) != ProductIdType::TimedBooster) return nullptr;
    const auto* const dropped = dynamic_cast<const TimedBoostInfo*>(TransactionTools::FindItemInfo(product));
    return dropped ? &TimedBoosts::Know(*dropped) : nullptr;
}

}  // namespace

bool TransactionTools::RunBooster(Contexts& contexts, GameMetaStateEntity& item) {
    const std::string product = item.txProductId().Data;
    const TimedBoosts::BoostInfo* const info = FindBoostInfo(product);
    if (!info) return false;
    if (GameEntity* const running = FindRunning(*contexts.gameMetaState, product)) {
        const Timestamp until = running->timestamp();
        running->ReplaceTimestamp(until.CreationTime, until.Offset, until.Time + info->ActiveTime);
        return true;
    }
    GameEntity& boost = *contexts.game->CreateEntity();
    boost.AddBoostId(product);
    boost.isGlobalBoost(true);
    boost.AddFsmData(FsmData_FsmState::Ready, FsmData_FsmType::Boost);
    boost.AddFsmTransition(FsmData_FsmState::Active);
    item.AddItemLinkRuntime(&boost);
    return true;
}

void TransactionTools::ReattachBoostsToItemsAndCheckExpiration(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    for (GameEntity* boost : contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities()) {
        if (boost->hasTerrain() || boost->isPlayerOwned() || !boost->hasFsmData()) continue;
        const std::string& id = boost->boostId().Data;
        const TimedBoosts::BoostInfo* info = FindBoostInfo(id);
        if (!info || info->Type != TimedBoosts::Type::Global) continue;

        GameMetaStateEntity* item = nullptr;  // rather one that was used: the others stay free
        for (GameMetaStateEntity* other : meta.GetEntitiesWithTxProductId(id)) {
            const bool isFree = other->hasItemId() && !other->hasItemLinkRuntime();
            if (isFree && (!item || other->isItemConsumed())) item = other;
        }
        if (!item || IsOver(*boost)) {
            boost->isDestroy(true);
        } else {
            item->AddItemLinkRuntime(boost);
        }
    }
}

void TransactionTools::CheckBoostExpirations(Contexts& contexts) {
    for (GameMetaStateEntity* item :
         contexts.gameMetaState->GetGroup(GameMetaStateMatcher::ItemLinkRuntime)->GetEntities()) {
        GameEntity* const boost = item->itemLinkRuntime().Link.Get();
        if (boost && !IsOver(*boost)) continue;
        item->RemoveItemLinkRuntime();
        if (boost) boost->isDestroy(true);
    }
}

}  // namespace game
