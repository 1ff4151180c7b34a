#pragma once
#include <string_view>
#include <utility>
#include <vector>

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;
class MersenneTwister;
struct ItemInfoLChest;

/// A chest holds a seed, not its contents: these follow from the seed, from the content with which it was made, and
/// from what chests of its kind have given before.
namespace TransactionTools {

/// For a chest bought with that transaction. The backend tells the next seed of a product when it confirms the last
/// one; until then it is an error to ask.
int ConsumeNextSeed(GameMetaStateContext& meta, int transactionId, std::string_view productId);

/// Answers what was in it, in the order in which it was drawn. None, and nothing changes, for what is no closed chest,
/// and for one whose content cannot be had.
std::vector<GameMetaStateEntity*> OpenChest(GameMetaStateContext& meta, int chestItemId);
/// Draws from a table, or makes the one item. An id that is neither is an error, and makes nothing.
std::vector<GameMetaStateEntity*> CreateItems(GameMetaStateContext& meta, std::string_view id, MersenneTwister& random);
/// The version of the content that it opens with.
int GetChestDataVersion(const GameMetaStateEntity& chest);

/// Map id and collectible id of each collectible that was found.
std::vector<std::pair<int, int>> GetCurrentCollectiblesState(GameMetaStateContext& meta, bool ignoreCheckpoints);
/// The chest that a collectible holds. Answers the new item's id.
int CreateCollectibleChest(GameMetaStateContext& meta, int mapId, int collectibleId);

}  // namespace TransactionTools

/// How many chests of a kind were opened since one of them held something.
namespace DropRollHistoryExt {

inline constexpr std::string_view TOTAL_OPEN_TRACKER_KEY = "_T";
inline constexpr int UNKNOWN_ROLL_HISTORY = 9999999;

int GetRollsSinceDrop(GameMetaStateContext& meta, std::string_view container, std::string_view productId);
/// Since any permanent upgrade.
int GetRollsSincePermaDrop(GameMetaStateContext& meta, std::string_view container);
int GetTotalAmountOfOpens(GameMetaStateContext& meta, std::string_view container);
/// With 1 and below, the next chest surely holds a permanent upgrade.
int GetTimeTillGuaranteedDrop(GameMetaStateContext& meta, const ItemInfoLChest& chest);

}  // namespace DropRollHistoryExt
}  // namespace game
