#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;
class MersenneTwister;

/// Governors are rolled from a seed, which tells all about them. The backend repeats every draw: their order, and in
/// which precision each step is computed, must never change.
namespace GovernorTools {

/// The faces that a new governor may have, in the order in which they are drawn. Whoever has the pictures fills it.
std::vector<std::string>& Faces();

// Seeds. Each slot of a village has another one for each interval of the governor clock.

int GetGovernorSeed(int64_t saveStart, int64_t governorTime, int mapId, int slotId, int64_t slotTimeOffset);
int GetGovernorSeed(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds);
/// Of all slots of all maps, for this interval and its two neighbours; none before there were such villages.
std::optional<std::vector<int>> GetAllCurrentSeeds(GameMetaStateContext& meta);

// Governors.

/// `mapId` is the map of the village that offers him, `maxMapId` the highest one that was played. He has no level yet.
/// When the content has too few traits for him, that is an error, and nobody is made.
GameMetaStateEntity* CreateGovernorEntityFromSeed(GameMetaStateContext& meta, int mapId, int maxMapId, int seed);
/// For developers: he is the player's at once. Seed 0 stands for any.
GameMetaStateEntity* CreateGovDm(GameMetaStateContext& meta, int mapId, float inGameSeconds, int seed);

/// Where the traits of a class are drawn from.
const std::string& GetDroptableId(GovernorClass governorClass);
/// From 0 to 4; `roll` lies between 0 and 1.
int GetTraitDegreeFromRoll(int mapId, int maxPlayedMap, double roll);

}  // namespace GovernorTools
}  // namespace game
