#pragma once
#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "game/content/BuildCostInfo.h"
#include "game/content/CastleUnlocks.h"
#include "game/content/GovernorTrait.h"
#include "game/content/ItemInfo.h"
#include "game/content/MapRecords.h"
#include "game/content/Techtree.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceTools.h"

namespace game {

/// What a converter takes in each second at level 1.
struct ResourceConverterInfo {
    ResourceList ConsumptionPerSecond;
    void Describe(Schema& d);
};

/// Whole prices: row n is that of one more building when n exist.
struct CostStepTable {
    std::vector<ResourceList> Cost;
    void Describe(Schema& d);
};

/// Each threshold that is passed brings its factor.
struct PrestigeResourceTiers {
    std::vector<double> Thresholds, Factors;
    void Describe(Schema& d);
};

/// Every number of the economy, for one version of the content. Once active, a set never changes: whoever works with it
/// keeps it, and a switch gives others another one.
struct BalanceData {
    static constexpr int GOV_MAX_TIER = 4;
    static constexpr int GOV_TRAIT_MAX_DEGREE = 4;
    static constexpr float CASTLE_DIMINISHED_GOV_POWER = 0.25f;
    static constexpr int TECH_LEVEL_FOR_BRIDGE_LENGTH2 = 30;
    static constexpr int TECH_LEVEL_FOR_TUNNEL_LENGTH2 = 50;
    static constexpr int TRADEPOST_REACH = 8;
    static constexpr std::array DEGREE_DROP_THRESHOLD_REVERSE{0.9998, 0.9992, 0.99, 0.95, 0.0};

    int DataVersion = 0;

    // Buildings. Directions of bridges and tunnels have the rows of their base.
    OrderedMap<BuildingType, std::vector<BuildCostInfo>>
        BuildCostBaseTable;  // a curve for each resource, by its number
    OrderedMap<BuildingType, CostStepTable> BuildamountCostSteptable;
    OrderedMap<BuildingType, ResourceList>
        BuildingProductionBaseTable;  // each second at level 1, the main product first
    OrderedMap<BuildingType, ResourceConverterInfo> ResourceConverterTable;
    OrderedMap<BuildingType, float> ProductionTimerTable;  // seconds of a cycle at level 1
    OrderedMap<ResourceType, ResourceList> ResourceValueForCategoryTable;

    // Carts.
    float ResourceCollectorLoadTime = 1, ResourceCollectorUnloadTime = 1;
    std::vector<double> UniIntake, AcaIntake;  // of universities and academies, from level 1 on

    // Prestige, maps and research.
    float PrestigePerLand = 1, PrestigeProductionBoost = 0.1f;
    int MinPrestigeForCastleLevel7 = 0;  // only an experiment sets it
    OrderedMap<ResourceType, game::PrestigeResourceTiers> PrestigeResourceTiers;
    std::vector<game::PrestigeResourceTiers> PrestigeTileCountTiers;  // by map id
    game::MapCampaign MapCampaign;
    game::MapDataAugmentation MapDataAugmentation;
    game::Techtree Techtree;
    game::TechtreeBasicUpgradeData TechtreeBasicUpgradeData;

    // Items.
    OrderedMap<std::string, std::shared_ptr<const ItemInfo>> ItemDefinitions;
    OrderedMap<std::string, std::vector<DropTableEntry>> LootTableData;
    std::vector<DailyRewardEntry> DailyRewardData;

    // Governors and villages.
    int GovernorSpawnIntervalTimeSeconds = 24 * 60 * 60;
    OrderedMap<std::string, std::vector<GovernorTraitSpawnEntry>> GovernorTraitSpawnTableData;
    OrderedMap<std::string, GovernorTrait> GovernorTraits;
    std::vector<float> GovernorTraitLevelScale;               // from governor level 1 on
    std::vector<std::vector<double>> GovernorTraitLevelCost;  // by level, then class
    std::vector<int> CastleRadiusIncreaseLevels;
    std::vector<float> CastleGovernorPowerMultiplier, VillageGovernorPowerMultiplier;  // from level 1 on
    double TraitRerollDeltaStep = 0.0075;
    int TraitRerollMax = 80;
    game::NeutralVillageData NeutralVillageData;

    // Found from the above by PostLoad.
    ResourceCategories Categories;
    OrderedMap<BuildingType, ResourceType> ProducedResourceCache;
    OrderedMap<BuildingType, std::vector<ResourceType>> CollectedResources;
    OrderedMap<BuildingType, std::string> MaxLevelLimitedByTechCache, TechForBuildingAdjacencyCache;
    OrderedMap<ResourceType, int> ResourceTypeValueRank;  // by value within the category
    std::vector<CastleUnlocks::Unlock> Unlocks;

    /// Whether this is real content and not the empty set from before the first one.
    bool IsLoaded() const { return !DailyRewardData.empty(); }
    /// Whether neighbors and governors take part. Older versions of the content know neither.
    bool HasVillages() const;
    /// None for the old built-in map and for data without a campaign.
    const game::MapCampaign::Entry* GetMap(int mapId) const;
    /// The same number for a trait as long as the traits are the same.
    int GetStableTraitIdIndex(const std::string& traitId) const { return traitIndices_.at(traitId); }

    void PostLoad();
    void Describe(Schema& d);

private:
    void RemapBuildingVariants();
    void FindCollectedResources();

    std::map<std::string, int, std::less<>> traitIndices_;
};

}  // namespace game
