#pragma once
#include <span>

#include "game/entities/GameComponents.h"

namespace game {

class Contexts;
class GameContext;

/// Carts. Each belongs to a home, the building that its first goods are for, and drives one round of stops again and
/// again.
namespace ResourceCollectorExtensions {

/// Stands in its home until it starts, at the earliest after a tenth of a second.
GameEntity& CreateResourceCollector(GameContext& game, HexCoord home, int spawnId, float spawnDelay);
/// Takes over the round that the cart was given last, unless it drives that one already.
void SwitchToNextJoblist(Contexts& contexts, GameEntity& cart);
/// Makes the cart safe to drive, whatever a damaged save made of it.
void RepairAfterLoad(GameEntity& cart);

}  // namespace ResourceCollectorExtensions

/// The stops of a round lie in three lists of equal length.
namespace ResourceCollectorJobListExt {

/// Copies the stops. The version says that a round is new, so it is for the caller to raise.
void Sync(const ResourceCollectorJobList& source, ResourceCollectorJobList& destination);
void Reset(ResourceCollectorJobList& list);

}  // namespace ResourceCollectorJobListExt

/// Which carts pass a cell on their present round.
namespace ResourceCollectorAssignmentCacheExt {

using Route = std::span<const HexCoord>;

/// Either route may be empty.
void UpdateCache(Contexts& contexts, GameEntity& cart, Route before, Route now);
/// Whether the cart passes the selected cell.
bool IsSelected(Contexts& contexts, const GameEntity& cart);

}  // namespace ResourceCollectorAssignmentCacheExt
}  // namespace game
