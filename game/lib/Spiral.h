#pragma once
#include <span>

#include "game/lib/HexCoord.h"

namespace game::GridExt {

/// The steps from a cell to those around it, ring by ring, in the order in which the rules search: first the cell
/// itself, then all cells less than `rings` steps away. Each ring begins one step east of its north-west corner.
std::span<const HexCoord> Spiral(int rings);

}  // namespace game::GridExt
