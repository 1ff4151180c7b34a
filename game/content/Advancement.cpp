#include "game/content/Advancement.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "game/content/BalanceTools.h"

namespace game {

ResourceList BalanceTools::GetResearchCost(const std::string& techId, int level) {
    const std::vector<ResourceList>& costs = Data().Techtree.Data.at(techId).Cost;
    if (costs.size() > 1) return costs.at(static_cast<size_t>(level) - 1).Copy();
    ResourceList cost = costs.at(0).Copy();
    if (level > 1) {
        const double factor = Data().TechtreeBasicUpgradeData.Data.at(static_cast<size_t>(level)).Cost;
        cost.SetResource(ResourceType::Science, cost[ResourceType::Science] * factor);
    }
    return cost;
}

double BalanceTools::GetTechBoostMultiplier(int researchLevel) {
    const std::vector<TechtreeBasicUpgradeData::Entry>& levels = Data().TechtreeBasicUpgradeData.Data;
    if (researchLevel < 2 || levels.empty()) return 1;
    return levels[std::min(static_cast<size_t>(researchLevel), levels.size() - 1)].Multiplier;
}

int BalanceTools::GetAmountForResearchLevel(const std::vector<int>& byLevel, int researchLevel) {
    if (researchLevel < 1 || byLevel.empty()) return 0;
    return byLevel[std::min(static_cast<size_t>(researchLevel), byLevel.size()) - 1];
}

double BalanceTools::GetAdjacencyBoostMultiplier(int researchLevel) {
    const int tens = researchLevel / 10, fifties = researchLevel / 50;
    return std::min(4.0, fifties * 0.06 + (tens * 0.1 + ((researchLevel - 1) * 0.01 + 2) - tens * 0.01));
}

int BalanceTools::GetItemGemPrice(const std::string& itemId) {
    const std::shared_ptr<const ItemInfo>* const item = Data().ItemDefinitions.Find(itemId);
    return item ? (*item)->GemPrice : 0;
}

float BalanceTools::PermanentUpgradeEconomyBoostFactor(int level) {
    if (level <= 9) return 1 + 0.1f * static_cast<float>(level);
    if (level <= 24) return 1.9000001f + 0.3f * static_cast<float>(level - 9);  // from what level 9 gives
    float factor = 6.4f;
    for (int i = 25; i <= level; ++i) {
        factor += 0.3f * static_cast<float>(std::pow(3.0, std::floor(static_cast<float>(i) / 25)));
    }
    return factor;
}

int BalanceTools::GovernorMaxLevel() { return static_cast<int>(Data().GovernorTraitLevelCost.size()) - 1; }

ResourceList BalanceTools::GovernorLevelupCost(GovernorClass governorClass, int nextLevel) {
    if (governorClass > GovernorClass::Science) throw std::out_of_range("No governor of this class: _class");
    const auto column = static_cast<size_t>(governorClass);
    double price = std::numeric_limits<double>::max();
    if (nextLevel <= GovernorMaxLevel())
        price = Data().GovernorTraitLevelCost.at(static_cast<size_t>(nextLevel)).at(column);
    ResourceList cost = ResourceList{}.Copy();
    cost.SetResource(static_cast<ResourceType>(column), price);
    return cost;
}

int BalanceTools::GovernorTraitDegreeToMultiplier(int degree) { return degree >= 1 && degree <= 4 ? 2 * degree : 1; }

int BalanceTools::CastleGovernorInfluenceRangeRadius(int castleLevel) {
    if (!Data().HasVillages()) return 0;
    const std::vector<int>& levels = Data().CastleRadiusIncreaseLevels;
    const auto next = std::ranges::find_if(levels, [castleLevel](int level) { return level > castleLevel; });
    return 1 + static_cast<int>(next - levels.begin());
}

}  // namespace game
