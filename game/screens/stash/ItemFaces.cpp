/*
 * Turns an item of the content into what its card shows: FaceOf makes the headline, value and
 * pictures, DetailsOf the description and the button. Both try the kinds of item in the same order
 * and hand over to a builder for each kind; those for chests and tools live elsewhere. A new kind
 * has to be added to both, as an item that no case takes ends in an exception. Nothing is kept
 * here, and some details depend on the state of the game, so they hold only for the moment they
 * are asked for.
 */
#include "game/screens/stash/ItemFaces.h"

#include <array>
#include <stdexcept>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/stash/Items.h"
#include "game/widgets/Res.h"

namespace game {

using TimedBoosts::TimedBoostInfo;

namespace {

std::string Headline(std::string_view term, const ItemInfo& info) {
    return Format("{0} T{1}", T(term), TxProductIdExt::GetTier(info.Id));
}

/// What a booster or an upgrade acts on.
struct Effect {
    ResourceType resource = ResourceType::Count;  // Count: all
    bool isTransport = false;
};
// The kinds come in pairs for each resource, production first and transport second. Half the
// number finds the resource and an odd number means transport: 5 gives 5 / 2 = 2, Wood, by
// transport. This rests on the order of the enum.
Effect EffectOf(ResourceUpgradeType type) {
    const int number = static_cast<int>(type);
    // Keeps a number that is no known kind from reading outside the list below.
    if (number < 0 || number > static_cast<int>(ResourceUpgradeType::ST)) {
        throw std::out_of_range(Format("Unknown kind of upgrade: {0}", number));
    }
    constexpr ResourceType kResources[] = {ResourceType::Count, ResourceType::Food, ResourceType::Wood,
                                           ResourceType::Science};
    return {kResources[number / 2], number % 2 == 1};
}
std::string SignOf(const Effect& effect) { return effect.isTransport ? "cart" : "production"; }
/// Research is as fast as the carts that supply it.
std::string AndResearch(const Effect& effect) {
    // Count stands for all resources and so includes science.
    const bool countsForResearch = effect.resource == ResourceType::Science || effect.resource == ResourceType::Count;
    return countsForResearch ? T("Shop/Item/AndResearchSpeed") : "";
}

// Boosters

std::string DurationOf(const TimedBoostInfo& booster) {
    return TimeSpanExtension::ToSingleUnitTimeString(engine::TimeSpan::FromSeconds(booster.Duration));
}

ItemFace BoosterFace(const TimedBoostInfo& booster) {
    const Effect effect = EffectOf(booster.Type);
    return {.headline = Headline("Shop/Label/Booster", booster),
            .value = Format("x{0} · {1}", booster.Multiplier, DurationOf(booster)),
            .picture = effect.resource == ResourceType::Count ? "allGoods" : Res::ResTypeToSprite(effect.resource),
            .sign = SignOf(effect)};
}

ItemDetails BoosterDetails(const TimedBoostInfo& booster) {
    const Effect effect = EffectOf(booster.Type);
    const std::string factor = Format("{0}", booster.Multiplier), duration = DurationOf(booster);
    std::string text;
    // Count is no resource that has a name, so boosters for all get texts of their own, without
    // one.
    if (effect.resource == ResourceType::Count) {
        text = effect.isTransport ? T("Shop/Item/BoosterTransDescAll", AndResearch(effect), factor, duration)
                                  : T("Shop/Item/BoosterProdDescAll", factor, duration);
    } else {
        const std::string name = ResourceTypeTools::GetName(effect.resource);
        text = effect.isTransport ? T("Shop/Item/BoosterTransDesc", name, AndResearch(effect), factor, duration)
                                  : T("Shop/Item/BoosterProdDesc", name, factor, duration);
    }
    return {.description = text, .action = T("Button/Activate")};
}

// Coffers

std::string DurationOf(const ItemInfoCoffer& coffer) {
    // Factor is in minutes: 90 becomes 5400 seconds. This uses the long form of the time, unlike
    // boosters.
    return TimeSpanExtension::ToSingleUnitTimeStringLong(engine::TimeSpan::FromSeconds(coffer.Factor * 60));
}

ItemFace CofferFace(const ItemInfoCoffer& coffer) {
    return {.headline = Headline("Shop/Label/Coffer", coffer),
            .value = DurationOf(coffer),
            .picture = "coffer",
            .sign = Res::ResTypeToSprite(coffer.Resource)};
}

ItemDetails CofferDetails(const ItemInfoCoffer& coffer) {
    constexpr double kLeastRate = 0.01;  // a minute
    ResourceList payout = TransactionTools::GetCofferPayout(Contexts::sharedInstance(), coffer.Id);
    // Has to come before the next line, which reads only the entry of the coffer's own resource.
    ResourceTools::SummarizeVirtualInPlace(payout);
    const double amount = payout[coffer.Resource];
    // The least payout grows with the time the coffer stands for: a Factor of 60 needs at least
    // 0.6.
    const bool isWorthIt = amount >= kLeastRate * coffer.Factor;
    const std::string sign = Res::ResTypeToRichText(coffer.Resource);
    std::string text = T("Shop/Item/CofferDesc", DurationOf(coffer), sign) + " ";
    text += isWorthIt ? T("Shop/Item/CofferDescAmount1", NumberExt::ToIdleNumShort(amount) + sign)
                      : T("Shop/Item/CofferDescAmount2");
    // A coffer that would bring next to nothing keeps its button switched off, so the player
    // cannot use it up for that.
    return {.description = text, .action = T("Button/Open"), .canAct = isWorthIt};
}

// Permanent upgrades

ItemFace UpgradeFace(const ItemInfoPermaUpgrade& upgrade) {
    const Effect effect = EffectOf(upgrade.Type);
    return {.headline = Headline("Shop/Label/Upgrade", upgrade),
            .value = T("Shop/Item/UpgradeLevels", Plural{upgrade.Amount}, upgrade.Amount),
            .picture = Res::ResTypeToSprite(effect.resource),
            .sign = SignOf(effect)};
}

ItemDetails UpgradeDetails(const ItemInfoPermaUpgrade& upgrade) {
    const Effect effect = EffectOf(upgrade.Type);
    // Read by the number of the resource, so the order must be that of ResourceType. It covers
    // upgrades of a single resource only.
    constexpr const char* kNames[] = {"Resource/Food", "Resource/Wood", "Resource/Science"};
    const auto category = static_cast<size_t>(effect.resource);
    CacheContext& cache = *Contexts::sharedInstance().cache;
    // Without a cache each of the six levels counts as zero.
    const std::vector<int> levels =
        cache.hasPermaUpgradeCache() ? cache.permaUpgradeCache().Levels : std::vector<int>(6);
    // The first three levels are for production and the next three for transport, each in the
    // order of kNames: transport of wood is at 1 + 3 = 4.
    const int level = levels.at(category + (effect.isTransport ? 3 : 0));

    const auto factor = [](int at) {
        return NumberExt::ToIdleNumShort(BalanceTools::PermanentUpgradeEconomyBoostFactor(at));
    };
    // Tells the factor now and after use: at level 4 with an Amount of 3, those of levels 4 and 7.
    const std::string name = T(kNames[category]), now = factor(level), then = factor(level + upgrade.Amount);
    return {.description = effect.isTransport
                               ? T("Shop/Item/UpgrTransDesc", name, AndResearch(effect), upgrade.Amount, now, then)
                               : T("Shop/Item/UpgrProdDesc", name, upgrade.Amount, now, then),
            .action = T("Button/Activate")};
}

// Tools are told by the type in their id and not by a class of their own, so they are asked for
// after the casts.
bool IsTool(const ItemInfo& info) {
    const ProductIdType type = TxProductIdExt::GetIdType(info.Id);
    return TxProductIdExt::IsTraitRerollItem(type) || type == ProductIdType::TraitRemove;
}

}  // namespace

// A cast that does not fit gives null and the next kind is tried. The version matters to chests
// alone.
ItemFace FaceOf(const ItemInfo& info, int productVersion) {
    if (const auto* booster = dynamic_cast<const TimedBoostInfo*>(&info)) return BoosterFace(*booster);
    if (const auto* chest = dynamic_cast<const ItemInfoLChest*>(&info)) return ChestFace(*chest, productVersion);
    if (const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(&info)) return CofferFace(*coffer);
    if (const auto* upgrade = dynamic_cast<const ItemInfoPermaUpgrade*>(&info)) return UpgradeFace(*upgrade);
    if (IsTool(info)) return ToolFace(info.Id);
    throw std::out_of_range("No card shows this item: " + info.Id);
}

// Makes the same tests as FaceOf, so an item of a kind that has no face has no details either.
ItemDetails DetailsOf(const ItemInfo& info, int productVersion) {
    if (const auto* booster = dynamic_cast<const TimedBoostInfo*>(&info)) return BoosterDetails(*booster);
    if (const auto* chest = dynamic_cast<const ItemInfoLChest*>(&info)) return ChestDetails(*chest, productVersion);
    if (const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(&info)) return CofferDetails(*coffer);
    if (const auto* upgrade = dynamic_cast<const ItemInfoPermaUpgrade*>(&info)) return UpgradeDetails(*upgrade);
    if (IsTool(info)) return ToolDetails(info.Id);
    throw std::out_of_range("No card shows this item: " + info.Id);
}

}  // namespace game
