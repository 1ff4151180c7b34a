#pragma once

namespace game {

class Contexts;
class GameMetaStateEntity;

/// A booster from the stash runs as a boost of the whole realm. The item stays linked to its boost as long as that
/// runs; the link is not saved, but found again by the product.
namespace TransactionTools {

/// One that runs already lasts longer instead. Answers false for a booster that no content knows.
bool RunBooster(Contexts& contexts, GameMetaStateEntity& item);

/// After a load: running boosts from the stash find their items again. Those whose time is up, or whose item is gone,
/// end.
void ReattachBoostsToItemsAndCheckExpiration(Contexts& contexts);
/// Boosts whose time is up let go of their items.
void CheckBoostExpirations(Contexts& contexts);

}  // namespace TransactionTools
}  // namespace game
