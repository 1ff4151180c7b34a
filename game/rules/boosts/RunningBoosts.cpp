#include "game/rules/boosts/RunningBoosts.h"

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"

namespace game {

using TimedBoosts::BoostInfo;
using TimedBoosts::TimedBoostInfo;

namespace {

const BoostInfo* InfoOf(const GameEntity& boost) {
    return boost.hasBoostId() ? TimedBoosts::GetBoostInfo(boost.boostId().Data) : nullptr;
}

}  // namespace

float TimedBoosts::BoostActiveTime(const GameEntity& boost) {
    const BoostInfo* info = InfoOf(boost);
    return info ? info->ActiveTime : 0;
}

float TimedBoosts::BoostCooldownTime(const GameEntity& boost) {
    const BoostInfo* info = InfoOf(boost);
    return info ? info->CooldownTimeBase : 0;
}

int TimedBoosts::MaxAllowedBoostsExcludingAds(Contexts& contexts) {
    const GameEntity* const castle = GridEntityExt::GetCastleCell(*contexts.game);
    return 1 + CastleUnlocks::GetRoyalEdictFromCastleCount(castle && castle->hasLevel() ? castle->level().Data : 0);
}

const TimedBoostInfo* TimedBoosts::GetBoostInfoFromItem(const GameMetaStateEntity& item) {
    const auto* product = BalanceTools::Data().ItemDefinitions.Find(item.txProductId().Data);
    return product ? dynamic_cast<const TimedBoostInfo*>(product->get()) : nullptr;
}

}  // namespace game
