#pragma once
#include "game/entities/GameComponents.h"
#include "game/entities/GameMetaStateComponents.h"

namespace game {

// Components as old saves hold them become what they are now.
void FromOld(const CartCapacityBoostV1& old, CartCapacityBoost& now);
void FromOld(const ConstructionV1& old, Construction& now);
void FromOld(const ResourceCollectorV1& old, ResourceCollector& now);
void FromOld(const ResourceConsumerV1& old, ResourceConsumer& now);
void FromOld(const ResourceConverterV1& old, ResourceConverter& now);
void FromOld(const ResourceCostV1& old, ResourceCost& now);
void FromOld(const ResourceLimitTableV1& old, ResourceLimitTable& now);
void FromOld(const ResourceProducerV1& old, ResourceProducer& now);
void FromOld(const ResourceTableV1& old, ResourceTable& now);
void FromOld(const QuickBuildHistoryComponentV1& old, QuickBuildHistory& now);
void FromOld(const TotalResourcesCollectedInRunV1& old, TotalResourcesCollectedInRun& now);

}  // namespace game
