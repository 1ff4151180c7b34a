#pragma once
#include <bitset>
#include <vector>

#include "game/entities/framework/Group.h"
#include "game/rules/economy/network/SourceSearch.h"

namespace game {

/// Finds out who could deliver what to whom. It keeps its memory from one solve to the next.
class NetworkBuilder {
public:
    /// After a stop networks remain unfinished.
    explicit NetworkBuilder(Contexts& contexts, std::stop_token stop = {});

    /// For time away, producers that nobody collects from take part too. The same game gives the same network.
    void BuildNetwork(EconomyNetwork& network, bool forTimeAway);

private:
    /// All kinds of goods that something makes or holds.
    SourceSearch::ResourceSet ComputeAvailableResourceTypes() const;
    bool IsCollecting(const GameEntity& cell) const;

    Contexts& contexts_;
    Group<GameEntity>*const sinks_, *const producers_, *const stocks_;
    SourceSearch search_;
};

}  // namespace game
