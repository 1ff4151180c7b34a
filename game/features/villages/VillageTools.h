#pragma once
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameContext;
class GameEntity;
struct VillageToolsCache;

namespace VillageTools {

/// How many neutral villages of this map have become the player's.
int NumberOfConvertedNeutralVillages(Contexts& contexts);

/// The first village centre around the cell, whoever owns it, at most 5 steps away; none without one.
/// Remembered until a village centre comes or goes.
GameEntity* FindNearestVillageCenter(Contexts& contexts, const GameEntity& cell);
/// The same, searched for anew.
GameEntity* FindNearestVillageCenter(GameContext& game, HexCoord position);

}  // namespace VillageTools

namespace VillageToolsCacheExt {

/// Made at its first use; from then on it watches the contexts.
VillageToolsCache& GetCache(Contexts& contexts);

}  // namespace VillageToolsCacheExt
}  // namespace game
