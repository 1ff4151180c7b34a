#include "tools/balance/ReadTables.h"

#include "engine/storage/Files.h"
#include "game/content/BuildingPlaces.h"
#include "game/lib/StringSerializationApi.h"
#include "game/lib/Text.h"
#include "tools/balance/Table.h"

namespace balance {

using namespace game;

namespace {

constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};

/// What belongs to a map. Its first row comes after all rows of the map before.
template <class T>
T& OfMap(std::vector<T>& list, const Row& row, std::string_view column, int map) {
    if (map < 1 || map > static_cast<int>(list.size()) + 1) row.Fail(column, "maps count up from 1");
    const auto index = static_cast<size_t>(map) - 1;
    if (index == list.size()) list.emplace_back();
    return list[index];
}

void RequireNext(const Row& row, std::string_view column, size_t expected) {
    if (row.Int(column) != static_cast<int>(expected)) row.Fail(column, "rows must count up without gaps");
}

ResourceList Amounts(const Row& row, const std::array<std::string_view, 3>& columns) {
    ResourceList list;
    for (size_t i = 0; i < columns.size(); ++i) list.SetResource(kCategories[i], row.Number(columns[i]));
    return list;
}

/// The code says where a kind stands, and the table shows it to designers and maps.
void CheckTerrain(const Row& row, BuildingType kind) {
    const TerrainType terrain = GameRules::GetTerrainForBuilding(kind);
    const std::string name = terrain == TerrainType::Count ? "any" : ToString(terrain);
    if (row.Text("terrain") == name) return;
    row.Fail("terrain", "the game has " + ToString(kind) + " on \"" + name + "\" (game/content/BuildingPlaces.cpp)");
}

void ReadWhatItMakes(const Row& row, BuildingType kind, BalanceData& data) {
    if (row.Has("product")) {
        ResourceList& production = data.BuildingProductionBaseTable[kind] = ResourceList{}.Copy();
        if (row.Text("product") != "none") {
            production.SetResource(row.Named<ResourceType>("product"), row.Number("per_second"));
            data.ProductionTimerTable[kind] = static_cast<float>(row.Number("cycle"));
        }
    }
    for (const auto& [input, amount] : row.Pairs("inputs")) {
        data.ResourceConverterTable[kind].ConsumptionPerSecond.SetResource(row.Named<ResourceType>("inputs", input),
                                                                           row.Number("inputs", amount));
    }
}

/// The first row of a kind says where it stands and what it makes; every row is a stretch of its cost curves.
void ReadBuilding(const Row& row, BalanceData& data) {
    const auto kind = row.Named<BuildingType>("kind");
    if (!data.BuildCostBaseTable.contains(kind)) {
        data.BuildCostBaseTable[kind].resize(std::size(kCategories));
        CheckTerrain(row, kind);
        ReadWhatItMakes(row, kind, data);
    } else {
        for (const char* column : {"terrain", "product", "per_second", "cycle", "inputs"})
            if (row.Has(column)) row.Fail(column, "only the first row of " + ToString(kind) + " has this");
    }
    const auto resource = static_cast<size_t>(row.Named<ResourceType>("cost"));
    if (resource >= std::size(kCategories)) row.Fail("cost", "buildings cost only Food, Wood and Science");
    data.BuildCostBaseTable[kind][resource].LevelEntries.push_back(
        {row.Number("base_cost"), row.Int("start_level"), static_cast<float>(row.Number("amount_power")),
         static_cast<float>(row.Number("amount_factor")), static_cast<float>(row.Number("levelup_power"))});
}

void ReadFirstCost(const Row& row, BalanceData& data) {
    auto& costs = data.BuildamountCostSteptable[row.Named<BuildingType>("kind")].Cost;
    RequireNext(row, "existing", costs.size());
    costs.push_back(Amounts(row, {"Food", "Wood", "Science"}));
}

void ReadResource(const Row& row, BalanceData& data) {
    data.ResourceValueForCategoryTable[row.Named<ResourceType>("category")].SetResource(
        row.Named<ResourceType>("resource", row.Id("resource")), row.Number("value"));
}

/// The research ends with its lists: it then has a cost for each of its levels. The lists themselves go on with their
/// last value, for players who came farther before.
void EndWithLists(TechtreeEntry& tech, const std::vector<TechtreeBasicUpgradeData::Entry>& levels) {
    const size_t highest = std::max(tech.AmountUnlock.size(), tech.LevelUnlock.size());
    if (highest == 0 || highest + 1 >= levels.size()) return;
    const ResourceList first = tech.Cost.front().Copy();
    for (size_t level = 2; level <= highest; ++level) {
        tech.Cost.push_back(first.Copy());
        tech.Cost.back().Multiply(levels[level].Cost);
    }
    for (std::vector<int>* list : {&tech.AmountUnlock, &tech.LevelUnlock})
        if (!list->empty()) list->resize(levels.size() - 1, list->back());
}

void ReadResearch(const Row& row, BalanceData& data) {
    TechtreeEntry tech;
    tech.Type = row.Named<TechType>("type");
    tech.Subtree = row.Named<TechSubTree>("subtree");
    if (row.Has("building")) tech.Building = row.Named<BuildingType>("building");
    if (row.Has("terrain")) tech.Terrain = row.Named<TerrainType>("terrain");
    tech.Cost.push_back({});
    tech.Cost.back().SetResource(ResourceType::Science, row.Number("science"));
    tech.AmountUnlock = row.Series("amount_unlock");
    tech.LevelUnlock = row.Series("level_unlock");
    EndWithLists(tech, data.TechtreeBasicUpgradeData.Data);
    for (const auto& [id, level] : row.Pairs("prerequisites")) {
        tech.Prereq.push_back(id);
        tech.PrereqLvl.push_back(row.Int("prerequisites", level));
    }
    tech.Tier = row.Int("tier");
    data.Techtree.Data[row.Id("id")] = std::move(tech);
}

void ReadResearchLevel(const Row& row, BalanceData& data) {
    auto& levels = data.TechtreeBasicUpgradeData.Data;
    RequireNext(row, "level", levels.size());
    levels.push_back({row.Number("cost"), row.Number("multiplier")});
}

/// The tier is a category, or "Land map 2".
void ReadPrestige(const Row& row, BalanceData& data) {
    constexpr std::string_view kLand = "Land map ";
    const std::string& tier = row.Text("tier");
    PrestigeResourceTiers& tiers =
        tier.starts_with(kLand)
            ? OfMap(data.PrestigeTileCountTiers, row, "tier", row.Int("tier", tier.substr(kLand.size())))
            : data.PrestigeResourceTiers[row.Named<ResourceType>("tier")];
    tiers.Thresholds.push_back(row.Number("threshold"));
    tiers.Factors.push_back(row.Number("factor"));
}

void ReadCampaign(const Row& row, BalanceData& data) {
    RequireNext(row, "map", data.MapCampaign.Maps.size() + 1);
    MapCampaign::Entry& map = data.MapCampaign.Maps.emplace_back();
    map.Start = row.Int("start");
    map.PriceScale = static_cast<float>(row.Number("price_scale"));
    map.PrestigeGate = row.Number("prestige_gate");
    map.GovernorBaseLevel = row.Int("governor_base_level");
    map.BanditSmallCost = row.Number("bandit_small");
    map.BanditMediumCost = row.Number("bandit_medium");
    map.BanditBigCost = row.Number("bandit_big");
    map.Name = row.Id("name");
}

void ReadShrine(const Row& row, BalanceData& data) {
    constexpr int kRadius = 2;
    auto& ofMap = data.MapDataAugmentation.Map[row.Int("map")];
    const int id = row.Int("shrine");
    RequireNext(row, "shrine", ofMap.size() + 1);
    MapDataAugmentation::MapResourcePoint& shrine = ofMap[id];
    shrine.Id = id;
    shrine.Radius = kRadius;
    shrine.Building = BuildingType::UnlockShrine;
    shrine.AdditionalCost.SetResource(row.Named<ResourceType>("price_in"), row.Number("price"));
    const ResourceType target = row.Text("target") == "All" ? ResourceType::Count : row.Named<ResourceType>("target");
    const bool isForCarts = row.Text("boost") == "carts";
    if (!isForCarts && row.Text("boost") != "production") row.Fail("boost", "neither carts nor production");
    (isForCarts ? shrine.CartBoosts : shrine.ProdBoosts).push_back({row.Number("multiplier"), {}, target});
}

void ReadVillage(const Row& row, BalanceData& data) {
    auto& village = OfMap(data.NeutralVillageData.NeutralVillageByMapTier, row, "map", row.Int("map"));
    RequireNext(row, "village", village.QuestDemandMapStart.size());
    const int centreLevel = row.Int("centre_level");
    std::vector<int> levels = row.Ints("building_levels");
    const bool isFirst = village.QuestDemandMapStart.empty();
    if (!isFirst && (centreLevel != village.VillageCenterLevel || levels != village.BuildingLevelByTier))
        row.Fail("building_levels", "all villages of a map have the same levels");
    village.VillageCenterLevel = centreLevel;
    village.BuildingLevelByTier = std::move(levels);
    village.BuildingMaxTier = static_cast<int>(village.BuildingLevelByTier.size());
    village.QuestDemandMapStart.push_back(Amounts(row, {"food", "wood", "science"}));
    village.QuestDemandSpread.push_back(Amounts(row, {"food_spread", "wood_spread", "science_spread"}));
}

std::shared_ptr<ItemInfo> MakeItem(const Row& row) {
    const std::string& kind = row.Text("class");
    const auto number = [&](std::string_view column) { return static_cast<float>(row.Number(column)); };
    if (kind == "Chest") {
        auto chest = std::make_shared<ItemInfoLChest>();
        chest->DropTableId = row.Text("drop_table");
        chest->PermaGuaranteeInterval = row.Int("guarantee_interval");
        chest->PermaGuaranteeTable = row.Text("guarantee_table");
        return chest;
    }
    if (kind == "Booster") {
        auto booster = std::make_shared<TimedBoosts::TimedBoostInfo>();
        booster->Type = row.Named<ResourceUpgradeType>("type");
        booster->Multiplier = number("value");
        booster->Duration = number("seconds");
        return booster;
    }
    if (kind == "Coffer") {
        auto coffer = std::make_shared<ItemInfoCoffer>();
        coffer->Resource = row.Named<ResourceType>("type");
        coffer->Factor = number("value");
        return coffer;
    }
    if (kind == "Upgrade") {
        auto upgrade = std::make_shared<ItemInfoPermaUpgrade>();
        upgrade->Type = row.Named<ResourceUpgradeType>("type");
        upgrade->Amount = row.Int("value");
        return upgrade;
    }
    if (kind == "Remove") return std::make_shared<ItemInfoRemoveTrait>();
    if (kind == "Reroll") return std::make_shared<ItemInfoReroll>();
    if (kind == "Misc") return std::make_shared<ItemInfo>();
    row.Fail("class", "unknown kind of item");
}

void ReadItem(const Row& row, BalanceData& data) {
    std::shared_ptr<ItemInfo> item = MakeItem(row);
    item->Id = row.Id("id");
    item->GemPrice = row.Int("gems");
    item->CooldownSec = row.Int("cooldown");
    data.ItemDefinitions[item->Id] = item;
}

void ReadLoot(const Row& row, BalanceData& data) {
    // A table that gives nothing has one row without a drop.
    auto& table = data.LootTableData[row.Text("table")];
    if (row.Has("drop") || row.Has("weight")) {
        table.push_back({row.Text("drop"), static_cast<float>(row.Number("weight")), row.Int("quantity")});
    }
}

void ReadDailyReward(const Row& row, BalanceData& data) {
    RequireNext(row, "day", data.DailyRewardData.size() + 1);
    data.DailyRewardData.push_back(
        {row.Int("gems"), row.Int("boosters"), row.Int("green_chests"), row.Int("blue_chests")});
}

void ReadTrait(const Row& row, BalanceData& data) {
    GovernorTrait& trait = data.GovernorTraits[row.Id("id")];
    trait.Min = static_cast<float>(row.Number("min"));
    trait.Median = static_cast<float>(row.Number("median"));
    trait.Max = static_cast<float>(row.Number("max"));
    trait.MapTier = row.Int("map_tier");
    trait.Effect = row.Named<GovernorTrait::EffectType>("effect");
    trait.TerrainFilter = row.NamedList<TerrainType>("terrains");
    trait.BuildingFilter = row.NamedList<BuildingType>("buildings");
}

void ReadTraitSpawn(const Row& row, BalanceData& data) {
    data.GovernorTraitSpawnTableData[row.Text("table")].push_back(
        {row.Id("trait", "table"), static_cast<float>(row.Number("weight")), row.Int("first_map")});
}

void ReadGovernorLevel(const Row& row, BalanceData& data) {
    RequireNext(row, "level", data.GovernorTraitLevelCost.size());
    data.GovernorTraitLevelCost.push_back({row.Number("food"), row.Number("material"), row.Number("science")});
    if (row.Has("scale")) data.GovernorTraitLevelScale.push_back(static_cast<float>(row.Number("scale")));
}

void ReadIntake(const Row& row, BalanceData& data) {
    RequireNext(row, "level", data.UniIntake.size() + 1);
    data.UniIntake.push_back(row.Number("university"));
    data.AcaIntake.push_back(row.Number("academy"));
    data.CastleGovernorPowerMultiplier.push_back(static_cast<float>(row.Number("castle_power")));
    data.VillageGovernorPowerMultiplier.push_back(static_cast<float>(row.Number("village_power")));
}

void ReadConstant(const Row& row, BalanceData& data) {
    const std::string& name = row.Id("name");
    const auto read = [&](auto& value) { value = static_cast<std::decay_t<decltype(value)>>(row.Number("value")); };
    if (name == "PrestigePerLand") return read(data.PrestigePerLand);
    if (name == "PrestigeProductionBoost") return read(data.PrestigeProductionBoost);
    if (name == "GovernorSpawnIntervalTimeSeconds") return read(data.GovernorSpawnIntervalTimeSeconds);
    if (name == "ResourceCollectorLoadTime") return read(data.ResourceCollectorLoadTime);
    if (name == "ResourceCollectorUnloadTime") return read(data.ResourceCollectorUnloadTime);
    if (name == "TraitRerollDeltaStep") return read(data.TraitRerollDeltaStep);
    if (name == "TraitRerollMax") return read(data.TraitRerollMax);
    if (name != "CastleRadiusIncreaseLevels") row.Fail("name", "unknown constant " + name);
    data.CastleRadiusIncreaseLevels = row.Ints("value");
}

struct TableReader {
    std::string_view file;
    void (*read)(const Row& row, BalanceData& data);
};
constexpr TableReader kTables[] = {
    {"buildings.csv", ReadBuilding},
    {"first-costs.csv", ReadFirstCost},
    {"resources.csv", ReadResource},
    {"research-levels.csv", ReadResearchLevel},
    {"research.csv", ReadResearch},
    {"prestige.csv", ReadPrestige},
    {"campaign.csv", ReadCampaign},
    {"shrines.csv", ReadShrine},
    {"villages.csv", ReadVillage},
    {"items.csv", ReadItem},
    {"loot.csv", ReadLoot},
    {"daily-rewards.csv", ReadDailyReward},
    {"traits.csv", ReadTrait},
    {"trait-spawns.csv", ReadTraitSpawn},
    {"governor-levels.csv", ReadGovernorLevel},
    {"intake.csv", ReadIntake},
    {"constants.csv", ReadConstant},
};

/// The least that a number may be in the columns where nothing else decides it. Rules.cpp sees how numbers go together.
struct Least {
    std::string_view file, column;
    double number;
};
constexpr Least kLeast[] = {
    {"buildings.csv", "start_level", 1},
    {"buildings.csv", "base_cost", 0},
    {"buildings.csv", "amount_power", 1},
    {"buildings.csv", "amount_factor", 0},
    {"buildings.csv", "levelup_power", 1},
    {"first-costs.csv", "Food", 0},
    {"first-costs.csv", "Wood", 0},
    {"first-costs.csv", "Science", 0},
    {"research.csv", "science", 1},
    {"research-levels.csv", "cost", 1},
    {"research-levels.csv", "multiplier", 1},
    {"prestige.csv", "threshold", 1},
    {"campaign.csv", "start", 0},
    {"campaign.csv", "governor_base_level", 1},
    {"campaign.csv", "bandit_small", 1},
    {"campaign.csv", "bandit_medium", 1},
    {"campaign.csv", "bandit_big", 1},
    {"shrines.csv", "multiplier", 1},
    {"shrines.csv", "price", 1},
    {"items.csv", "gems", 0},
    {"items.csv", "cooldown", 0},
    {"daily-rewards.csv", "gems", 0},
    {"daily-rewards.csv", "boosters", 0},
    {"daily-rewards.csv", "green_chests", 0},
    {"daily-rewards.csv", "blue_chests", 0},
    {"traits.csv", "map_tier", 1},
    {"trait-spawns.csv", "weight", 0},
    {"trait-spawns.csv", "first_map", 1},
    {"governor-levels.csv", "scale", 1},
    {"intake.csv", "castle_power", 1},
    {"intake.csv", "village_power", 1},
    {"constants.csv", "value", 0.001},
};

void RefuseTooLow(const Row& row, std::string_view file) {
    for (const Least& least : kLeast) {
        if (least.file != file) continue;
        for (const std::string& word : row.Words(least.column)) {
            if (row.Number(least.column, word) < least.number)
                row.Fail(least.column, Format("{0} is less than {1}", word, least.number));
        }
    }
}

/// A designer would look in vain for what his table does.
void RefuseUnknown(const std::filesystem::path& tables) {
    for (const auto& entry : std::filesystem::directory_iterator(tables)) {
        const std::string name = entry.path().filename();
        if (name.ends_with(".csv") && std::ranges::find(kTables, name, &TableReader::file) == std::end(kTables))
            throw std::runtime_error(
                name + ": nothing reads this table; tools/balance/ReadTables.cpp lists those that are read");
    }
}

void ReadMapFile(const std::filesystem::path& file, MapCampaign::Entry& entry) {
    const std::optional<std::string> text = engine::Files::Read(file);
    if (!text) throw std::runtime_error("no map file " + file.string());
    try {
        const auto map = StringSerializationApi::Deserialize<MapResourceFileDataCompact>(*text);
        entry.BuildableTiles = map.BuildableTiles;
        entry.VillageTileCount = map.VillageTileCount;
        entry.VillageId = map.VillageId;
    } catch (const std::exception& error) {
        throw std::runtime_error(file.string() + ": " + error.what());
    }
}

}  // namespace

BalanceData ReadTables(const std::filesystem::path& tables, const std::filesystem::path& maps) {
    RefuseUnknown(tables);
    BalanceData data;
    for (const auto& [file, read] : kTables) {
        const Table table(tables / file);
        for (const Row& row : table.Rows()) {
            RefuseTooLow(row, file);
            read(row, data);
        }
    }
    for (size_t i = 0; i < data.MapCampaign.Maps.size(); ++i) {
        ReadMapFile(maps / ("Map" + std::to_string(i + 1) + ".json"), data.MapCampaign.Maps[i]);
    }
    return data;
}

}  // namespace balance
