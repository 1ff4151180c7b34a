#pragma once
#include <optional>
#include <vector>

#include "game/lib/HexCoord.h"
#include "game/lib/ResourceList.h"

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

/// Whether the cell is one of the tiles that its village has taken in.
bool IsVillageTile(const GameEntity& cell);
/// The player's tiles of the village, in the order of the spiral.
std::vector<HexCoord> GetVillageTiles(Contexts& contexts, const GameEntity& center);
/// How many these are; remembered until a village tile changes.
int VillageTilesUsed(Contexts& contexts, const GameEntity& center);
/// How many more tiles the village gives. None has none.
int VillageCenterFreeTiles(Contexts& contexts, const GameEntity* center);

/// Whether the cell can become the player's without a price, as a tile of its village. False for none.
bool IsFreelyClaimableVillageTile(Contexts& contexts, const GameEntity* cell, bool ignoreTileCount);
/// Whether the cell belongs to a neutral village of which the player has a part already.
bool IsPartOfPartiallyCapturedNeutralVillage(Contexts& contexts, const GameEntity& cell);

/// What the free tiles of a village would have cost; none when it has given none.
std::optional<ResourceList> PriceToRepayVillage(Contexts& contexts, const GameEntity& center);
/// Turns them into land that is being paid for.
void RepayVillage(Contexts& contexts, const GameEntity& center);

}  // namespace VillageTools

namespace VillageToolsCacheExt {

/// Made at its first use; from then on it watches the contexts.
VillageToolsCache& GetCache(Contexts& contexts);

}  // namespace VillageToolsCacheExt
}  // namespace game
