#pragma once
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameEntity;
struct GovernorTrait;

/// How far a castle's governors reach a cell. `Blocked` by a neutral village, which they would reach else.
enum class CastleGovernorEffectTier { Full, Partial, Blocked, None };

/// What governors in the castle and in villages do for the buildings around them, as boosts on their cells.
namespace GovernorTools {

CastleGovernorEffectTier GetCastleGovEffect(Contexts& contexts, HexCoord position);
/// Whether the trait is for what stands there.
bool CheckTraitFilters(const GovernorTrait& trait, const GameEntity& cell);

}  // namespace GovernorTools
}  // namespace game
