#pragma once
#include <array>

#include "game/content/MapRecords.h"

namespace game {

class Contexts;
struct PrestigeGainedOnReset;

/// What a reset brings, and how the maps of the campaign are completed.
namespace BalanceTools {

/// What the player would gain by a reset now.
PrestigeGainedOnReset ComputePrestigeGainedOnReset(Contexts& contexts);

// Tiers count from 0; -1 is below the first threshold.
int ComputePrestigeResourceTier(ResourceType category, double amount);
/// For food, wood and science.
std::array<int, 3> ComputePrestigeResourceTiers(const ResourceList& collected);
double ComputeTotalPrestigeResourceFactor(const ResourceList& collected);
int ComputePrestigeLandTier(int mapId, double tiles);
double ComputeTotalPrestigeLandFactor(int mapId, double tiles);

double ComputePrestigeProductionBoost(double prestige);

/// For owning much of a map: from 1, at the map's first step, to 2 for all of its land. Without a number of tiles, for
/// the most that were ever owned there.
double MapBonus(int mapId, int tiles);
double MapBonus(Contexts& contexts, int mapId);
/// The number of tiles at which the bonus next rises.
int MapBonusTileCountNext(int mapId, int tiles);
int MapBonusTileCountNext(Contexts& contexts, int mapId);
double MapBonusNext(int mapId, int tiles);

/// The prestige that opens the next map. The last map never ends.
double GetMapEndPrestige(int mapId);
double CurrentMapEndPrestige(Contexts& contexts);
const MapCampaign::Entry* CurrentMapData(Contexts& contexts);

}  // namespace BalanceTools
}  // namespace game
