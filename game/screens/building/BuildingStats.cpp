/*
 * Builds the rows that explain how a building's output or capacity comes about: a base value, the
 * factors that raise it, and the total. GetBuildingStats picks one of three lists by the type of
 * the building, and a StatList made for that one call collects the rows in display order. Each
 * list first chooses the function that supplies its factors, because the shared helpers for
 * edicts, governors, research and boosters ask through it. The total comes from the game's own
 * calculation and not from multiplying the rows, so a boost without a row here still counts in it.
 */
#include "game/screens/building/BuildingStats.h"

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/content/Prestige.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostFactors.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/governors/GovernorBoosts.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/research/TechStateTools.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using BoostFactors::Kind;
using NumberExt::ToIdleNum;
using NumberExt::ToIdleNumHighDetail;
using NumberExt::ToIdleNumShort;

constexpr std::string_view kBeforeSlash = "  <color=#00000000>.";  // as wide as the units of the other values

// Serves for one list, since the rows are moved out at the end. The building must have a level,
// which the constructor reads at once, and must outlive the list, as must the contexts.
class StatList {
public:
    StatList(Contexts& contexts, const GameEntity& building, BuildingType type)
        : contexts_(contexts), building_(building), type_(type), level_(building.level().Data) {}

    std::vector<BuildingStat> OfProduction() {
        // Has to come before the first helper that asks for a factor, since the pointer is null
        // until then.
        factorOf_ = BoostFactors::OfProduction;
        // The base is taken at level 1 because the level gets its own row. A base of 2 at level 30
        // shows as 2 and x30.
        const auto [goods, base] = BalanceTools::BuildingProductionPerSecondBase(type_, 1).MaxVal();
        const std::string unit = " " + Res::ResTypeToRichText(goods) + " / s";
        Add("Label/BaseValue", ToIdleNumHighDetail(base) + unit);
        Add("Label/Level", Format("x{0}", level_));
        AddMilestone(Format("x{0}", BalanceTools::GetLocalBoostMultiplier(type_, level_)));
        AddEdictsAndGovernors();
        AddResearch();
        AddNeighbours();
        AddBoosters();
        AddFactor("Label/Ads/BoostViewHeadline", Kind::Films);
        AddDoublerAndPrestige();
        const ResourceList total = BalanceTools::BuildingProductionWithAllBoosts(contexts_, type_, level_, Place());
        Add("Label/Total", ToIdleNum(total.MaxVal().V) + unit);
        return std::move(rows_);
    }

    std::vector<BuildingStat> OfTransport() {
        const ResourceType goods = BalanceTools::CollectedResourceCategoryForBuildingType(type_);
        // Every tier reached doubles the number of carts: 3 carts and two tiers give 3 * 4 = 12,
        // shown as x12. Levels above 99 bring no further doubling here.
        const double carts = BalanceTools::ResourceCollectorCountWithLevelTierBoosts(type_, level_) *
                             std::pow(2, LevelTierBoosts::GetNumberOfLevelTierBoosts(type_, std::min(level_, 99)));
        return OfCapacity(BalanceTools::ResourceCollectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts, carts,
                          BalanceTools::ResourceCollectorCapacity, " " + Res::ResTypeToRichText(goods) + " / s");
    }

    std::vector<BuildingStat> OfLandConnector() {
        return OfCapacity(BalanceTools::LandConnectorCapacityWithGlobalWithoutLevelBoostTiersWithoutEdicts,
                          BalanceTools::LandConnectorCapacityMultiplierFromLevelTierBoosts(type_, level_),
                          BalanceTools::LandConnectorCapacity, " / s");
    }

private:
    using BaseCapacity = double(Contexts* contexts, BuildingType type, int level);
    using Capacity = double(const GameEntity* building, BuildingType type, int level, Contexts* contexts);

    // Shared by carts and land connectors, which differ in the functions for base and total, in
    // the milestone factor and in the unit.
    std::vector<BuildingStat> OfCapacity(BaseCapacity* baseOf, double milestone, Capacity* totalOf,
                                         const std::string& unit) {
        factorOf_ = BoostFactors::OfTransport;
        const double base = baseOf(nullptr, type_, 1);
        Add("Label/BaseValue", ToIdleNumHighDetail(base) + unit);
        // Growth by level is measured instead of assumed: a capacity of 50 at level 1 and 400 at
        // the present level gives x8, whatever the level is.
        Add("Label/Level", "x" + ToIdleNumShort(baseOf(nullptr, type_, level_) / base));
        AddMilestone("x" + ToIdleNumShort(milestone));
        AddEdictsAndGovernors();
        AddResearch();
        AddFactor("Label/Stats/MapBooster", Kind::MapProgress);
        AddBoosters();
        const double films = FactorOf(Kind::Films);
        if (films > 1) Add("Label/Ads/BoostViewHeadline", "x" + ToIdleNumShort(films));
        AddDoublerAndPrestige();
        Add("Label/Total", ToIdleNum(totalOf(&building_, type_, level_, &contexts_)) + unit);
        return std::move(rows_);
    }

    // The label names the last milestone level reached. Before the first one there is no row, and
    // the value passed in is dropped.
    void AddMilestone(const std::string& value) {
        const int reached = LevelTierBoosts::GetLastLevelTierBoostLevel(type_, level_);
        if (reached <= 0) return;
        rows_.push_back({Format("{0}({1} {2})", T("Label/LevelMilestone"), T("Label/Lvl"), reached), value});
    }

    void AddEdictsAndGovernors() {
        AddFactor("Label/RoyalEdicts", Kind::RoyalEdicts);
        AddGovernors();
        AddFactor("Label/Stats/ShrineBooster", Kind::Shrines);
        AddFactor("Shop/Stats/PermaUpgrades", Kind::PermanentUpgrades);
    }

    /// Those of the castle and those of a village add up, so both together stand below their sum. The castle's do not
    /// work beside a free village, and farther away only with a quarter of their power.
    void AddGovernors() {
        const double castle = FactorOf(Kind::CastleGovernor), village = FactorOf(Kind::VillageGovernor);
        const auto reach = GovernorTools::GetCastleGovEffect(contexts_, GridEntityExt::GetCellPosition(building_));
        const bool isBlocked = reach == CastleGovernorEffectTier::Blocked,
                   isPartial = reach == CastleGovernorEffectTier::Partial;
        const std::string governors = T("Governor/Governors"),
                          castleName = BuildingTypeTools::GetName(BuildingType::Castle),
                          villageName = BuildingTypeTools::GetName(BuildingType::VillageCenter),
                          blocked = "<style=missingresource>" + T("Governor/State/Blocked") + "</style>",
                          end(kBeforeSlash);
        // A factor of 1 means no effect, so it must not enter the sum. Castle 3 and village 2 read
        // x5, then 3 and +2; with the castle blocked and village 2 they read x2, then the blocked
        // mark and +2.
        if (village > 1 && (castle > 1 || isBlocked)) {
            rows_.push_back({"<u>" + governors, "x" + ToIdleNum(castle > 1 ? castle + village : village)});
            rows_.push_back({"  <size=-1>" + castleName + (castle > 1 && isPartial ? " (25%)" : ""),
                             "<size=-1>" + (castle > 1 ? ToIdleNum(castle) : blocked) + end});
            rows_.push_back({"  <size=-1>" + villageName, "<size=-1>+" + ToIdleNum(village) + end});
            return;
        }
        if (isBlocked) return rows_.push_back({castleName, blocked});
        // From here at most one of the two factors is above 1, since both together were dealt with
        // above, so no more than one row follows.
        if (castle > 1) {
            rows_.push_back({governors + " (" + castleName + (isPartial ? " 25%" : "") + ")", "x" + ToIdleNum(castle)});
        }
        if (village > 1) rows_.push_back({governors + " (" + villageName + ")", "x" + ToIdleNum(village)});
    }

    void AddResearch() {
        const double factor = FactorOf(Kind::Research);
        if (factor <= 1) return;
        const int level = TechStateTools::GetCurrentLevel(contexts_, TechStateTools::FindTechIdForBuilding(type_));
        rows_.push_back(
            {Format("{0} {1} {2}", T("Label/Stats/TechBooster"), T("Label/Lvl"), level), "x" + ToIdleNum(factor)});
    }

    // Needs a technology for this type as well as a factor above 1. The neighbours are counted
    // just for the label, where more than one asks for the plural name.
    void AddNeighbours() {
        const double factor = FactorOf(Kind::Neighbours);
        const std::string* const id = BalanceTools::Data().TechForBuildingAdjacencyCache.Find(type_);
        const TechtreeEntry* const tech = id ? TechStateTools::GetTech(*id) : nullptr;
        if (factor <= 1 || !tech) return;
        const int count = BoostFactors::CountPlayerOwnedNeighborsOfSameType(contexts_, building_);
        rows_.push_back({Format("{0} {1} {2}<br>  ({3} {4})", tech->Name(*id), T("Label/Lvl"),
                                TechStateTools::GetCurrentLevel(contexts_, *id), count,
                                BuildingTypeTools::GetName(type_, count > 1)),
                         "x" + ToIdleNum(factor)});
    }

    void AddBoosters() {
        const double sum = FactorOf(Kind::Boosters);
        if (sum > 1) Add("Label/Stats/InventoryBooster", Format("x{0}", sum));
    }

    void AddDoublerAndPrestige() {
        AddFactor("Shop/Item/PermaX2", Kind::Doubler);
        // Unlike the factors that are left out at 1, prestige gets its row even when it adds
        // nothing.
        const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts_.gameMetaState);
        rows_.push_back({T("Label/Prestige") + " " + std::string(Res::PrestigeToRichText()),
                         "x" + ToIdleNumHighDetail(BalanceTools::ComputePrestigeProductionBoost(prestige))});
    }

    void AddFactor(std::string_view term, Kind kind) {
        const double factor = FactorOf(kind);
        if (factor > 1) Add(term, "x" + ToIdleNum(factor));
    }
    // The term is a key that gets translated here. Labels that are already put together go
    // straight into rows_ instead.
    void Add(std::string_view term, std::string value) { rows_.push_back({T(term), std::move(value)}); }

    // The same kind can give another factor for production than for transport, depending on which
    // function the list chose.
    double FactorOf(Kind kind) const { return factorOf_(contexts_, building_, kind); }
    HexCoord Place() const { return GridEntityExt::GetCellPosition(building_); }

    Contexts& contexts_;
    const GameEntity& building_;
    const BuildingType type_;
    const int level_;
    double (*factorOf_)(Contexts&, const GameEntity&, Kind) = nullptr;
    std::vector<BuildingStat> rows_;
};

}  // namespace

std::vector<BuildingStat> GetBuildingStats(Contexts& contexts, const GameEntity& building) {
    if (!building.hasBuilding() || !building.hasLevel()) return {};
    const BuildingType type = building.building().Data;
    // Asked first, because a land connector gets its own list whatever it produces or collects.
    // Its variants are mapped to one type, and all balance lookups use that instead of the
    // building's own.
    if (BuildingTypeTools::IsLandConnector(type)) {
        return StatList(contexts, building, BuildingTypeTools::RemapBuildingVariants(type)).OfLandConnector();
    }
    StatList list(contexts, building, type);
    // Production wins for a building that both produces and collects. One that does neither gets
    // an empty list, as does one without a type or a level.
    if (BalanceTools::ProducedResource(type) != ResourceType::Count) return list.OfProduction();
    return BalanceTools::IsCollectorBuilding(type) ? list.OfTransport() : std::vector<BuildingStat>();
}

}  // namespace game
