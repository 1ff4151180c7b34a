#pragma once
#include <vector>

#include "game/entities/framework/Entity.h"
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"
#include "game/rules/land/PathFinder.h"

namespace game {

class Contexts;
class GameEntity;

// Goods go on routes: from an origin, perhaps over hops (bridges, tunnels and trading posts), to a building that keeps
// or uses them. A route is a chain of links, one from each building on it to the next, and all of them bear its flow
// id. Buildings are known by their place in the network; all amounts are per second.

/// A link, seen from its end.
struct SourceLink {
    int Building = 0;  // where it begins
    int Origin = 0;    // where the route begins
    int Distance = 0;  // steps of the whole route
    int FlowId = 0;
    ResourceType Resource = ResourceType::Count;
    double Amount = 0;
    HexPath Path;  // from the origin to here. Hops have none, and neither has a link on which nothing flows
};

/// The same link, seen from its beginning.
struct SinkLink {
    int Building = 0;  // where it ends
    int Link = 0;      // its place among the Sources there
    int FlowId = 0;    // never falls from one link to the next
    ResourceType Resource = ResourceType::Count;
    double Amount = 0;
};

/// What becomes of one kind of good at a building.
struct HandledResource {
    ResourceType Type = ResourceType::Count;
    double Surplus = 0;            // stays there
    double Backlog = 0;            // is taken from its stock
    double Egress = 0;             // leaves
    double SurplusBottleneck = 0;  // would stay if the building could keep a little: more than 0 when carts are missing
    // Of a converter's inputs: what would come, and what would be missing, if the other inputs were there.
    double InputBottleneckIngress = 0, InputBottleneckBacklog = 0;
};

/// A building that takes part in the economy.
class EconomyNetworkNode {
public:
    int Index = 0;
    EntityRef<GameEntity> Entity;  // its cell, in the game that the network belongs to
    HexCoord Position;
    game::BuildingType BuildingType = game::BuildingType::Count;
    int Level = 0;

    std::vector<SourceLink> Sources;
    std::vector<SinkLink> Sinks;
    std::vector<HandledResource> Resources;

    double TotalIngress = 0, MaxIngress = 0;
    double TotalOverloadIngress = 0;  // what would come if it could take in everything; only of the building under test
    double Production = 0, MaxProduction = 0;  // 0 for all but producers

    int VarOffset = 0, RowOffset = 0;  // its first column and row in the linear program

    /// None when the building does not handle the resource.
    const HandledResource* Find(ResourceType type) const;
    // 0 for what it does not handle.
    double GetSurplusForResource(ResourceType type) const;
    double GetEgressForResource(ResourceType type) const;
    double GetIngressForResource(ResourceType type) const;
    /// What stays, less what is taken from the stock, in worth of the category.
    double GetSurplusForResourceCategory(ResourceType category) const;

    /// Whether it makes less than it could because nobody fetches it.
    bool IsOutputLimited(ResourceType type) const;
    /// Whether a converter makes less than it could because this input is missing.
    bool IsInputLimited(ResourceType input, ResourceType output) const;
    /// Whether any input is missing.
    bool IsInputLimited() const;
    /// Whether nothing of its product leaves.
    bool DoesNodeNotHaveActiveSinks() const;

    std::string ToString() const;
};

/// All buildings that take part in one solve. The solver's thread makes it; the main thread has a copy that knows its
/// own entities.
class EconomyNetwork {
public:
    std::vector<EconomyNetworkNode> Buildings;
    HexCoord OverloadTestTarget = HexCoord::Invalid;

    /// None for a cell without a building that takes part.
    const EconomyNetworkNode* GetNode(HexCoord position) const;
    EconomyNetworkNode& GetOrAddBuilding(GameEntity& cell);
    void Clear();

    /// How much each building can take in. With backlog converters may stock up.
    void ComputeMaxIngressForAllNodes(bool withBacklog, Contexts& contexts);

    /// Whether the same buildings of the same levels stand in this game.
    bool ValidateConsistency(Contexts& contexts) const;
    /// Becomes the same network over the cells of another game.
    void CopyFromAndRemapToOtherContext(const EconomyNetwork& source, Contexts& contexts);

private:
    OrderedMap<HexCoord, int> places_;
};

/// What the last solve says of a building. Main thread.
namespace EconomyNetworkNodeExtension {

// None before the first result, and for a building that takes no part.
const EconomyNetworkNode* GetNode(const GameEntity& cell, Contexts& contexts);
const EconomyNetworkNode* GetNodeWithbacklog(const GameEntity& cell, Contexts& contexts);

}  // namespace EconomyNetworkNodeExtension
}  // namespace game
