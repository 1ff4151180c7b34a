#include "game/content/ItemInfo.h"

#include <cctype>
#include <stdexcept>

#include "game/lib/Schema.h"

namespace game {

namespace {

char LetterAt(const std::string& id, size_t place) {
    if (place >= id.size()) throw std::invalid_argument("The item id is too short: " + id);
    return id[place];
}

GovernorClass ClassAt(const std::string& id, size_t place) {
    const size_t found = std::string_view("FMSA").find(LetterAt(id, place));
    if (found == std::string_view::npos) throw std::invalid_argument("The item id names no class: " + id);
    return static_cast<GovernorClass>(found);
}

}  // namespace

void ItemInfo::Describe(Schema& d) {
    d.Class("Code.ContentData.ItemInfo");
    d.Subclasses<ItemInfo, TimedBoosts::TimedBoostInfo, ItemInfoCoffer, ItemInfoLChest, ItemInfoPermaUpgrade,
                 ItemInfoRemoveTrait, ItemInfoReroll>();
    d("Id", Id);
    d("GemPrice", GemPrice);
    d("CooldownSec", CooldownSec);
}

void TimedBoosts::TimedBoostInfo::Describe(Schema& d) {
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
    d.Class("Code.ContentData.ItemInfoRemoveTrait");
}
GovernorClass ItemInfoRemoveTrait::GovernorClass() const {
    // Remove.v1.S.3 or Remove.v1.1.S.3
    const bool isShort = std::isalpha(static_cast<unsigned char>(LetterAt(Id, 10)));
    return ClassAt(Id, isShort ? 10 : 12);
}

void ItemInfoReroll::Describe(Schema& d) {
    ItemInfo::Describe(d);
    d.Class("Code.ContentData.ItemInfoReroll");
}
GovernorClass ItemInfoReroll::GovernorClass() const { return ClassAt(Id, 12); }
int ItemInfoReroll::LuckFactor() const { return LetterAt(Id, 10) - '0'; }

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
