#pragma once
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// What the active boosts on one cell multiply together: the boosts of governors add up, all others multiply.
namespace CellBoosts {

double OfProduction(Contexts& contexts, HexCoord cell);
/// Boosts of the carts for a single resource do not count.
double OfCarts(Contexts& contexts, HexCoord cell);

}  // namespace CellBoosts
}  // namespace game
