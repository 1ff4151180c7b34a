#pragma once
#include <algorithm>

#include "game/entities/GameComponents.h"

namespace game::ResourceConsumerExt {

/// A consumer takes in one kind of goods; Count when it takes none.
inline ResourceType GetSingleConsumedResource(const ResourceConsumer& consumer) {
    const ResourceList& rates = consumer.AmountPerSecond;
    const auto rate = std::find_if(rates.begin(), rates.end(), [](const auto& entry) { return entry.V > 0; });
    return rate == rates.end() ? ResourceType::Count : rate->T;
}

}  // namespace game::ResourceConsumerExt
