#pragma once
#include "game/lib/Enums.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;

/// How many tiles of each terrain the player uses. Those of villages do not count, those being claimed do.
namespace UsedLandCacheExt {

/// Every terrain has an entry. Valid until the land changes.
const OrderedMap<TerrainType, int>& GetUsedLandCacheWithData(Contexts& contexts);
int GetUsedLandExceptVillage(Contexts& contexts, TerrainType terrain);

}  // namespace UsedLandCacheExt
}  // namespace game
