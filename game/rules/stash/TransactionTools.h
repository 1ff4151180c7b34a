#pragma once
#include <array>
#include <utility>
#include <vector>

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;

/// The log of everything the player won and spent. The backend's latest checkpoint confirms all that came before it.
namespace TransactionTools {

/// None without any.
GameMetaStateEntity* GetLatestCheckpoint(GameMetaStateContext& meta);
// From 1 on; never one that was used before.
int GetNextTxId(GameMetaStateContext& meta);
int GetNextItemId(GameMetaStateContext& meta);

/// In no particular order; none before the first checkpoint.
std::vector<GameMetaStateEntity*> GetTransactionsAfterLastCheckpoint(GameMetaStateContext& meta);
/// The last entry of the log that says with which content the game was played; none when no entry does.
GameMetaStateEntity* GetLastTxWithContentVersionInContext(GameMetaStateContext& meta);
/// Every log begins with a checkpoint.
void EnsureInitialCheckpoint(GameMetaStateContext& meta);

/// After a load: running boosts from the stash find their items again. Those whose time is up, or whose item is gone,
/// end.
void ReattachBoostsToItemsAndCheckExpiration(Contexts& contexts);

/// Map id and collectible id of each collectible that was found.
std::vector<std::pair<int, int>> GetCurrentCollectiblesState(GameMetaStateContext& meta, bool ignoreCheckpoints);

/// Of production of food, material and science, then of the carts for them.
std::array<int, 6> GetCurrentPermaUpgradeLevels(GameMetaStateContext& meta, bool ignoreCheckpoints);

/// The chest that a collectible holds. Answers the new item's id.
int CreateCollectibleChest(GameMetaStateContext& meta, int mapId, int collectibleId);

}  // namespace TransactionTools
}  // namespace game
