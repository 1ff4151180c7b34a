#include "game/content/BalanceData.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/ContentVersions.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Schema.h"

namespace game {

void ResourceConverterInfo::Describe(Schema& d) {
    d.Version("1");
    d("ConsumptionPerSecond", ConsumptionPerSecond);
}

void CostStepTable::Describe(Schema& d) {
    d.Version("1");
    d("Cost", Cost);
}

void PrestigeResourceTiers::Describe(Schema& d) {
    d("Thresholds", Thresholds);
    d("Factors", Factors);
}

void BalanceData::Describe(Schema& d) {
    d.Version("1");
    d("BuildCostBaseTable", BuildCostBaseTable);
    d("BuildingProductionBaseTable", BuildingProductionBaseTable);
    d("ResourceConverterTable", ResourceConverterTable);
    d("BuildamountCostSteptable", BuildamountCostSteptable);
    d("ProductionTimerTable", ProductionTimerTable);
    d("GovernorSpawnIntervalTimeSeconds", GovernorSpawnIntervalTimeSeconds);
    d("ResourceCollectorLoadTime", ResourceCollectorLoadTime);
    d("ResourceCollectorUnloadTime", ResourceCollectorUnloadTime);
    d("PrestigePerLand", PrestigePerLand);
    d("PrestigeProductionBoost", PrestigeProductionBoost);
    d("ResourceValueForCategoryTable", ResourceValueForCategoryTable).Required();
    d("DataVersion", DataVersion).Required();
    d("PrestigeResourceTiers", PrestigeResourceTiers);
    d("PrestigeTileCountTiers", PrestigeTileCountTiers);
    d("ItemDefinitions", ItemDefinitions).Required();
    d("LootTableData", LootTableData);
    d("GovernorTraitSpawnTableData", GovernorTraitSpawnTableData);
    d("DailyRewardData", DailyRewardData);
    d("MapDataAugmentation", MapDataAugmentation);
    d("Techtree", Techtree).Required();
    d("TechtreeBasicUpgradeData", TechtreeBasicUpgradeData);
    d("MapCampaign", MapCampaign);
    d("NeutralVillageData", NeutralVillageData);
    d("CstlRadIncL", CastleRadiusIncreaseLevels);
    d("CstlFxInc", CastleGovernorPowerMultiplier);
    d("VillageFxInc", VillageGovernorPowerMultiplier);
    d("GovTraits", GovernorTraits);
    d("GovTraitLvlScale", GovernorTraitLevelScale);
    d("GovTraitLvlCost", GovernorTraitLevelCost);
    d("UniIntake", UniIntake);
    d("AcaIntake", AcaIntake);
    d("RrStep", TraitRerollDeltaStep);
    d("RrMax", TraitRerollMax);
}

const MapCampaign::Entry* BalanceData::GetMap(int mapId) const {
    const bool isThere = mapId >= 0 && static_cast<size_t>(mapId) < MapCampaign.Maps.size();
    return isThere ? &MapCampaign.Maps[static_cast<size_t>(mapId)] : nullptr;
}

bool BalanceData::HasVillages() const {
    return DataVersion >= ContentVersionManager::FIRST_CONTENT_VERSION_WITH_VILLAGES;
}

void BalanceData::PostLoad() {
    constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};
    for (const ResourceType category : kCategories) {
        if (!ResourceValueForCategoryTable.contains(category)) {
            throw std::runtime_error("ResourceValueForCategoryTable has no row " + ToString(category));
        }
    }
    for (const auto& [id, item] : ItemDefinitions) {
        if (!item) throw std::runtime_error("ItemDefinitions has nothing for " + id);
    }

    RemapBuildingVariants();
    ResourceList& science = ResourceValueForCategoryTable.at(ResourceType::Science);
    science.SetResource(ResourceType::Oil, science[ResourceType::Resin]);
    Categories = {ResourceValueForCategoryTable.at(ResourceType::Food),
                  ResourceValueForCategoryTable.at(ResourceType::Wood), science};

    ProducedResourceCache.clear();
    for (const auto& [type, production] : BuildingProductionBaseTable) {
        ProducedResourceCache[type] = production.IsEmpty() ? ResourceType::Count : production.begin()->T;
    }
    FindCollectedResources();

    MaxLevelLimitedByTechCache.clear();
    TechForBuildingAdjacencyCache.clear();
    for (const auto& [id, tech] : Techtree.Data) {
        if (!tech.LevelUnlock.empty()) MaxLevelLimitedByTechCache[tech.Building] = id;
        if (tech.Type == TechType::Adjacency) TechForBuildingAdjacencyCache[tech.Building] = id;
    }

    ResourceTypeValueRank.clear();
    for (const ResourceType category : kCategories) {
        const ResourceList& table = ResourceValueForCategoryTable.at(category);
        std::vector<ResourceList::Rse> byValue(table.begin(), table.end());
        std::ranges::stable_sort(byValue, {}, &ResourceList::Rse::V);
        for (size_t rank = 0; rank < byValue.size(); ++rank) {
            ResourceTypeValueRank[byValue[rank].T] = static_cast<int>(rank);
        }
    }

    traitIndices_.clear();
    for (const auto& [id, trait] : GovernorTraits) traitIndices_[id] = 0;
    int index = 0;
    for (auto& [id, place] : traitIndices_) place = index++;

    Unlocks = CastleUnlocks::TableFor(*this);
}

void BalanceData::RemapBuildingVariants() {
    const auto copyRows = [](auto& table) {
        for (const auto& variants : {BuildingTypeTools::BRIDGES, BuildingTypeTools::TUNNELS}) {
            if (!table.contains(variants[0])) continue;
            const auto row = table.at(variants[0]);
            table[variants[1]] = row;
            table[variants[2]] = row;
        }
    };
    copyRows(BuildCostBaseTable);
    copyRows(BuildingProductionBaseTable);
    copyRows(ResourceConverterTable);
    copyRows(BuildamountCostSteptable);
    copyRows(ProductionTimerTable);
}

/// Stores take in all of their categories, converters what they consume.
void BalanceData::FindCollectedResources() {
    using enum ResourceType;
    CollectedResources = {{BuildingType::Castle, {Food, Wood, Science}},
                          {BuildingType::FoodStore, {Food}},
                          {BuildingType::Stockpile, {Wood}},
                          {BuildingType::Library, {Science}},
                          {BuildingType::University, {Science}}};
    for (auto& [building, resources] : CollectedResources) {
        const std::vector<ResourceType> categories = resources;
        for (const ResourceType category : categories) {
            for (const auto& [type, name] : EnumNames<ResourceType>::entries) {
                const bool isMissing = std::ranges::find(resources, type) == resources.end();
                if (Categories.CategoryOf(type) == category && isMissing) resources.push_back(type);
            }
        }
    }
    for (const auto& [building, converter] : ResourceConverterTable) {
        if (converter.ConsumptionPerSecond.IsEmpty()) continue;
        CollectedResources[building].clear();
        for (const auto& [type, amount] : converter.ConsumptionPerSecond) CollectedResources[building].push_back(type);
    }
}

}  // namespace game
