/*
 * Turns the figures of one upgrade into two short rich texts: what it costs and what it brings.
 * Cost splits on whether the maximum level is reached: below it come price and waiting time, at it
 * what still bars the way, prestige for the castle and research for other buildings. Gain tries
 * the kinds of building in turn and the first match picks the helper that writes the text. The
 * numbers come from the info handed in, the contexts and the balance data, and nothing is kept
 * between calls. An empty string means that there is nothing to tell.
 */
#include "game/screens/building/UpgradeTexts.h"

#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/LevelTierBoostText.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageRules.h"
#include "game/screens/building/UpgradeTargets.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using Info = SelectedGridCellBuildInfo;

// Prices

bool IsAtMaxLevel(const Info& info) { return HasAll(info.State, IsBuildCommandExecutable_State::MaxLevelReached); }

/// A new player learns where the wood for his first stores comes from.
bool NeedsMaterialHint(Contexts& contexts, const Info& info) {
    // Without a resets component the count is 0, so a first game gets the hint. It ends with the
    // fifth reset or with the quest, whichever comes first.
    const int resets = contexts.gameMetaState->hasResets() ? contexts.gameMetaState->resets().Value : 0;
    return info.Type == BuildingType::FoodStore && resets < 5 &&
           !CreateNewQuestsSystem::IsFoodStore25Complete(contexts);
}

// Builds the price with the shared Price and then, if wood is short and the hint is due, puts a
// line about the woodcutter right behind the wood entry.
std::string PriceOf(Contexts& contexts, const Info& info) {
    // The same tolerance goes into Price and into the test below, so the hint appears just when
    // wood is also marked as missing.
    constexpr double kTolerance = 0.01;
    std::string price = UpgradeTexts::Price(info.BuildCost, info.ResourcesAvailable, kTolerance);
    const double wood = info.BuildCost[ResourceType::Wood];
    if (wood <= info.ResourcesAvailable[ResourceType::Wood] + kTolerance || !NeedsMaterialHint(contexts, info))
        return price;
    // This must be put together exactly as Price does it, sign and then number, or the search
    // finds nothing and the insert has no valid place. The hint lands before the closing style
    // tag, so it takes on the look of the missing wood.
    const std::string entry = Res::ResTypeToRichText(ResourceType::Wood) + NumberExt::ToIdleNum(wood);
    return price.insert(price.find(entry) + entry.size(),
                        "<br>(" +
                            T("Hint/MaterialFromWoodcutter", Res::ResTypeToRichText(ResourceType::Wood),
                              BuildingTypeTools::GetName(BuildingType::Woodcutter)) +
                            ")");
}

std::string PriceAndTime(Contexts& contexts, const Info& info) {
    std::string text = "<size=+1>" + PriceOf(contexts, info) + "</size>";
    // No waiting time, no second line. Written as a negation, the test also turns away a value
    // that is not a number.
    if (!(info.Eta > 0)) return text;
    text += "\n<size=-1>";
    TimeSpanExtension::AppendEtaString(text, info.Eta, true);
    // Count stands for no resource here: the sign in brackets is added only when one particular
    // resource causes the wait.
    if (info.EtaReason != ResourceType::Count) text += " (" + Res::ResTypeToRichText(info.EtaReason) + ")";
    return text + "</size>";
}

/// Its last levels wait for prestige.
std::string CastleLimit(Contexts& contexts, const Info& info) {
    // Reached only at the maximum level. The lower threshold is tested first, so a castle at level
    // 8 with too little prestige for level 7 still gets the level 7 text, provided that unlocks
    // remain above it.
    const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState);
    const int forLevel7 = BalanceTools::MinPrestigeForCastleLevel7();
    constexpr int kForLevel10 = BalanceTools::MinPrestigeForCastleLevel10();
    const bool hasMore = info.Level < CastleUnlocks::LastUnlockLevel();
    std::string text(Res::PrestigeToRichText());
    if (info.Level == 6 || (prestige < forLevel7 && hasMore)) {
        return text + "<style=missingresource><size=+1> " + std::to_string(forLevel7) + "</size></style> " +
               PriceOf(contexts, info);
    }
    // This text names the prestige alone, while the one for level 7 also carries the price.
    if (info.Level == 9 || (prestige < kForLevel10 && hasMore))
        return text + "<style=missingresource> " + std::to_string(kForLevel10) + "</style>";
    return T("Label/MaxxedOut");
}

// Looks up the technology that belongs to the building and names it as the way to further levels.
// A building without one, or a technology without an entry, gives an empty text. The trading
// post's technology gets a text of its own before the entry is looked up.
std::string ResearchLimit(BuildingType type) {
    const std::string tech = TechStateTools::FindTechIdForBuilding(type);
    if (tech.empty()) return "";
    if (tech == TechStateTools::TECH_TRADINGPOST_ID) return T("Label/NoLevel");
    const TechtreeEntry* entry = TechStateTools::GetTech(tech);
    return entry ? T("Label/MaxxedOutFromTech", entry->Name(tech)) : "";
}

// Gains

std::string PerSecond(double amount) { return NumberExt::ToIdleNum(amount) + T("Label/PerSecond"); }

/// A stronger governor. The powers are those from level 1 on.
void AppendGovernorPower(const Info& info, const std::vector<float>& powers, std::string& text) {
    // Level 1 sits at index 0, so a list of ten powers knows levels 1 to 10. An upgrade from 10 to
    // 11 adds nothing instead of reading past the end.
    const auto isKnown = [&powers](int level) { return level >= 1 && level <= static_cast<int>(powers.size()); };
    if (!isKnown(info.Level) || !isKnown(info.NextLevel)) return;
    const float now = powers[static_cast<size_t>(info.Level - 1)],
                then = powers[static_cast<size_t>(info.NextLevel - 1)];
    // An equal or lower power is no gain and is left out. The text shows the difference, not the
    // new power: from 1.5 to 1.75 it reads +0.25x.
    if (now >= then) return;
    if (!text.empty()) text += "<br>";
    text += T("Governor/Trait/Effect") + Format(" +{0:F2}x ", then - now);
}

// The unlock is named only when the upgrade reaches the next tier and that level has one. The
// governor's part follows on a new line, or stands alone.
std::string CastleGain(const Info& info) {
    std::string text;
    const CastleUnlocks::Unlock* unlock = CastleUnlocks::GetUnlockAtLevel(info.NextLevel);
    if (UpgradeTargets::ReachesTier(info) && unlock) text = CastleUnlocks::ShortText(*unlock);
    AppendGovernorPower(info, BalanceTools::Data().CastleGovernorPowerMultiplier, text);
    return text;
}

std::string VillageCenterGain(const Info& info) {
    std::string text;
    // Here the tier text hangs on the number of free tiles: it appears when the new level allows
    // more of them than the present one.
    if (BalanceTools::VillageCenterMaxFreeTiles(info.Level) < BalanceTools::VillageCenterMaxFreeTiles(info.NextLevel))
        text = LevelTierBoosts::GetLevelTierBoostText(info.Type, info.NextLevel);
    AppendGovernorPower(info, BalanceTools::Data().VillageGovernorPowerMultiplier, text);
    return text;
}

/// By the second for what runs by itself, else by the cycle.
std::string ProducerGain(Contexts& contexts, const GameEntity& cell, const Info& info) {
    const ResourceType good = BalanceTools::ProducedResource(info.Type);
    const std::string& sign = Res::ResTypeToRichText(good);
    // With a single level on offer the tier boost is the news and replaces the plain number. With
    // several levels at once, the summed gain below is shown instead.
    if (UpgradeTargets::ReachesTier(info) && info.Amount == 1)
        return sign + LevelTierBoosts::GetLevelTierBoostText(info.Type, info.NextBoostLevel);
    if (cell.hasResourceProducer() && cell.isResourceProducerAutoStart()) {
        return sign + "+" + NumberExt::ToIdleNumShort(info.ProductionBoostNew[good] - info.ProductionBoostOld[good]) +
               T("Label/PerSecond");
    }
    // The gain spans all levels of the upgrade: if a cycle yields 40 at the present level and 65
    // at the next one, the text says +25, however many levels lie between.
    const auto perCycle = [&](int level) {
        return BalanceTools::BuildingProductionPerCycle(contexts, info.Type, level, info.Pos)[good];
    };
    return sign + "+" + NumberExt::ToIdleNumShort(perCycle(info.NextLevel) - perCycle(info.Level));
}

std::string Times(double factor) { return "x" + NumberExt::ToIdleNumShort(factor); }

/// Nothing where the content knows no higher level.
std::string TransportGain(const Info& info) {
    if (info.TransportCapacityNew <= info.TransportCapacityOld) return "";
    const bool isSchool = info.Type == BuildingType::University || info.Type == BuildingType::Academy;
    // The two schools never take this branch; their ratio is made from the capacities further
    // down.
    if (UpgradeTargets::ReachesTier(info) && info.Amount == 1 && !isSchool) {
        const auto factor = [&info](int level) {
            return BalanceTools::TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(info.Type, level);
        };
        // Only the ratio of the two multipliers is shown: from 3 to 6 it is x2.
        return Times(factor(info.NextLevel) / factor(info.Level)) + "!";
    }
    const std::string gain = "+" + PerSecond(info.TransportCapacityNew - info.TransportCapacityOld);
    // An old capacity of 0 allows no ratio, so then the plain gain stands alone. From 40 to 60 a
    // school shows x1.5 with the gain of 20 in brackets.
    return isSchool && info.TransportCapacityOld > 0
               ? Times(info.TransportCapacityNew / info.TransportCapacityOld) + " (" + gain + ")"
               : gain;
}

std::string ConnectorGain(const Info& info) {
    if (!UpgradeTargets::ReachesTier(info) || info.Amount != 1)
        return PerSecond(info.TransportCapacityNew - info.TransportCapacityOld);
    // The same form as for transport, but with the multiplier that land connectors get from their
    // tiers.
    const auto factor = [&info](int level) {
        return BalanceTools::LandConnectorCapacityMultiplierFromLevelTierBoosts(info.Type, level);
    };
    return Times(factor(info.NextLevel) / factor(info.Level)) + "!";
}

}  // namespace

std::string UpgradeTexts::Price(const ResourceList& cost, const ResourceList& available, double tolerance) {
    std::string text;
    for (const auto& [type, amount] : cost) {
        // Resources that cost nothing are skipped before the gap is added, so no stray spaces
        // appear at the front or in the middle.
        if (!(amount > 0)) continue;
        if (!text.empty()) text += "    ";
        // The tolerance forgives tiny shortfalls: with 0.01, a cost of 300 is met by 299.995 but
        // marked as missing at 299.9.
        const bool isMissing = amount > available[type] + tolerance;
        if (isMissing) text += "<style=missingresource>";
        text += Res::ResTypeToRichText(type) + NumberExt::ToIdleNum(amount);
        if (isMissing) text += "</style>";
    }
    return text;
}

std::string UpgradeTexts::Cost(Contexts& contexts, const SelectedGridCellBuildInfo& info) {
    // This must be asked first, as the limit texts assume that no level can be bought now.
    if (!IsAtMaxLevel(info)) return PriceAndTime(contexts, info);
    return info.Type == BuildingType::Castle ? CastleLimit(contexts, info) : ResearchLimit(info.Type);
}

std::string UpgradeTexts::Gain(Contexts& contexts, const GameEntity& cell, const SelectedGridCellBuildInfo& info) {
    using enum BuildingType;
    // The kinds with texts of their own come before the general questions. A building that
    // produces is treated as a producer even if it also collects, and connectors come last.
    if (info.Type == Castle) return CastleGain(info);
    if (info.Type == University || info.Type == Academy) return TransportGain(info);
    if (info.Type == VillageCenter) return VillageCenterGain(info);
    if (BalanceTools::ProducedResource(info.Type) != ResourceType::Count) return ProducerGain(contexts, cell, info);
    if (BalanceTools::CollectedResourceCategoryForBuildingType(info.Type) != ResourceType::Count)
        return TransportGain(info);
    return BuildingTypeTools::IsLandConnector(info.Type) ? ConnectorGain(info) : "";
}

}  // namespace game
