#include "game/entities/OldSaves.h"

namespace game {

void FromOld(const CartCapacityBoostV1& old, CartCapacityBoost& now) {
    now.Multiplier = old.Multiplier;
    now.BuildingType.clear();
    if (old.BuildingType != BuildingType::Count) now.BuildingType.push_back(old.BuildingType);
    now.ResourceType = ResourceType::Count;
}

void FromOld(const ConstructionV1& old, Construction& now) {
    now.Type = old.Type;
    now.Level = old.Level;
    now.ResourcesNeeded.FromOldList(old.ResourcesNeeded);
    now.ResourcesLeft.FromOldList(old.ResourcesLeft);
    now.ResourcesRequested.FromOldList(old.ResourcesRequested);
    now.CurrentResource = old.CurrentResource;
    now.TurnOnAutomation = old.TurnOnAutomation;
    now.TurnOnCollection = old.TurnOnCollection;
}

void FromOld(const ResourceCollectorV1& old, ResourceCollector& now) {
    now = {};
    now.Home = old.Home;
    now.SpawnId = old.SpawnId;
}

void FromOld(const ResourceConsumerV1& old, ResourceConsumer& now) {
    now.AmountPerSecond.FromOldList(old.AmountPerSecond);
}

void FromOld(const ResourceConverterV1& old, ResourceConverter& now) {
    now.ConsumptionPerSecond.FromOldList(old.ConsumptionPerSecond);
    now.SupplyCommitment.FromOldList(old.SupplyCommitment);
}

void FromOld(const ResourceCostV1& old, ResourceCost& now) { now.Amount.FromOldList(old.Amount); }

void FromOld(const ResourceLimitTableV1& old, ResourceLimitTable& now) { now.Max.FromOldList(old.Max); }

void FromOld(const ResourceProducerV1& old, ResourceProducer& now) {
    now.AmountPerSecond.FromOldList(old.AmountPerSecond);
    now.CycleTime = old.CycleTime;
}

void FromOld(const ResourceTableV1& old, ResourceTable& now) { now.Amount.FromOldList(old.Amount); }

void FromOld(const QuickBuildHistoryComponentV1& old, QuickBuildHistory& now) {
    now.Data.clear();
    for (const auto& [terrain, buildings] : old.Data) now.Data[{terrain, ResourceType::Count}] = buildings;
}

void FromOld(const TotalResourcesCollectedInRunV1& old, TotalResourcesCollectedInRun& now) {
    now.Amount.FromOldList(old.Amount);
}

}  // namespace game
