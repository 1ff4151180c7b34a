#include "game/rules/governors/GovernorRules.h"

#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

float GetTraitRollPercent(const GovernorTraits& traits, const std::string& traitId) {
    const float* roll = traits.Roll.Find(traitId);
    if (!roll) return 0;
    const GovernorTrait& trait = BalanceTools::Data().GovernorTraits.at(traitId);
    return (*roll - trait.Min) / (trait.Max - trait.Min);
}

ResourceList BalanceTools::GovernorLevelupCost(const GameMetaStateEntity& governor) {
    return GovernorLevelupCost(TxProductIdExt::GetGovernorClass(governor.txProductId().Data),
                               governor.level().Data + 1);
}

}  // namespace game
