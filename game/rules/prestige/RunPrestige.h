#pragma once
#include "game/content/Prestige.h"

namespace game {

class Contexts;
struct PrestigeGainedOnReset;

/// The player's prestige on the maps he has played.
namespace BalanceTools {

/// What the player would gain by a reset now.
PrestigeGainedOnReset ComputePrestigeGainedOnReset(Contexts& contexts);
/// Brings what the player sees of it up to date.
void ShowPrestigeGainedOnReset(Contexts& contexts);

// For the most tiles that were ever owned on the map.
double MapBonus(Contexts& contexts, int mapId);
int MapBonusTileCountNext(Contexts& contexts, int mapId);

const MapCampaign::Entry* CurrentMapData(Contexts& contexts);
double CurrentMapEndPrestige(Contexts& contexts);

}  // namespace BalanceTools
}  // namespace game
