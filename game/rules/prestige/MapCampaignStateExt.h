#pragma once

namespace game {

class Contexts;

/// The most land that the player ever had on each map of the campaign.
namespace MapCampaignStateExt {

/// Only ever raises a map's number.
void SetMapCampaignState(Contexts& contexts, int mapId, int count);

/// The land that the player has, as a share of the most that he ever had on this map. 0 for a map without a number.
float PercentOfPreviousMapMaxOnCurrentMap(Contexts& contexts);

}  // namespace MapCampaignStateExt
}  // namespace game
