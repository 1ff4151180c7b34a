/*
 * Ties items, daily rewards and the entries of drop and trait tables to the keys of their data.
 * Items come in several classes: `ItemInfo` lists them and describes the shared fields, and each
 * derived class runs that description before it adds its own.
 */
#include "game/content/ItemInfo.h"

#include "game/lib/Schema.h"

namespace game {

void ItemInfo::Describe(Schema& d) {
    d.Class("Code.ContentData.ItemInfo");
    // Names the six types derived from `ItemInfo` in the header; a new kind of item belongs in
    // this list too.
    d.Subclasses<ItemInfo, TimedBoosts::TimedBoostInfo, ItemInfoCoffer, ItemInfoLChest, ItemInfoPermaUpgrade,
                 ItemInfoRemoveTrait, ItemInfoReroll>();
    d("Id", Id);
    d("GemPrice", GemPrice);
    d("CooldownSec", CooldownSec);
}

void TimedBoosts::TimedBoostInfo::Describe(Schema& d) {
    // The base sets its own class name, so this type's name has to be given after it.
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.TimedBoosts+TimedBoostInfo");
    d("Type", Type);
    d("Multiplier", Multiplier);
    d("Duration", Duration);
}

void ItemInfoCoffer::Describe(Schema& d) {
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.ItemInfoCoffer");
    d("Factor", Factor);
    d("Resource", Resource);
}

void ItemInfoLChest::Describe(Schema& d) {
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.ItemInfoLChest");
    d("DropTableId", DropTableId);
    // The short keys are what the data use; the fields can be renamed freely, the keys cannot.
    d("Pgi", PermaGuaranteeInterval);
    d("Pgt", PermaGuaranteeTable);
}

void ItemInfoPermaUpgrade::Describe(Schema& d) {
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.ItemInfoPermaUpgrade");
    d("Type", Type);
    d("Amount", Amount);
}

void ItemInfoRemoveTrait::Describe(Schema& d) {
    ItemInfo::Describe(d);
    // There are no fields of its own, so only the class name tells this item from an
    // `ItemInfoReroll`.
    d.Class("Code.ContentData.ItemInfoRemoveTrait");
}

void ItemInfoReroll::Describe(Schema& d) {
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.ItemInfoReroll");
}

void DailyRewardEntry::Describe(Schema& d) {
    d("G", Gems);
    d("B", Boosts);
    d("GC", GreenChests);
    d("BC", BlueChests);
}

void DropTableEntry::Describe(Schema& d) {
    d("DropId", DropId);
    d("Weight", Weight);
    d("Quantity", Quantity);
}

void GovernorTraitSpawnEntry::Describe(Schema& d) {
    d("TraitId", TraitId);
    d("Weight", Weight);
    d("MinMap", MinMap);
}

}  // namespace game
