/*
 * Keeps the buildings of a transport network as nodes, answers what holds a node back and finds
 * the node of a cell. Nodes are stored in a list, and a map leads from each position to an index
 * in it, so both must be filled and cleared together. Nodes are added first, and then their
 * greatest intake is computed from their cells. The questions about limits compare the flows,
 * surpluses and bottleneck figures in a node with its possible production. Lookups by cell go to
 * one of two networks in the current result, with or without backlog.
 */
#include "game/rules/economy/network/EconomyNetwork.h"

#include <algorithm>

#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/program/LinearProgram.h"

namespace game {
namespace {

constexpr double kFullProduction = 0.99;  // of what a building could make, up to the solver's precision
constexpr double kMissingInput = 0.05;    // a converter that keeps less of an input than this share lacks it
constexpr double kStockingUp = 1.5;       // converters with backlog take in more than they use
constexpr double kSmallestOutflow = 1e-14;

}  // namespace

const HandledResource* EconomyNetworkNode::Find(ResourceType type) const {
    const auto found = std::ranges::find(Resources, type, &HandledResource::Type);
    // Points into the node's own list, so it must not be kept while that list changes.
    return found == Resources.end() ? nullptr : &*found;
}

double EconomyNetworkNode::GetSurplusForResource(ResourceType type) const {
    const HandledResource* resource = Find(type);
    return resource ? resource->Surplus : 0;
}

double EconomyNetworkNode::GetEgressForResource(ResourceType type) const {
    const HandledResource* resource = Find(type);
    return resource ? resource->Egress : 0;
}

double EconomyNetworkNode::GetIngressForResource(ResourceType type) const {
    double sum = 0;
    // One resource can arrive over several links, so all of them are added up.
    for (const SourceLink& link : Sources) {
        if (link.Resource == type) sum += link.Amount;
    }
    return sum;
}

// Measures in units of the category: a surplus of 10 with a backlog of 4 and a value of 2 adds 12.
// A backlog larger than the surplus makes the share negative.
double EconomyNetworkNode::GetSurplusForResourceCategory(ResourceType category) const {
    double worth = 0;
    for (const HandledResource& resource : Resources) {
        if (ResourceTools::GetCategory(resource.Type) != category) continue;
        const double value = resource.Type == category ? 1 : BalanceTools::ResourceValue(resource.Type);
        worth += (resource.Surplus - resource.Backlog) * value;
    }
    return worth;
}

bool EconomyNetworkNode::IsOutputLimited(ResourceType type) const {
    const HandledResource* resource = Find(type);
    // Output is the limit when goods remain although less than 99 percent flows out: with a
    // possible 100, an outflow of 98 passes this test and 99.5 does not.
    return resource && resource->Egress < kFullProduction * MaxProduction && Entity && Entity->hasResourceProducer() &&
           resource->SurplusBottleneck > 0;
}

bool EconomyNetworkNode::IsInputLimited(ResourceType input, ResourceType output) const {
    const HandledResource* in = Find(input);
    const HandledResource* out = Find(output);
    if (!in || !out || !Entity || !Entity->hasResourceConverter()) return false;
    // A converter that is near full production, or whose output remains lying, is not held back by
    // its inputs.
    if (out->Egress >= kFullProduction * MaxProduction || out->SurplusBottleneck > 0) return false;

    // A backlog figure on this input decides at once. If only others have one, they are to blame
    // and this input is not.
    if (in->InputBottleneckBacklog > 0) return true;
    const bool lacksAnother =
        std::ranges::any_of(Resources, [](const HandledResource& r) { return r.InputBottleneckBacklog != 0; });
    // With no backlog figures at all, the share decides: an input used at 20 a second is lacking
    // when its figure is 1 or less.
    return !lacksAnother &&
           in->SurplusBottleneck <= kMissingInput * Entity->resourceConverter().ConsumptionPerSecond[input];
}

bool EconomyNetworkNode::IsInputLimited() const {
    if (!Entity || !Entity->hasResourceConverter() || !Entity->hasResourceProducer() || !Entity->hasBuilding())
        return false;
    const ResourceType output = BalanceTools::ProducedResource(Entity->building().Data);
    return std::ranges::any_of(Entity->resourceConverter().ConsumptionPerSecond,
                               [&](const ResourceList::Rse& input) { return IsInputLimited(input.T, output); });
}

// Tiny outflows count as none, so a node can have sinks and still deliver to nobody.
bool EconomyNetworkNode::DoesNodeNotHaveActiveSinks() const {
    return Sinks.empty() || GetEgressForResource(BalanceTools::ProducedResource(BuildingType)) <= kSmallestOutflow;
}

std::string EconomyNetworkNode::ToString() const {
    if (Entity) return std::to_string(Index) + "|" + Entity->ToString();
    return Format("{0},{1}|{2}", Position.x, Position.y, game::ToString(BuildingType));
}

const EconomyNetworkNode* EconomyNetwork::GetNode(HexCoord position) const {
    // A position that was never added gives none, and so does every position after Clear.
    const int* place = places_.Find(position);
    return place ? &Buildings[*place] : nullptr;
}

EconomyNetworkNode& EconomyNetwork::GetOrAddBuilding(GameEntity& cell) {
    const HexCoord position = GridEntityExt::GetCellPosition(cell);
    // A known building is returned as it is; its type and level are not read again.
    if (const int* place = places_.Find(position)) return Buildings[*place];

    // Taken before the node is added, so it is the index that the node will get. The map stores
    // this and no pointer, so it stays right while the list grows.
    const int index = static_cast<int>(Buildings.size());
    places_[position] = index;
    EconomyNetworkNode& node = Buildings.emplace_back();
    node.Index = index;
    node.Entity = &cell;
    node.Position = position;
    node.BuildingType = cell.building().Data;
    node.Level = cell.level().Data;
    return node;
}

void EconomyNetwork::Clear() {
    Buildings.clear();
    places_.clear();
    // The target belongs to the buildings just removed, so it must go with them.
    OverloadTestTarget = HexCoord::Invalid;
}

void EconomyNetwork::ComputeMaxIngressForAllNodes(bool withBacklog, Contexts& contexts) {
    for (EconomyNetworkNode& node : Buildings) {
        // Each node needs its cell here, as the pointer is used without a test.
        const GameEntity& cell = *node.Entity;
        if (BalanceTools::IsConverter(node.BuildingType) && cell.hasResourceConverter()) {
            // A consumption of 20 gives 20, or 30 with backlog. A converter type whose cell has no
            // converter component falls through to the last branch.
            node.MaxIngress = cell.resourceConverter().ConsumptionPerSecond.Sum() * (withBacklog ? kStockingUp : 1);
        } else if (BuildingTypeTools::IsLandConnector(node.BuildingType)) {
            node.MaxIngress = BalanceTools::LandConnectorCapacity(&cell, node.BuildingType, node.Level, &contexts);
        } else if (node.BuildingType == BuildingType::VillageCenter || node.BuildingType == BuildingType::TradingPost) {
            node.MaxIngress = LinearProgram::kUnlimited;
        } else {
            node.MaxIngress = BalanceTools::ResourceCollectorCapacity(&cell, node.BuildingType, node.Level, &contexts);
        }
    }
}

// Compares each node with what now stands at its position. Buildings that were never added go
// unnoticed, and an empty network is always consistent.
bool EconomyNetwork::ValidateConsistency(Contexts& contexts) const {
    return std::ranges::all_of(Buildings, [&](const EconomyNetworkNode& node) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, node.Position);
        return cell && cell->hasPosition() && cell->hasBuilding() && cell->hasLevel() &&
               GridEntityExt::GetCellPosition(*cell) == node.Position && cell->building().Data == node.BuildingType &&
               cell->level().Data == node.Level;
    });
}

void EconomyNetwork::CopyFromAndRemapToOtherContext(const EconomyNetwork& source, Contexts& contexts) {
    *this = source;
    // The copied nodes still point to cells of the other context, so each is looked up again by
    // its position, which is the same in both.
    for (EconomyNetworkNode& node : Buildings)
        node.Entity = GridEntityExt::GetGridEntity(*contexts.game, node.Position);
}

namespace {

// The member pointer chooses the network within the result. Gives none while there is no result,
// for a cell without a position and for one that is not in that network, so callers must test for
// it.
const EconomyNetworkNode* NodeIn(EconomyNetwork EconomyResult::*network, const GameEntity& cell, Contexts& contexts) {
    ResourceCollectorsContext& collectors = *contexts.resourceCollectors;
    if (!collectors.hasResourceTransportEconomyResult() || !cell.hasPosition()) return nullptr;
    const EconomyResult& result = *collectors.resourceTransportEconomyResult().Data;
    return (result.*network).GetNode(GridEntityExt::GetCellPosition(cell));
}

}  // namespace

const EconomyNetworkNode* EconomyNetworkNodeExtension::GetNode(const GameEntity& cell, Contexts& contexts) {
    return NodeIn(&EconomyResult::WithoutBacklog, cell, contexts);
}

const EconomyNetworkNode* EconomyNetworkNodeExtension::GetNodeWithbacklog(const GameEntity& cell, Contexts& contexts) {
    return NodeIn(&EconomyResult::WithBacklog, cell, contexts);
}

}  // namespace game
