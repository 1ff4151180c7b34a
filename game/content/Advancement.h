#pragma once
#include <string>
#include <vector>

#include "game/lib/ResourceList.h"

namespace game {

/// What lasts over resets: research, permanent upgrades, governors.
namespace BalanceTools {

/// What a level of research costs. A level that the content does not have is an error.
ResourceList GetResearchCost(const std::string& techId, int level);
/// What a level of a building's technology multiplies its output by; nothing below level 2.
double GetTechBoostMultiplier(int researchLevel);
/// What a technology's list has for a level, which begins at 1; beyond its end the last element holds.
int GetAmountForResearchLevel(const std::vector<int>& byLevel, int researchLevel);
/// What neighbours of the same kind multiply a building's production by.
double GetAdjacencyBoostMultiplier(int researchLevel);

/// In gems; 0 for an unknown item.
int GetItemGemPrice(const std::string& itemId);
float PermanentUpgradeEconomyBoostFactor(int level);

int GovernorMaxLevel();
/// Beyond the highest level nobody can pay it.
ResourceList GovernorLevelupCost(GovernorClass governorClass, int nextLevel);
int GovernorTraitDegreeToMultiplier(int degree);

/// How many tiles lie less than `radius` steps away.
constexpr int RadiusToTileCount(int radius) { return 3 * radius * (radius - 1) + 1; }
int CastleGovernorInfluenceRangeRadius(int castleLevel);

}  // namespace BalanceTools
}  // namespace game
