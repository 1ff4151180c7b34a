#include "tools/balance/Rules.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <set>

#include "game/lib/BuildingTypeTools.h"
#include "game/lib/EnumNames.h"

namespace balance {

using namespace game;
using enum BuildingType;

namespace {

constexpr BuildingType kFoodProducers[] = {Foodgatherer, Farm,         Hunter, Winery,
                                           HerbalistHut, FishermanHut, Bakery, ButcherShop};
constexpr BuildingType kWoodProducers[] = {Woodcutter, Sawmill, ClayPit, Quarry, Kiln, ForesterLodge, Carpentry};
constexpr BuildingType kScienceProducers[] = {Shaman,     AdeptShack,  PaperMill,    OutcastHovel,
                                              Bookbinder, SquidFisher, MangroveFarm, VolcanoOutpost};
constexpr BuildingType kOthers[] = {Settlement, Castle,        FoodStore, Stockpile, Library,    University,
                                    Academy,    VillageCenter, Bridge,    Tunnel,    TradingPost};
constexpr BuildingType kUnlockedWithoutResearch[] = {Settlement, Castle,  Foodgatherer, FoodStore, Woodcutter,
                                                     Stockpile,  Library, Shaman,       University};
constexpr BuildingType kTransportTargets[] = {FoodStore, Stockpile,   Library, Castle, University,
                                              Academy,   TradingPost, Bridge,  Tunnel};
constexpr std::string_view kTransportTraits[] = {"Trt.FGG.FoodTrans", "Trt.MGG.MatTrans", "Trt.SGG.SciTrans",
                                                 "Trt.AGG.AllTrans"};
/// Those that help every producer of a category, and of all three.
constexpr std::string_view kProductionTraits[] = {"Trt.FGG.FoodProd", "Trt.MGG.MatProd", "Trt.SGG.SciProd",
                                                  "Trt.AGG.AllProd"};
constexpr int kLevelRows = 100;

/// What the cards of the chests promise, in percent.
struct Odds {
    std::string_view table;
    std::vector<double> percents;
};
const Odds kOdds[] = {
    {"D.Boosters.1", {80, 17, 3}},  {"D.Boosters.2", {80, 17, 3}},  {"D.Boosters.3", {80, 17, 3}},
    {"D.Coffers.1", {80, 17, 3}},   {"D.Coffers.2", {80, 17, 3}},   {"D.Coffers.3", {80, 17, 3}},
    {"D.Tools.1", {80, 17, 3}},     {"D.Tools.2", {80, 17, 3}},     {"D.Tools.3", {80, 17, 3}},
    {"D.GovTools", {80, 17, 3}},    {"D.Upgrade.1", {10, 90}},      {"D.Upgrade.2", {10, 90}},
    {"D.Upgrade.3", {10, 90}},      {"D.ExtraChest.1", {7, 3, 90}}, {"D.ExtraChest.2", {7, 3, 90}},
    {"D.ExtraChest.3", {7, 3, 90}}, {"D.Remover.1", {1, 99}},       {"D.Remover.2", {5, 1, 94}},
    {"D.Remover.3", {20, 6, 74}},
};

template <class Range, class T>
bool Contains(const Range& range, const T& value) {
    return std::ranges::find(range, value) != std::end(range);
}

/// The directions of a bridge or tunnel cost the same, and have no rows.
bool IsVariant(BuildingType kind) { return NameOf(kind).ends_with("East") || NameOf(kind).ends_with("West"); }

class Checker {
public:
    explicit Checker(const BalanceData& data) : data_(data) {}

    std::vector<std::string> Run() {
        Buildings();
        Prices();
        FirstHour();
        Resources();
        Prestige();
        Campaign();
        Research();
        Governors();
        Villages();
        Items();
        Loot();
        Amounts();
        return std::move(breaches_);
    }

private:
    void Require(bool holds, std::string_view table, std::string_view row, std::string_view rule) {
        if (holds) return;
        breaches_.push_back(std::string(table) + ".csv, row " + std::string(row) + ": " + std::string(rule));
    }

    void Buildings() {
        const auto producers = {std::span<const BuildingType>(kFoodProducers),
                                std::span<const BuildingType>(kWoodProducers),
                                std::span<const BuildingType>(kScienceProducers)};
        auto category = ResourceType::Food;
        for (const auto& kinds : producers) {
            for (const BuildingType kind : kinds) Producer(kind, category);
            category = static_cast<ResourceType>(static_cast<int>(category) + 1);
        }
        for (const auto& [kind, costs] : data_.BuildCostBaseTable) {
            const bool isKnown =
                IsVariant(kind) || Contains(kOthers, kind) ||
                std::ranges::any_of(producers, [kind](const auto& kinds) { return Contains(kinds, kind); });
            Require(isKnown, "buildings", NameOf(kind), "tools/balance/Rules.cpp has no rules for this kind");
        }
        for (const BuildingType kind : kOthers) {
            Require(data_.BuildCostBaseTable.contains(kind), "buildings", NameOf(kind), "a kind without a cost");
            Require(!data_.ResourceConverterTable.contains(kind), "buildings", NameOf(kind), "it cannot take inputs");
        }
        for (const BuildingType kind : {University, Academy, VillageCenter, TradingPost, Bridge, Tunnel}) {
            Require(data_.BuildingProductionBaseTable.contains(kind), "buildings", NameOf(kind),
                    "its product is \"none\"");
        }
    }

    void Producer(BuildingType kind, ResourceType category) {
        const std::string_view name = NameOf(kind);
        Require(data_.BuildCostBaseTable.contains(kind), "buildings", name, "a kind without a cost");
        const ResourceList* production = data_.BuildingProductionBaseTable.Find(kind);
        const float* cycle = data_.ProductionTimerTable.Find(kind);
        if (!production || production->IsEmpty() || !cycle) {
            Require(false, "buildings", name, "a producer needs a product and a cycle");
            return;
        }
        const ResourceList::Rse& product = *production->begin();
        Require(product.V > 0 && *cycle > 0, "buildings", name, "amount and cycle must be above 0");
        Require(data_.Categories.CategoryOf(product.T) == category, "buildings", name,
                "the product is of another category than the building");
        Require(BuildingTypeTools::GetResourceGroup(kind) == category, "buildings", name,
                "game/lib/BuildingTypeTools.cpp lists it in another category, or in none");
        for (const std::string_view id : {kProductionTraits[static_cast<size_t>(category)], kProductionTraits[3]}) {
            const GovernorTrait* trait = data_.GovernorTraits.Find(std::string(id));
            Require(!trait || Contains(trait->BuildingFilter, kind), "traits", id, "it lacks " + std::string(name));
        }

        const ResourceConverterInfo* converter = data_.ResourceConverterTable.Find(kind);
        if (!converter) return;
        double inputs = 0;
        for (const auto& [type, amount] : converter->ConsumptionPerSecond) {
            Require(amount > 0, "buildings", name, "an input must be above 0");
            inputs += amount * Value(type);
        }
        Require(product.V * Value(product.T) >= 1.5 * inputs, "buildings", name,
                "the product must be worth more than its inputs");
    }

    void Prices() {
        for (const auto& [kind, curves] : data_.BuildCostBaseTable) {
            for (const BuildCostInfo& curve : curves) {
                const bool isInOrder =
                    std::ranges::is_sorted(curve.LevelEntries, std::less_equal<>(), &BuildCostInfoEntry::StartLevel);
                Require(isInOrder, "buildings", NameOf(kind), "its steps must stand in the order of their levels");
            }
        }
    }

    double Value(ResourceType type) const {
        const ResourceList* row = data_.ResourceValueForCategoryTable.Find(data_.Categories.CategoryOf(type));
        return row ? (*row)[type] : 0;
    }

    /// Which resources a kind costs up to that level.
    bool CostsOnly(BuildingType kind, int level, int resources) const {
        const auto* costs = data_.BuildCostBaseTable.Find(kind);
        if (!costs) return true;
        for (size_t i = static_cast<size_t>(resources); i < costs->size(); ++i) {
            for (const BuildCostInfoEntry& entry : (*costs)[i].LevelEntries) {
                if (entry.StartLevel <= level && entry.BaseCost > 0) return false;
            }
        }
        return true;
    }

    void FirstHour() {
        for (const BuildingType kind : {Settlement, Foodgatherer, FoodStore, Woodcutter}) {
            Require(CostsOnly(kind, 1, 1), "buildings", NameOf(kind), "it comes before there is anything but food");
        }
        Require(CostsOnly(Castle, 4, 1), "buildings", "Castle", "up to level 4 there is only food");
        Require(CostsOnly(Castle, 10, 2), "buildings", "Castle", "up to level 10 there is no science");
        Require(CostsOnly(Stockpile, 1, 2) && CostsOnly(Shaman, 1, 2), "buildings", "Shaman",
                "there is no science yet");

        const auto* settlement = data_.BuildCostBaseTable.Find(Settlement);
        Require(settlement && !settlement->empty() && !settlement->front().LevelEntries.empty(), "buildings",
                "Settlement", "it needs a price in food");
        // What a new player has pays for his first tile; he gets that for free.
        const CostStepTable* land = data_.BuildamountCostSteptable.Find(Settlement);
        const auto* hut = data_.BuildCostBaseTable.Find(Foodgatherer);
        const bool isPayable = land && !land->Cost.empty() && hut && !hut->empty() &&
                               !hut->front().LevelEntries.empty() &&
                               hut->front().LevelEntries[0].BaseCost <= land->Cost[0][ResourceType::Food];
        Require(isPayable, "buildings", "Foodgatherer", "a new player must be able to pay for the first one");
        if (const TechtreeEntry* grassland = data_.Techtree.Data.Find("Tech.GrasslandSettlement")) {
            Require(!grassland->AmountUnlock.empty() && grassland->AmountUnlock[0] >= 3, "research",
                    "Tech.GrasslandSettlement", "the first steps need three tiles of grassland");
        }
        const auto* castleCosts = data_.BuildCostBaseTable.Find(Castle);
        const bool hasSixth = castleCosts && !castleCosts->empty() && castleCosts->front().LevelEntries.size() > 5;
        Require(hasSixth && castleCosts->front().LevelEntries[5].BaseCost == 1.14e6, "buildings", "Castle",
                "experiments look for the 1.14e6 food of level 7");
        constexpr std::pair<BuildingType, int> kGoals[] = {
            {Foodgatherer, 50}, {FoodStore, 25}, {Woodcutter, 10}, {Stockpile, 10}};
        for (const auto& [kind, level] : kGoals) {
            const std::string* tech = data_.MaxLevelLimitedByTechCache.Find(kind);
            const bool isCapped = tech && data_.Techtree.Data.at(*tech).LevelUnlock[0] < level;
            Require(!isCapped, "research", NameOf(kind), "goals ask for a higher level before research begins");
        }
        if (const TechtreeEntry* castle = data_.Techtree.Data.Find("Tech.Castle")) {
            Require(!castle->LevelUnlock.empty() && castle->LevelUnlock[0] >= 21 &&
                        castle->LevelUnlock.back() <= kLevelRows,
                    "research", "Tech.Castle", "the castle must reach level 21 at first and 100 at last");
        }
    }

    void Resources() {
        std::set<ResourceType> seen;
        for (const auto& [category, values] : data_.ResourceValueForCategoryTable) {
            Require(values[category] == 1, "resources", NameOf(category), "a category counts 1 in itself");
            for (const auto& [type, value] : values) {
                Require(value > 0, "resources", NameOf(type), "the value must be above 0");
                Require(seen.insert(type).second, "resources", NameOf(type), "it stands in two categories");
            }
        }
        for (const auto& [kind, production] : data_.BuildingProductionBaseTable) {
            for (const auto& [type, amount] : production) {
                Require(seen.contains(type), "resources", NameOf(type), "it is made but has no value");
            }
        }
        const ResourceType fixed[][2] = {{ResourceType::Fruit, ResourceType::Food},
                                         {ResourceType::Logs, ResourceType::Wood},
                                         {ResourceType::Wine, ResourceType::Food},
                                         {ResourceType::Resin, ResourceType::Science}};
        for (const auto& [type, category] : fixed) {
            Require(data_.Categories.CategoryOf(type) == category, "resources", NameOf(type),
                    "it must be in " + ToString(category));
        }
    }

    void Tiers(const PrestigeResourceTiers& tiers, const std::string& row) {
        Require(!tiers.Thresholds.empty() && std::ranges::is_sorted(tiers.Thresholds, std::less_equal<>()), "prestige",
                row, "thresholds must rise");
        Require(!tiers.Factors.empty() && tiers.Factors.front() >= 1 && std::ranges::is_sorted(tiers.Factors),
                "prestige", row, "factors must rise, from 1 or more on");
    }

    void Prestige() {
        for (const auto& [category, tiers] : data_.PrestigeResourceTiers) Tiers(tiers, ToString(category));
        Require(data_.PrestigeResourceTiers.size() == 3, "prestige", "Food", "Food, Wood and Science need tiers");
        Require(data_.PrestigeTileCountTiers.size() == data_.MapCampaign.Maps.size(), "prestige", "Land map",
                "each map needs tiers for its land");
        for (size_t i = 0; i < data_.PrestigeTileCountTiers.size(); ++i) {
            Tiers(data_.PrestigeTileCountTiers[i], "Land map " + std::to_string(i + 1));
        }
    }

    void Campaign() {
        double gate = -1;
        for (size_t i = 0; i < data_.MapCampaign.Maps.size(); ++i) {
            const MapCampaign::Entry& map = data_.MapCampaign.Maps[i];
            const auto require = [&](bool holds, std::string_view rule) { Require(holds, "campaign", map.Name, rule); };
            require(map.PrestigeGate > gate, "the gates must rise");
            gate = map.PrestigeGate;
            require(map.PriceScale > 1, "the price must grow with the land");
            if (i >= data_.PrestigeTileCountTiers.size() || data_.PrestigeTileCountTiers[i].Thresholds.empty())
                continue;
            const double last = data_.PrestigeTileCountTiers[i].Thresholds.back();
            require(map.BuildableTiles >= 10 * std::nearbyint((last + 20) / 10) + 51,
                    "beyond the last tier of land the map needs 51 more tiles for its bonus");
        }
        const auto& maps = data_.MapCampaign.Maps;
        Require(!maps.empty() && maps[0].PrestigeGate == 0 && maps[0].Start == 0, "campaign", "1",
                "the first map is free");
    }

    void Research() {
        const auto& techs = data_.Techtree.Data;
        for (const char* id :
             {"Tech.Castle", "Tech.Foodgatherer", "Tech.FoodStore", "Tech.GrasslandSettlement", "Tech.ForestSettlement",
              "Tech.MountainSettlement", "Tech.WaterSettlement", "Tech.SwampSettlement", "Tech.BridgeBuilding",
              "Tech.TunnelBuilding", "Tech.TradeNetwork", "Tech.Bookbinder"}) {
            Require(techs.contains(id), "research", id, "the game asks for it");
        }
        std::set<BuildingType> unlocked(std::begin(kUnlockedWithoutResearch), std::end(kUnlockedWithoutResearch));
        std::set<BuildingType> capped;
        for (const auto& [id, tech] : techs) {
            const auto require = [&, row = std::string_view(id)](bool holds, std::string_view rule) {
                Require(holds, "research", row, rule);
            };
            require(tech.Tier >= 1 && tech.Tier <= 5, "the tier must be 1 to 5");
            const bool isLand = tech.Type == TechType::TileUnlock;
            require(isLand ? tech.Terrain != TerrainType::Count : tech.Building != Count,
                    "it needs the terrain or building that it is for");
            require(tech.Type != TechType::Refinery || data_.CollectedResources.contains(tech.Building),
                    "a refinery needs inputs");
            require(tech.Type != TechType::Generator || !data_.ResourceConverterTable.contains(tech.Building),
                    "its building takes inputs, so the type is Refinery");
            require(!(isLand || tech.Type == TechType::Infrastructure) || !tech.AmountUnlock.empty() ||
                        !tech.LevelUnlock.empty(),
                    "it needs a list of what its levels bring");
            for (const std::vector<int>* list : {&tech.AmountUnlock, &tech.LevelUnlock})
                require(list->empty() || (list->front() > 0 && std::ranges::is_sorted(*list)), "its lists must rise");
            require(ChangesWithItsLastLevel(tech), "its last level changes nothing");
            for (size_t i = 0; i < tech.Prereq.size(); ++i) {
                const TechtreeEntry* other = techs.Find(tech.Prereq[i]);
                require(other, "it needs the unknown research " + tech.Prereq[i]);
                const int level = i < tech.PrereqLvl.size() ? tech.PrereqLvl[i] : 1;
                require(!other || (level >= 1 && level <= HighestLevel(*other)),
                        "it needs a level that " + tech.Prereq[i] + " does not have");
            }
            require(tech.LevelUnlock.empty() || tech.LevelUnlock.back() <= kLevelRows,
                    "the other tables end with the building's level 100");
            if (!tech.LevelUnlock.empty())
                require(capped.insert(tech.Building).second, "another research caps the building already");
            if (tech.Type != TechType::Adjacency && tech.Type != TechType::TileUnlock) unlocked.insert(tech.Building);
        }
        for (const std::string& id : FindUnreachable())
            Require(false, "research", id, "it cannot be reached from the start");
        for (const auto& [kind, costs] : data_.BuildCostBaseTable) {
            Require(IsVariant(kind) || unlocked.contains(kind), "research", NameOf(kind),
                    "nothing unlocks the building");
        }
        Require(data_.TechtreeBasicUpgradeData.Data.size() == kLevelRows + 1, "research-levels", "100",
                "levels 0 to 100 are needed");
    }

    static int HighestLevel(const TechtreeEntry& tech) {
        return tech.Cost.size() > 1 ? static_cast<int>(tech.Cost.size()) : kLevelRows;
    }

    /// Without lists each level brings a little more.
    static bool ChangesWithItsLastLevel(const TechtreeEntry& tech) {
        const auto last = static_cast<size_t>(HighestLevel(tech)) - 1;
        if (last == 0 || (tech.AmountUnlock.empty() && tech.LevelUnlock.empty())) return true;
        return std::ranges::any_of(std::array{&tech.AmountUnlock, &tech.LevelUnlock}, [last](const auto* list) {
            return last < list->size() && (*list)[last] != (*list)[last - 1];
        });
    }

    /// What needs itself, over any number of others, and what builds on that.
    std::set<std::string> FindUnreachable() const {
        std::set<std::string> left;
        for (const auto& [id, tech] : data_.Techtree.Data) left.insert(id);
        const auto isOpen = [&](const std::string& id) {
            return std::ranges::none_of(data_.Techtree.Data.at(id).Prereq,
                                        [&](const std::string& other) { return left.contains(other); });
        };
        while (std::erase_if(left, isOpen) > 0) {
        }
        return left;
    }

    void Governors() {
        Require(data_.GovernorTraitLevelCost.size() == data_.GovernorTraitLevelScale.size() + 1, "governor-levels", "1",
                "every level from 1 on needs a scale");
        Require(data_.UniIntake.size() == kLevelRows, "intake", "100", "levels 1 to 100 are needed");
        const auto& radius = data_.CastleRadiusIncreaseLevels;
        Require(!radius.empty() && radius.front() > 21 && std::ranges::is_sorted(radius), "constants",
                "CastleRadiusIncreaseLevels", "the levels must rise, from above 21 on");

        for (const auto& [id, trait] : data_.GovernorTraits) {
            const auto require = [&, row = std::string_view(id)](bool holds, std::string_view rule) {
                Require(holds, "traits", row, rule);
            };
            require(id.size() > 4 && std::string_view("FMSA").find(id[4]) != std::string_view::npos,
                    "the fifth letter is the class");
            require(trait.Min >= 1.1f && trait.Min < trait.Median && trait.Median < trait.Max,
                    "from 1.1 on: min < median < max");
            require(!trait.TerrainFilter.empty() || !trait.BuildingFilter.empty(), "it acts on nothing");
            const bool isTransport = trait.Effect == GovernorTrait::EffectType::Transport;
            require(isTransport || trait.Effect == GovernorTrait::EffectType::Production,
                    "nothing shows this effect to the player");
            require(!isTransport || Contains(kTransportTraits, id),
                    "nothing shows another transport trait to the player");
            for (const float bound : {trait.Min, trait.Max}) {
                require(std::abs(bound * 10 - std::nearbyint(bound * 10)) < 1e-3, "min and max go by steps of 0.1");
            }
            for (const BuildingType kind : trait.BuildingFilter) {
                require(Contains(kTransportTargets, kind) == isTransport, "the effect does not fit " + ToString(kind));
            }
        }
        Require(data_.GovernorTraits.contains("Trt.FGG.FoodProd"), "traits", "Trt.FGG.FoodProd",
                "the game asks for it");
        constexpr std::string_view kSpawns[] = {"Dt.FoodGov", "Dt.MatGov", "Dt.SciGov"};
        for (const auto& [id, traits] : data_.GovernorTraitSpawnTableData)
            Require(Contains(kSpawns, id), "trait-spawns", id, "no governor draws from this table");
        for (const std::string_view id : kSpawns) {
            const auto* table = data_.GovernorTraitSpawnTableData.Find(std::string(id));
            int always = 0, weighted = 0;
            for (const GovernorTraitSpawnEntry& entry : table ? *table : std::vector<GovernorTraitSpawnEntry>{}) {
                Require(data_.GovernorTraits.contains(entry.TraitId), "trait-spawns", id,
                        "unknown trait " + entry.TraitId);
                if (entry.MinMap <= 1) ++(entry.Weight <= 0 ? always : weighted);
            }
            Require(always == 1 && weighted >= 6, "trait-spawns", id, "map 1 needs one fixed and six drawn traits");
        }
    }

    void Villages() {
        const auto& byMap = data_.NeutralVillageData.NeutralVillageByMapTier;
        Require(byMap.size() == data_.MapCampaign.Maps.size(), "villages", "1", "each map needs its villages");
        for (size_t i = 0; i < byMap.size() && i < data_.MapCampaign.Maps.size(); ++i) {
            const std::string map = std::to_string(i + 1);
            Require(byMap[i].VillageCenterLevel >= 1, "villages", map, "the centre needs a level");
            const std::vector<int>& levels = byMap[i].BuildingLevelByTier;
            Require(!levels.empty() && std::ranges::min(levels) >= 1, "villages", map, "each building needs a level");
            const size_t count = byMap[i].QuestDemandMapStart.size();
            for (size_t id = 0; id < count; ++id) {
                const ResourceList &demand = byMap[i].QuestDemandMapStart[id], &spread = byMap[i].QuestDemandSpread[id];
                const auto isWhole = [](const ResourceList& list) {
                    return list.Count() == 3 &&
                           std::all_of(list.begin(), list.end(), [](const auto& entry) { return entry.V >= 1; });
                };
                const std::string village = "village " + std::to_string(id);
                Require(isWhole(demand), "villages", map, village + " needs demands in all three categories");
                Require(isWhole(spread), "villages", map, "the spreads of " + village + " must be 1 or more");
            }
            for (const auto& [place, id] : data_.MapCampaign.Maps[i].VillageId) {
                Require(static_cast<size_t>(id) < count, "villages", map,
                        "village " + std::to_string(id) + " stands on the map and needs a row");
            }
        }
    }

    void Items() {
        static constexpr const char* kNeeded[] = {
            "Lc.Green.1",    "Lc.Blue.2",     "Lc.Purple.3",         "Lc.Govtools.Free.1",  "Lc.Govtools.Gems.2",
            "Tb.Prd.All.1",  "Tb.Prd.All.2",  "Tb.Prd.All.3",        "Tb.Trn.All.1",        "Cof.Food.1",
            "Cof.Food.2",    "Cof.Food.3",    "Cof.Mat.1",           "Cof.Sci.1",           "Pu.Prd.Food.1",
            "Pu.Prd.Food.2", "Pu.Prd.Food.3", "Misc.2ndGovToolDrop", "Misc.SetGovernorTime"};
        for (const char* id : kNeeded) Require(data_.ItemDefinitions.contains(id), "items", id, "the game asks for it");
        for (const auto& [id, item] : data_.ItemDefinitions) {
            if (const auto* chest = dynamic_cast<const ItemInfoLChest*>(item.get())) {
                Require(data_.LootTableData.contains(chest->DropTableId), "items", id,
                        "unknown table " + chest->DropTableId);
                const bool isFine =
                    chest->PermaGuaranteeTable.empty() ||
                    (chest->PermaGuaranteeInterval > 0 && data_.LootTableData.contains(chest->PermaGuaranteeTable));
                Require(isFine, "items", id, "the guarantee needs an interval and a table");
                const bool isPromised = id == "Lc.Green.1" || id == "Lc.Blue.2" || id == "Lc.Purple.3";
                Require(!isPromised || !chest->PermaGuaranteeTable.empty(), "items", id,
                        "its card tells of a guarantee");
            }
            CheckTool(id, *item);
            Require(GivesSomething(*item), "items", id, "it gives nothing");
            if (const auto* upgrade = dynamic_cast<const ItemInfoPermaUpgrade*>(item.get())) {
                Require(upgrade->Type != ResourceUpgradeType::AP && upgrade->Type != ResourceUpgradeType::AT, "items",
                        id, "an upgrade is for one category");
            }
        }
        Require(data_.DailyRewardData.size() == 30, "daily-rewards", "30", "the calendar has 30 days");
    }

    static bool GivesSomething(const ItemInfo& item) {
        if (const auto* booster = dynamic_cast<const TimedBoosts::TimedBoostInfo*>(&item))
            return booster->Multiplier > 1 && booster->Duration > 0;
        if (const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(&item)) return coffer->Factor > 0;
        if (const auto* upgrade = dynamic_cast<const ItemInfoPermaUpgrade*>(&item)) return upgrade->Amount > 0;
        return true;
    }

    /// The game reads a trait tool's luck, class and tier from fixed places of its id.
    void CheckTool(const std::string& id, const ItemInfo& item) {
        const bool isReroll = dynamic_cast<const ItemInfoReroll*>(&item);
        if (!isReroll && !dynamic_cast<const ItemInfoRemoveTrait*>(&item)) return;
        const bool isWhole = id.size() >= 15 && std::isdigit(id[10]) &&
                             std::string_view("FMSA").find(id[12]) != std::string_view::npos && id.back() >= '1' &&
                             id.back() <= '3';
        Require(isWhole, "items", id, "a tool is called KIND.v1.LUCK.CLASS.TIER");
        const bool isForOneTrait = isReroll && id.find(".AllT") == std::string::npos;
        Require(!isForOneTrait || !id.ends_with('3'), "items", id, "tier 3 rolls all traits");
    }

    void Loot() {
        const std::set<std::string> drawn = DrawnTables();
        for (const auto& [table, entries] : data_.LootTableData) {
            Require(table.starts_with('D'), "loot", table, "the name of a table begins with D");
            Require(drawn.contains(table), "loot", table, "no chest and no other table draws from it");
            for (const DropTableEntry& entry : entries) {
                Require(entry.Quantity > 0, "loot", table, "it must hold at least one " + entry.DropId);
                const bool isKnown =
                    data_.LootTableData.contains(entry.DropId) || data_.ItemDefinitions.contains(entry.DropId);
                Require(isKnown && !entry.DropId.starts_with("Misc"), "loot", table, "it cannot hold " + entry.DropId);
            }
            const auto isAlways = [](const DropTableEntry& entry) { return entry.Weight == -1; };
            const auto isDrawn = [](const DropTableEntry& entry) { return entry.Weight > 0; };
            Require(std::ranges::all_of(entries, isAlways) || std::ranges::all_of(entries, isDrawn), "loot", table,
                    "its weights are all -1, for always, or all above 0");
            const auto* odds = std::ranges::find(kOdds, std::string_view(table), &Odds::table);
            const bool isAsTold =
                odds == std::end(kOdds) || std::ranges::equal(entries, odds->percents, {}, &DropTableEntry::Weight);
            Require(isAsTold, "loot", table, "the chest's card tells other odds");
            std::set<std::string> path;
            Require(!LeadsBack(table, path), "loot", table, "the table holds itself");
        }
    }

    /// What the player pays, and what he gets for it, in the tables that go by level or day.
    void Amounts() {
        for (const std::vector<double>* intake : {&data_.UniIntake, &data_.AcaIntake}) {
            Require(!intake->empty() && intake->front() > 0 && std::ranges::is_sorted(*intake), "intake", "1",
                    "it must be above 0 and rise with the level");
        }
        for (size_t level = 0; level < data_.GovernorTraitLevelCost.size(); ++level) {
            const auto& costs = data_.GovernorTraitLevelCost[level];
            const auto& before = data_.GovernorTraitLevelCost[level > 0 ? level - 1 : 0];
            const bool isDearer = std::ranges::all_of(costs, [](double cost) { return cost >= 0; }) &&
                                  std::equal(costs.begin(), costs.end(), before.begin(), std::greater_equal<>());
            Require(isDearer, "governor-levels", std::to_string(level),
                    "a price must be 0 or more, and none less than the last");
        }
        for (size_t day = 0; day < data_.DailyRewardData.size(); ++day) {
            const auto& [gems, boosts, green, blue] = data_.DailyRewardData[day];
            Require(gems + boosts + green + blue > 0, "daily-rewards", std::to_string(day + 1),
                    "a day must give something");
        }
    }

    std::set<std::string> DrawnTables() const {
        std::set<std::string> drawn;
        for (const auto& [id, item] : data_.ItemDefinitions) {
            if (const auto* chest = dynamic_cast<const ItemInfoLChest*>(item.get()))
                drawn.insert({chest->DropTableId, chest->PermaGuaranteeTable});
        }
        for (const auto& [table, entries] : data_.LootTableData)
            for (const DropTableEntry& entry : entries) drawn.insert(entry.DropId);
        return drawn;
    }

    bool LeadsBack(const std::string& table, std::set<std::string>& path) const {
        const auto* entries = data_.LootTableData.Find(table);
        if (!entries) return false;
        if (!path.insert(table).second) return true;
        const bool leads =
            std::ranges::any_of(*entries, [&](const DropTableEntry& entry) { return LeadsBack(entry.DropId, path); });
        path.erase(table);
        return leads;
    }

    const BalanceData& data_;
    std::vector<std::string> breaches_;
};

}  // namespace

std::vector<std::string> FindBreaches(const BalanceData& data) { return Checker(data).Run(); }

}  // namespace balance
