/*
 * Writes flows of goods into an EconomyNetwork by hand, so that tests need no solver. Flow finds
 * the path between two places and cuts it into hops, and Link records each hop at both its ends.
 * Buildings and terrain must be in place before Flow is called, as the path depends on them.
 */
#pragma once
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/land/PathCacheExt.h"
#include "tests/game/rules/transport/Roads.h"

namespace game {

/// Roads with what a solve would say of the goods on them.
class Flows : public Roads {
protected:
    struct Route {
        HexCoord from, to;
        double amount;
        ResourceType resource = ResourceType::Food;
    };

    // May add a node, so call it before taking references into Buildings.
    int NodeOf(HexCoord place) { return network.GetOrAddBuilding(At(place)).Index; }

    /// Each bridge, tunnel and trading post on the way is a hop.
    void Flow(const Route& route) {
        const PathBlacklistAndOptions options{{}, PfOptions::UnlimitedPathLength};
        const HexPath path = PathCacheExt::GetPath(contexts, route.from, route.to, options);
        ASSERT_TRUE(path);
        SourceLink link{.Building = NodeOf(route.from), .FlowId = nextFlow_++, .Resource = route.resource};
        link.Origin = link.Building;
        link.Amount = route.amount;
        // Skips both ends of the path.
        for (size_t i = 1; i + 1 < path->size(); ++i) {
            const GameEntity& cell = At((*path)[i]);
            if (GridEntityExt::IsLandConnector(cell) || GridEntityExt::IsTradingPost(cell)) Link(link, (*path)[i]);
        }
        // Set after the hops between, so only the last link carries the path.
        link.Path = path;
        Link(link, route.to);
    }

    EconomyNetwork network;

private:
    void Link(SourceLink& link, HexCoord to) {
        const int end = NodeOf(to);
        std::vector<SourceLink>& sources = network.Buildings[end].Sources;
        // The size before the push is the index the source is about to get.
        network.Buildings[link.Building].Sinks.push_back(
            {end, static_cast<int>(sources.size()), link.FlowId, link.Resource, link.Amount});
        sources.push_back(link);
        link.Building = end;
    }

    int nextFlow_ = 0;
};

}  // namespace game
