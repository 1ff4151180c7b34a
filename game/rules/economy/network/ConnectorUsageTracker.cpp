/*
 * Keeps one entry for each connector with the distinct origins of its routes, found by plain
 * search and put in order only on request.
 */
#include "game/rules/economy/network/ConnectorUsageTracker.h"

#include <algorithm>

namespace game {

void ConnectorUsageTracker::Add(HexCoord connector, HexCoord origin, int distance) {
    auto usage = std::ranges::find(usages_, connector, &Usage::connector);
    if (usage == usages_.end()) usage = usages_.insert(usage, {connector, distance, {}});
    // The latest route wins, even if it is longer than the one before.
    usage->distance = distance;
    if (std::ranges::find(usage->origins, origin) == usage->origins.end()) usage->origins.push_back(origin);
}

void ConnectorUsageTracker::ForgetConnector(HexCoord connector) {
    std::erase_if(usages_, [&](const Usage& usage) { return usage.connector == connector; });
}

const std::vector<HexCoord>* ConnectorUsageTracker::GetDestinations(HexCoord connector) const {
    const auto usage = std::ranges::find(usages_, connector, &Usage::connector);
    return usage == usages_.end() ? nullptr : &usage->origins;
}

const std::vector<ConnectorUsageTracker::Usage>& ConnectorUsageTracker::SortedByDistanceClosestToFarthest() {
    // Reorders the stored entries themselves, so pointers from GetDestinations no longer hold.
    // Equal distances keep their order.
    std::ranges::stable_sort(usages_, {}, &Usage::distance);
    return usages_;
}

}  // namespace game
