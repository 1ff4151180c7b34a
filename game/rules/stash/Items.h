#pragma once
#include <array>
#include <string>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;
struct ItemInfo;

/// What the player owns. An item stays in the log when it has been used, until the backend has confirmed that.
namespace TransactionTools {

/// What the content says of a product. One that it has dropped is looked up in older versions; none when these do not
/// know it either.
const ItemInfo* FindItemInfo(const std::string& productId);

/// A new item, which is not yet in the log. A chest besides holds its seed and the version of its content.
GameMetaStateEntity& CreateItem(GameMetaStateContext& meta, std::string productId);
GameMetaStateEntity& CreateChest(GameMetaStateContext& meta, std::string productId, int seed);

/// Uses an item: a booster runs, a coffer pays into the castle, an upgrade counts from now on, a chest opens. A coffer
/// is kept while nothing of its kind is produced. Tools for governors are used from their screens.
void ActivateItem(Contexts& contexts, GameMetaStateContext& meta, GameMetaStateEntity& item);
/// The oldest of that product that is free to be used; none when there is none.
GameMetaStateEntity* FindConsumableItemForType(GameMetaStateContext& meta, const std::string& productId);

/// What coffers pay from, for each second; empty as long as the economy has no result.
ResourceList DetermineCofferPayoutBase(Contexts& contexts);
/// What a coffer would pay now.
ResourceList GetCofferPayout(Contexts& contexts, const std::string& productId);

/// Of production of food, material and science, then of the carts for them.
std::array<int, 6> GetCurrentPermaUpgradeLevels(GameMetaStateContext& meta, bool ignoreCheckpoints);

}  // namespace TransactionTools
}  // namespace game
