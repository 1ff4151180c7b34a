#include "game/rules/governors/GovernorRules.h"

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/MathTools.h"

namespace game {

float ToTraitRoll(double roll, float min, float max) {
    return static_cast<float>(MathTools::Round(MathTools::Clamp(roll, double{min}, double{max}) * 100) / 100);
}

float GetTraitRollPercent(const GovernorTraits& traits, const std::string& traitId) {
    const float* roll = traits.Roll.Find(traitId);
    if (!roll) return 0;
    const GovernorTrait& trait = BalanceTools::Data().GovernorTraits.at(traitId);
    return (*roll - trait.Min) / (trait.Max - trait.Min);
}

float AtLevel(const std::vector<float>& byLevel, int level) {
    if (byLevel.empty()) return 1;
    return byLevel[static_cast<size_t>(std::clamp(level, 1, static_cast<int>(byLevel.size())) - 1)];
}

bool GovernorTraitsExt::RollCompare(const OrderedMap<std::string, float>& rolls,
                                    const OrderedMap<std::string, float>& others) {
    constexpr float kStep = 0.01f;
    return rolls.size() == others.size() && std::ranges::all_of(rolls, [&](const auto& trait) {
               const float* const other = others.Find(trait.first);
               return other && std::abs(trait.second - *other) < kStep;
           });
}

bool GovernorTraitsExt::Equals(const GovernorTraits& traits, const GovernorTraits& other) {
    return RollCompare(traits.Roll, other.Roll) && traits.Degree == other.Degree;
}

ResourceList BalanceTools::GovernorLevelupCost(const GameMetaStateEntity& governor) {
    return GovernorLevelupCost(TxProductIdExt::GetGovernorClass(governor.txProductId().Data),
                               governor.level().Data + 1);
}

}  // namespace game
