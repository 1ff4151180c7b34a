#pragma once
#include <array>

#include "game/content/MapRecords.h"

namespace game {

/// What a reset brings, and how the maps of the campaign are completed.
namespace BalanceTools {

// Tiers count from 0; -1 is below the first threshold.
int ComputePrestigeResourceTier(ResourceType category, double amount);
/// For food, wood and science.
std::array<int, 3> ComputePrestigeResourceTiers(const ResourceList& collected);
double ComputeTotalPrestigeResourceFactor(const ResourceList& collected);
int ComputePrestigeLandTier(int mapId, double tiles);
double ComputeTotalPrestigeLandFactor(int mapId, double tiles);

double ComputePrestigeProductionBoost(double prestige);

/// For owning much of a map: from 1, at the map's first step, to 2 for all of its land.
double MapBonus(int mapId, int tiles);
/// The number of tiles at which the bonus next rises.
int MapBonusTileCountNext(int mapId, int tiles);
double MapBonusNext(int mapId, int tiles);

/// The prestige that opens the next map. The last map never ends.
double GetMapEndPrestige(int mapId);

}  // namespace BalanceTools
}  // namespace game
