#include "game/rules/transport/TransportRoutes.h"

#include <algorithm>

#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/network/NodeKind.h"

namespace game {

using enum BuildingType;
using BalanceTools::IsCollectorBuilding;
using BalanceTools::IsConverter;
using BuildingTypeTools::IsLandConnector;

namespace {

constexpr int kEveryFlow = -1;

/// Follows the flows of one building through the network.
class RouteWalk {
public:
    RouteWalk(const EconomyNetwork& network, const EconomyNetworkNode& selected)
        : buildings_(network.Buildings), selected_(selected) {}

    std::vector<TransportRoute> routes;

    void Start() { Walk(selected_, ResourceType::Count, 0, true, true, kEveryFlow, false); }

private:
    using Node = EconomyNetworkNode;

    void Walk(const Node& node, ResourceType resource, int depth, bool withSinks, bool withSources, int flowId,
              bool isHeldBack) {
        if (!seen_.insert({node.Index, flowId})) return;
        const auto isMeant = [&](const auto& link) {
            if (flowId != kEveryFlow && flowId != link.FlowId) return false;
            if (!(link.Amount > 0)) return false;
            return resource == ResourceType::Count || resource == link.Resource || IsConverter(node.BuildingType);
        };
        if (withSources) {
            for (const SourceLink& link : node.Sources) {
                if (isMeant(link)) FollowSource(node, link, depth, flowId, isHeldBack);
            }
        }
        if (!withSinks) return;
        if (depth == 0 && &node == &selected_) AddVillageLink(node);
        for (const SinkLink& link : node.Sinks) {
            if (isMeant(link)) FollowSink(node, link, depth, isHeldBack);
        }
    }

    void FollowSource(const Node& node, const SourceLink& link, int depth, int flowId, bool isHeldBack) {
        const Node& source = buildings_.at(static_cast<size_t>(link.Building));
        if (flowId == kEveryFlow && (IsHop(source) || IsHop(node))) {
            // From the building that makes the goods on: then each stretch is shown as it is left.
            const Node& origin = buildings_.at(static_cast<size_t>(link.Origin));
            return Walk(origin, ResourceType::Count, 0, true, false, link.FlowId, false);
        }
        const bool isLimited = IsIntakeLimited(node, source, link.Resource);
        bool warns = isLimited, goesOn = isLimited || isHeldBack;
        if (goesOn && IsLandConnector(source.BuildingType)) {
            warns = IsFull(source);
            goesOn = !warns;
        }
        Add(source, node, link.Amount, warns, depth);
        if (IsLandConnector(source.BuildingType)) {
            Walk(source, link.Resource, depth + 1, false, true, link.FlowId, goesOn);
        }
    }

    void FollowSink(const Node& node, const SinkLink& link, int depth, bool isHeldBack) {
        const Node& sink = buildings_.at(static_cast<size_t>(link.Building));
        const bool passesOn = IsCollectorBuilding(sink.BuildingType) || IsLandConnector(sink.BuildingType);
        const bool isSelected = &node == &selected_, isLimited = node.IsOutputLimited(link.Resource);
        const bool lacks = (passesOn && isLimited) || IsConverterLacking(sink, link.Resource);
        bool warns = lacks, goesOn = lacks || isHeldBack;
        if (goesOn && passesOn) {
            warns = IsFull(sink);
            goesOn = !warns;
        }
        Add(node, sink, link.Amount, isSelected ? isLimited : warns, depth);
        if (passesOn) Walk(sink, link.Resource, depth + 1, true, false, link.FlowId, goesOn);
    }

    static bool IsHop(const Node& node) { return KindOf(node.BuildingType) == NodeKind::Hop; }
    static bool IsFull(const Node& node) { return node.TotalIngress >= node.MaxIngress * 0.999; }
    static bool IsConverterLacking(const Node& node, ResourceType input) {
        return IsConverter(node.BuildingType) &&
               node.IsInputLimited(input, BalanceTools::ProducedResource(node.BuildingType));
    }
    static bool IsIntakeLimited(const Node& node, const Node& source, ResourceType resource) {
        const BuildingType type = node.BuildingType;
        if (IsConverter(type)) return IsConverterLacking(node, resource);
        if (type == University || type == Academy || type == VillageCenter) return false;
        return (IsCollectorBuilding(type) || IsLandConnector(type)) && source.IsOutputLimited(resource);
    }

    void AddVillageLink(const Node& node) {
        const GameEntity* cell = node.Entity.Get();
        const HexCoord village = cell ? GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell) : HexCoord::Invalid;
        if (village != HexCoord::Invalid) routes.push_back({village, node.Position, 1, TransportMode::BoostLink});
    }

    void Add(const Node& from, const Node& to, double amount, bool warns, int depth) {
        const auto mode = warns ? TransportMode::InsufficientTransport : TransportMode::NormalTransport;
        const auto known = std::ranges::find_if(routes, [&](const TransportRoute& route) {
            return route.Source == from.Position && route.Dest == to.Position;
        });
        if (known == routes.end()) {
            routes.push_back({from.Position, to.Position, amount, mode, depth});
        } else if (known->Mode == TransportMode::NormalTransport) {
            known->Mode = mode;
        }
    }

    const std::vector<Node>& buildings_;
    const Node& selected_;
    OrderedSet<std::pair<int, int>> seen_;  // building and flow
};

/// Of a building through which no goods flow.
std::vector<TransportRoute> VillageLinks(GameContext& game, const GameEntity& building) {
    const HexCoord place = GridEntityExt::GetCellPosition(building);
    const HexCoord village = GridEntityExt::GetRemoteVillageBoostSourcePosition(building);
    if (village != HexCoord::Invalid) return {{village, place, 1, TransportMode::BoostLink}};

    std::vector<TransportRoute> links;
    if (!building.isPlayerOwned() || GridEntityExt::GetBuildingType(&building) != VillageCenter) return links;
    for (const GameEntity* linked : game.GetEntitiesWithGridPosition(place)) {
        if (!linked->hasBuilding() || !linked->hasPosition()) continue;
        links.push_back({place, GridEntityExt::GetCellPosition(*linked), 1, TransportMode::BoostLink});
    }
    return links;
}

}  // namespace

std::vector<TransportRoute> FindTransportRoutes(Contexts& contexts, GameEntity& building) {
    if (!contexts.resourceCollectors->hasResourceTransportEconomyResult()) return {};
    if (!building.isPlayerOwned() && !GameRules::IsNeutralVillageCenter(&building)) return {};

    const auto& result = *contexts.resourceCollectors->resourceTransportEconomyResult().Data;
    const EconomyNetworkNode* node = result.WithoutBacklog.GetNode(GridEntityExt::GetCellPosition(building));
    std::vector<TransportRoute> routes;
    if (node) {
        RouteWalk walk(result.WithoutBacklog, *node);
        walk.Start();
        routes = std::move(walk.routes);
    } else {
        routes = VillageLinks(*contexts.game, building);
    }
    std::ranges::stable_sort(routes, std::greater(), [](const TransportRoute& route) {
        return GridExt::DistanceToPoint(route.Source, route.Dest);
    });
    return routes;
}

}  // namespace game
