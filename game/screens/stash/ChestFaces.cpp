// What chests hold, in words. The contents themselves are drawn from the content's drop tables.

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/screens/stash/ItemFaces.h"

namespace game {
namespace {

// Tiers run from 1 to this number. TierOf lets no other through, so the lists of three that are
// read at tier - 1 are never read past their end. Another tier needs another entry in each of
// them.
constexpr int kTiers = 3;

// The functions below ask this before they call TierOf, so the id of such a chest is not read for
// a tier.
bool IsToolChest(const ItemInfoLChest& chest) { return chest.Id.starts_with("Lc.Govtools"); }
bool IsFreeToolChest(const ItemInfoLChest& chest) {
    return IsToolChest(chest) && chest.Id.find("Free") != std::string::npos;
}

// Throws for a tier outside 1 to kTiers, so what is called with its result need not check again.
int TierOf(const ItemInfoLChest& chest) {
    const int tier = TxProductIdExt::GetTier(chest.Id);
    if (tier < 1 || tier > kTiers) throw std::out_of_range("No chest has this tier: " + chest.Id);
    return tier;
}

/// An item that a chest of that tier holds. The content must have it.
template <class Info>
const Info& Find(const std::string& product, int tier) {
    // The product ends in its dot and the tier follows: "Cof.Food." and 2 give "Cof.Food.2".
    const std::string id = product + std::to_string(tier);
    const ItemInfo* const info = TransactionTools::FindItemInfo(id);
    // A cast of null gives null, so an item that is missing and one of another kind both end in
    // the exception below.
    if (const auto* const found = dynamic_cast<const Info*>(info)) return *found;
    throw std::out_of_range("The content lacks " + id);
}

std::string Describe(const ItemInfoLChest& chest, int productVersion) {
    // Comes first, so that Find looks for nothing in old content and cannot throw on it.
    if (IsContentOld()) return T("Shop/Warning/OldContent");
    if (IsToolChest(chest)) {
        return T(IsFreeToolChest(chest) ? "Shop/Item/GovernorToolsDescFree" : "Shop/Item/GovernorToolsDescGems");
    }
    // The number of levels is read from the content and follows it: a chest of tier 2 tells the
    // Amount of "Pu.Prd.Food.2".
    const int tier = TierOf(chest), levels = Find<ItemInfoPermaUpgrade>("Pu.Prd.Food.", tier).Amount;
    // This is the version of the chest itself, not of the content: new content can still hold a
    // chest of an older generation.
    if (productVersion < LATEST_SHOP_ITEM_VERSION) return T("Shop/Item/ChestDescOld", tier, levels);
    return T("Shop/Item/ChestDesc", tier, tier + 1, levels,
             DropRollHistoryExt::GetTimeTillGuaranteedDrop(*Contexts::sharedInstance().gameMetaState, chest));
}

// Odds

std::string Head(const std::string& text) { return "<size=+1><b>" + text + "</b></size>\n"; }
/// "80%  2 Boosters T1"
std::string Line(std::string_view share, const std::string& text) {
    // Rows of several lines keep their line breaks inside the indent, so what follows a "+" stands
    // below the goods and not below the share.
    return Format("{0}<indent=17%>{1}</indent>\n", share, text);
}

std::string TimeOf(float seconds) {
    return TimeSpanExtension::ToSingleUnitTimeString(engine::TimeSpan::FromSeconds(seconds));
}
std::string BoosterTime(int tier) { return TimeOf(Find<TimedBoosts::TimedBoostInfo>("Tb.Prd.All.", tier).Duration); }
// Factor is in minutes and Duration above in seconds: a Factor of 30 becomes 1800 seconds here.
std::string CofferTime(int tier) { return TimeOf(Find<ItemInfoCoffer>("Cof.Food.", tier).Factor * 60); }

/// Of boosters or coffers: two at least, often some more, and rarely many.
std::string GoodsOdds(std::string_view term, std::string (*timeOf)(int tier), int some, int tier) {
    // Each count that comes here is at least two, so one plural form serves them all.
    const auto many = [&](int count) {
        return Format("{0} {1} T{2} ({3})", count, T(term, Plural{2}), tier, timeOf(tier));
    };
    // The last tier has no next one to add a piece of, so it gets 15 instead. In tier 2 the row
    // has 10 of T2 and, on a second line, 1 of T3.
    std::string rare = many(tier == kTiers ? 15 : 10);
    if (tier < kTiers) rare += Format("\n+ 1 {0} T{1} ({2})", T(term), tier + 1, timeOf(tier + 1));
    return Head(T(term)) + Line("80%", many(2)) + Line("17%", many(some)) + Line("3%", rare) + "\n";
}

/// How many tools of each tier, from the first on.
std::string Tools(std::initializer_list<int> counts) {
    std::string text;
    int tier = 0;
    for (const int count : counts) {
        // Counts for a zero too, since the place in the list is the tier: {0, 4, 1} gives 4 of T2
        // and 1 of T3.
        ++tier;
        if (count > 0)
            text += Format("{0}{1} {2} T{3}", text.empty() ? "" : "\n+ ", count, T("Shop/Item/GovernorTools"), tier);
    }
    return text;
}

// Shares and counts are written out in these functions and not read from the content, so a change
// of the drop tables has to be repeated here. The three rows add up to 100 percent.
std::string ToolOdds(int tier) {
    const std::string head = Head(T("Shop/Item/GovernorTools"));
    if (tier == 1) return head + Line("80%", Tools({2})) + Line("17%", Tools({3, 1})) + Line("3%", Tools({4, 2, 1}));
    if (tier == 2)
        return head + Line("80%", Tools({0, 3})) + Line("17%", Tools({0, 4, 1})) + Line("3%", Tools({0, 4, 3}));
    return head + Line("80%", Tools({0, 0, 4})) + Line("17%", Tools({0, 0, 6})) + Line("3%", Tools({0, 0, 8}));
}

std::string OddsOfToolChest() {
    return Head(T("Shop/Item/GovernorTools")) + Line("80%", Tools({3})) + Line("17%", Tools({3, 1})) +
           Line("3%", Tools({3, 1, 1}));
}

std::string LeftOdds(int tier) {
    return GoodsOdds("Shop/Label/Booster", BoosterTime, 3, tier) + Head(T("Shop/Label/Upgrade", Plural{2})) +
           Line("10%", Format("1 {0} T{1}", T("Shop/Label/Upgrade"), tier)) + "\n" + ToolOdds(tier);
}

std::string RightOdds(int tier) {
    constexpr const char* kHammers[] = {"1%", "5%", "20%"};
    constexpr const char* kGentleHammers[] = {"", "1%", "6%"};
    // TierOf has checked the tier, so this is 0, 1 or 2.
    const auto place = static_cast<size_t>(tier) - 1;
    const auto chest = [](int ofTier) { return Format("1 {0} T{1}", T("Shop/ToolChest"), ofTier); };
    // The better chest stops at the last tier: tier 1 names T1 and T2, but tier 3 names T3 in both
    // rows.
    std::string text = GoodsOdds("Shop/Label/Coffer", CofferTime, 6, tier) + Head(T("Shop/Label/ExtraChest")) +
                       Line("7%", chest(tier)) + Line("3%", chest(std::min(kTiers, tier + 1))) + "\n" +
                       Line(kHammers[place], T("Shop/Label/GovRemoveOnce"));
    // A share without text gets no row.
    if (*kGentleHammers[place]) text += Line(kGentleHammers[place], T("Shop/Label/GovRemoveAlways"));
    return text;
}

}  // namespace

bool IsContentOld() { return BalanceTools::Data().DataVersion < LATEST_SHOP_ITEM_VERSION; }

ItemFace ChestFace(const ItemInfoLChest& chest, int productVersion) {
    if (IsToolChest(chest)) return {.headline = T("Shop/Item/GovernorTools"), .picture = "toolchest"};
    constexpr const char* kPictures[] = {"chestGreen", "chestBlue", "chestPurple"};
    const int tier = TierOf(chest);
    const std::string name = T(productVersion < LATEST_SHOP_ITEM_VERSION ? "Shop/ToolChestOld" : "Shop/ToolChest");
    return {.headline = Format("{0} T{1}", name, tier), .picture = kPictures[tier - 1]};
}

// The order of the cases matters. A free chest leaves before any odds are set, and the open card
// hides its odds when the left ones are empty. Old content shows its warning in place of the odds,
// before anything is looked up for them.
ItemDetails ChestDetails(const ItemInfoLChest& chest, int productVersion) {
    ItemDetails details{.description = Describe(chest, productVersion), .action = T("Button/Open")};
    if (IsFreeToolChest(chest)) return details;
    if (IsContentOld()) {
        details.oddsLeft = T("Shop/Warning/OldContent");
    } else if (IsToolChest(chest)) {
        details.oddsLeft = OddsOfToolChest();
    } else {
        details.oddsLeft = LeftOdds(TierOf(chest));
        details.oddsRight = RightOdds(TierOf(chest));
    }
    return details;
}

}  // namespace game
