#pragma once
#include <string>

#include "game/content/ContentVersions.h"
#include "game/content/ItemInfo.h"

namespace game {

using ContentVersionManager::LATEST_SHOP_ITEM_VERSION;  // the generation of chests that the shop sells

/// An item at a glance.
struct ItemFace {
    std::string headline, value;
    std::string picture;      // in assets/sprites
    std::string sign;         // a second one beside it
    std::string signVariant;  // of the ring around the sign; without one there is no ring
    bool hasRing = false;
};

/// What is told of an item once its card is open, and what its button does. Odds stand in two columns.
struct ItemDetails {
    std::string description, oddsLeft, oddsRight;
    std::string action;
    bool canAct = true;
};

// The product's version says of which generation a chest is. An item that no card can show is an error.
ItemFace FaceOf(const ItemInfo& info, int productVersion);
ItemDetails DetailsOf(const ItemInfo& info, int productVersion);

// Of chests, and of tools for governors.
ItemFace ChestFace(const ItemInfoLChest& chest, int productVersion);
ItemDetails ChestDetails(const ItemInfoLChest& chest, int productVersion);
ItemFace ToolFace(const std::string& productId);
ItemDetails ToolDetails(const std::string& productId);

/// Whether the kingdom runs on content from before today's chests.
bool IsContentOld();

}  // namespace game
