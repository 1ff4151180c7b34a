#pragma once
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;

namespace Kingdom {

/// Gives the player governors of every class, tier and degree, some of whom can be merged. They fill the places that
/// the castle has for them, one governs each village, and one learns in the academy.
void WinGovernors(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings);

}  // namespace Kingdom
}  // namespace game
