#pragma once
#include <string>

#include "game/lib/Enums.h"

namespace game {

class Schema;

/// Something that the shop sells or a chest holds. TxProductIdExt reads what its id says about it.
struct ItemInfo {
    std::string Id;
    int GemPrice = 0;
    int CooldownSec = 0;  // before it can be used again

    virtual ~ItemInfo() = default;
    void Describe(Schema& d);
};

namespace TimedBoosts {

/// A booster: multiplies a production or the carts for a while.
struct TimedBoostInfo : ItemInfo {
    ResourceUpgradeType Type{};
    float Multiplier = 0;
    float Duration = 0;  // seconds

    void Describe(Schema& d);
};

}  // namespace TimedBoosts

/// A coffer of a resource.
struct ItemInfoCoffer : ItemInfo {
    float Factor = 0;
    ResourceType Resource{};

    void Describe(Schema& d);
};

struct ItemInfoLChest : ItemInfo {
    std::string DropTableId;
    int PermaGuaranteeInterval = 0;  // every so many chests hold something of the next table
    std::string PermaGuaranteeTable;

    void Describe(Schema& d);
};

struct ItemInfoPermaUpgrade : ItemInfo {
    ResourceUpgradeType Type{};
    int Amount = 0;

    void Describe(Schema& d);
};

/// Takes a trait from a governor. How gently, its id tells.
struct ItemInfoRemoveTrait : ItemInfo {
    void Describe(Schema& d);
};

/// Rolls the traits of a governor again. Which ones and with how much luck, its id tells.
struct ItemInfoReroll : ItemInfo {
    void Describe(Schema& d);
};

/// A day's reward.
struct DailyRewardEntry {
    int Gems = 0, Boosts = 0, GreenChests = 0, BlueChests = 0;

    void Describe(Schema& d);
};

struct DropTableEntry {
    std::string DropId;  // an item or another table
    float Weight = 0;    // below 0: always
    int Quantity = 0;

    void Describe(Schema& d);
};

struct GovernorTraitSpawnEntry {
    std::string TraitId;
    float Weight = 0;  // 0 and below: always
    int MinMap = 0;

    void Describe(Schema& d);
};

}  // namespace game
