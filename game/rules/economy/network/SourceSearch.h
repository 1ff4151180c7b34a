#pragma once
#include <bitset>
#include <stop_token>
#include <vector>

#include "game/entities/CacheComponents.h"
#include "game/rules/economy/network/ConnectorUsageTracker.h"
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/land/FloodfillState.h"

namespace game {

class Contexts;

/// Links a building to all that can deliver to it. A walk over the land finds who is near, and the path finder says by
/// which way. Bridges and tunnels carry only so much, so the search is repeated without those that were used, in all
/// combinations, for ways around them.
class SourceSearch {
public:
    using ResourceSet = std::bitset<static_cast<size_t>(ResourceType::Count)>;

    /// After a stop it finds nothing more.
    SourceSearch(Contexts& contexts, std::stop_token stop) : contexts_(contexts), stop_(std::move(stop)) {}

    /// From now on links go into this network, for goods that exist.
    void Begin(EconomyNetwork& network, const ResourceSet& available);
    void LinkSources(GameEntity& sink);

private:
    void ExamineSink(GameEntity& sink);

    // Bridges and tunnels that the routes cross are in groups, each as far from the sink as the others of its group.
    void TryAllConnectorCombinations(size_t group);
    void SearchAndTrackConnectors(size_t group);
    void GroupNewConnectors(size_t group, const std::vector<HexCoord>& known);
    void Block(HexCoord connector);
    void Unblock(const std::vector<HexCoord>& connectors);

    void SearchSources();
    void SearchVillageSources();
    void LinkCandidate(GameEntity& source, bool isBehindConnector);
    /// The village's own buildings take nothing from the player's, and the other way round.
    bool IsOnSameSide(const GameEntity& source) const;
    bool ShouldLinkBuildings(const GameEntity& source) const;

    // Routes.
    void LinkBuildings(GameEntity& source, ResourceType resource, bool isBehindConnector);
    void AddRoute(GameEntity& source, ResourceType resource, const HexPath& path, bool isDirect);
    void AddLink(int from, int to, const SourceLink& route);
    bool IsConnector(HexCoord place) const;
    bool IsHop(HexCoord place) const;
    bool CheckConnectorCombinationAlreadyUsed(const GameEntity& source, const std::vector<HexCoord>& path) const;

    Contexts& contexts_;
    const std::stop_token stop_;
    EconomyNetwork* network_ = nullptr;
    ResourceSet available_;
    int flowId_ = 0;

    // The building that is being linked.
    GameEntity* sink_ = nullptr;
    HexCoord village_;  // whose boost reaches it; Invalid for none
    std::vector<ResourceType> collected_;
    PathBlacklistAndOptions ways_;
    FloodfillState fill_;
    ConnectorUsageTracker connectors_;
    std::vector<std::vector<HexCoord>> groups_;
    std::vector<HexCoord> onlyFrom_;  // after a connector was blocked: whose routes crossed it
    OrderedSet<PathBlacklistAndOptions> searched_;
};

}  // namespace game
