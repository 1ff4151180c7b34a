#pragma once
#include <vector>

#include "game/lib/HexCoord.h"

namespace game {

/// Which bridges and tunnels the routes to one building cross, and where these routes come from.
class ConnectorUsageTracker {
public:
    struct Usage {
        HexCoord connector;
        int distance;  // steps from there to the building, on the route found last
        std::vector<HexCoord> origins;
    };

    void Reset() { usages_.clear(); }
    void Add(HexCoord connector, HexCoord origin, int distance);
    void ForgetConnector(HexCoord connector);

    /// None for a connector that no route crosses. Valid until the next change.
    const std::vector<HexCoord>* GetDestinations(HexCoord connector) const;
    size_t Count() const { return usages_.size(); }
    bool Contains(HexCoord connector) const { return GetDestinations(connector); }
    const std::vector<Usage>& SortedByDistanceClosestToFarthest();

private:
    std::vector<Usage> usages_;  // few
};

}  // namespace game
