#include "game/rules/economy/network/SourceSearch.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/Transport.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Logger.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/NodeKind.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

bool Has(const auto& list, const auto& item) { return std::ranges::find(list, item) != list.end(); }

bool IsAffectedByVillage(const GameEntity& cell) {
    return CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
}

}  // namespace

void SourceSearch::Begin(EconomyNetwork& network, const ResourceSet& available) {
    network_ = &network;
    available_ = available;
    flowId_ = 0;
}

void SourceSearch::LinkSources(GameEntity& sink) {
    ExamineSink(sink);
    connectors_.Reset();
    groups_.clear();
    onlyFrom_.clear();
    searched_.clear();
    TryAllConnectorCombinations(0);
}

void SourceSearch::ExamineSink(GameEntity& sink) {
    sink_ = &sink;
    collected_ = CollectedResources(sink);

    village_ = GridEntityExt::GetRemoteVillageBoostSourcePosition(sink);
    if (IsAffectedByVillage(sink)) {
        const GameEntity* center = VillageTools::FindNearestVillageCenter(contexts_, sink);
        village_ = center ? GridEntityExt::GetCellPosition(*center) : HexCoord::Invalid;
    }

    const bool isVillageCenter = sink.building().Data == BuildingType::VillageCenter;
    fill_.IgnorePlayerOwnership = !sink.isPlayerOwned() && !isVillageCenter;
    fill_.AllowNeutralVillageTiles = !sink.isPlayerOwned() && isVillageCenter;
    ways_.Blacklist.clear();
    ways_.Options = sink.isPlayerOwned() ? PfOptions::None : PfOptions::AllowVillageTiles;
}

// Ways around bridges and tunnels.

void SourceSearch::TryAllConnectorCombinations(size_t group) {
    SearchAndTrackConnectors(group);
    if (group >= groups_.size()) return;

    // The searches may add to the group.
    for (size_t i = 0; i < groups_[group].size(); ++i) {
        Block(groups_[group][i]);
        SearchAndTrackConnectors(group);
    }
    for (size_t open = 0; open < groups_[group].size(); ++open) {
        Unblock(groups_[group]);
        for (size_t i = 0; i < groups_[group].size(); ++i) {
            if (i != open) Block(groups_[group][i]);
        }
        TryAllConnectorCombinations(group + 1);
    }
    Unblock(groups_[group]);
}

void SourceSearch::SearchAndTrackConnectors(size_t group) {
    if (stop_.stop_requested() || !searched_.insert(ways_)) return;

    std::vector<HexCoord> known;
    for (const ConnectorUsageTracker::Usage& usage : connectors_.SortedByDistanceClosestToFarthest())
        known.push_back(usage.connector);
    SearchSources();
    SearchVillageSources();
    if (connectors_.Count() > known.size()) GroupNewConnectors(group, known);
}

void SourceSearch::GroupNewConnectors(size_t group, const std::vector<HexCoord>& known) {
    int distance = -1;
    for (const ConnectorUsageTracker::Usage& usage : connectors_.SortedByDistanceClosestToFarthest()) {
        const auto holds = [&](const std::vector<HexCoord>& connectors) { return Has(connectors, usage.connector); };
        if (holds(known) || std::ranges::any_of(groups_, holds)) continue;
        if (distance >= 0 && usage.distance > distance) ++group;
        distance = usage.distance;
        if (group >= groups_.size()) groups_.resize(group + 1);
        groups_[group].push_back(usage.connector);
    }
}

void SourceSearch::Block(HexCoord connector) {
    if (Has(ways_.Blacklist, connector)) return;
    ways_.Blacklist.push_back(connector);
    if (const std::vector<HexCoord>* origins = connectors_.GetDestinations(connector))
        onlyFrom_.insert(onlyFrom_.end(), origins->begin(), origins->end());
    connectors_.ForgetConnector(connector);
}

void SourceSearch::Unblock(const std::vector<HexCoord>& connectors) {
    std::erase_if(ways_.Blacklist, [&](HexCoord place) { return Has(connectors, place); });
}

// Who could deliver.

void SourceSearch::SearchSources() {
    GameContext& game = *contexts_.game;
    const HexCoord start = GridEntityExt::GetCellPosition(*sink_);
    const int distance = BalanceTools::BuildingCollectionDistance(sink_->building().Data);
    const bool hasOwnVillage = IsAffectedByVillage(*sink_) && village_ != HexCoord::Invalid;

    fill_.ResetState();
    fill_.BlackList = ways_.Blacklist;
    TerrainTools::SeedFloodFill(game, start, fill_);
    for (int ring = 1; ring <= distance; ++ring) {
        for (size_t i = 0; i < fill_.FloodFillCurrent.size(); ++i) {
            TerrainTools::FloodFillMarkExpandFrom(i, fill_);
            GameEntity* source = GridEntityExt::GetGridEntity(game, fill_.FloodFillCurrent[i]);
            // Those linked to the village by trading posts come with the others of their kind.
            const bool comesLater =
                hasOwnVillage && GridEntityExt::GetRemoteVillageBoostSourcePosition(*source) == village_;
            if (!comesLater && IsOnSameSide(*source)) LinkCandidate(*source, fill_.HasConnectorOnPathCurrent[i]);
        }
        if (ring == distance) return;
        TerrainTools::ExpandFloodFillFromMarked(game, fill_);
        TerrainTools::SwapFloodFill(fill_);
    }
}

/// All buildings that trading posts link to the sink's village.
void SourceSearch::SearchVillageSources() {
    const bool isInVillage = IsAffectedByVillage(*sink_) && sink_->building().Data != BuildingType::VillageCenter;
    const HexCoord village = isInVillage ? village_ : GridEntityExt::GetRemoteVillageBoostSourcePosition(*sink_);
    if (village == HexCoord::Invalid) {
        if (isInVillage) Logger::Debug("Sinkcell with village flag but no village " + sink_->ToString());
        return;
    }
    const PfOptions before = ways_.Options;
    ways_.Options = PfOptions::TradePostBoostedRemoteSourceToVillageMode;
    for (GameEntity* source : contexts_.game->GetEntitiesWithGridPosition(village).GetEntities()) {
        if (source != sink_ && source->hasBuilding() && source->isPlayerOwned()) LinkCandidate(*source, true);
    }
    ways_.Options = before;
}

bool SourceSearch::IsOnSameSide(const GameEntity& source) const {
    if (GameRules::IsNeutralVillageCenter(sink_)) return source.isPlayerOwned();
    return !GameRules::HasNeutralVillageBuilding(sink_) || !source.isPlayerOwned();
}

bool SourceSearch::ShouldLinkBuildings(const GameEntity& source) const {
    if (!source.hasBuilding() || !source.hasLevel() || !source.hasResourceTable()) return false;
    const BuildingType type = source.building().Data;
    if (type == BuildingType::University || type == BuildingType::Academy) return false;
    if (!onlyFrom_.empty() && !Has(onlyFrom_, GridEntityExt::GetCellPosition(source))) return false;
    const HexCoord village = GridEntityExt::GetRemoteVillageBoostSourcePosition(source);
    return village == HexCoord::Invalid || village == village_;
}

void SourceSearch::LinkCandidate(GameEntity& source, bool isBehindConnector) {
    if (!ShouldLinkBuildings(source)) return;
    if (GridEntityExt::IsCollectorBuilding(source)) {
        const auto& stored = BalanceTools::CollectedResourceTypesForBuildingType(source.building().Data);
        for (const ResourceType type : collected_) {
            if (available_.test(static_cast<size_t>(type)) && Has(stored, type))
                LinkBuildings(source, type, isBehindConnector);
        }
        return;
    }
    const ResourceType product = EconomyUtils::GetProducedResource(source);
    if (product != ResourceType::Count && source.isResourceProducerAutoStart() && Has(collected_, product))
        LinkBuildings(source, product, isBehindConnector);
}

// Routes.

void SourceSearch::LinkBuildings(GameEntity& source, ResourceType resource, bool isBehindConnector) {
    static const PathBlacklistAndOptions noConnectorsAllowed{{}, PfOptions::ForbidConnectors};
    const bool isDirect = !isBehindConnector && sink_->isPlayerOwned();
    const HexPath path =
        PathCacheExt::GetPath(contexts_, GridEntityExt::GetCellPosition(source), GridEntityExt::GetCellPosition(*sink_),
                              isDirect ? noConnectorsAllowed : ways_);
    if (path && (isDirect || !CheckConnectorCombinationAlreadyUsed(source, *path)))
        AddRoute(source, resource, path, isDirect);
    ++flowId_;
}

void SourceSearch::AddRoute(GameEntity& source, ResourceType resource, const HexPath& path, bool isDirect) {
    const int distance = static_cast<int>(path->size()) - 1;
    const int origin = network_->GetOrAddBuilding(source).Index;
    SourceLink route{.Origin = origin, .Distance = distance, .FlowId = flowId_, .Resource = resource};
    int last = origin;
    for (int i = 1; i < distance && !isDirect; ++i) {
        const HexCoord place = (*path)[i];
        if (!IsHop(place)) continue;
        const int hop = network_->GetOrAddBuilding(*GridEntityExt::GetGridEntity(*contexts_.game, place)).Index;
        AddLink(last, hop, route);
        if (IsConnector(place)) connectors_.Add(place, path->front(), distance - i);
        last = hop;
    }
    route.Path = path;
    AddLink(last, network_->GetOrAddBuilding(*sink_).Index, route);
}

void SourceSearch::AddLink(int from, int to, const SourceLink& route) {
    if (from == to) throw std::logic_error("Sink == source");
    std::vector<SourceLink>& sources = network_->Buildings[to].Sources;
    network_->Buildings[from].Sinks.push_back(
        {.Building = to, .Link = static_cast<int>(sources.size()), .FlowId = route.FlowId, .Resource = route.Resource});
    sources.push_back(route);
    sources.back().Building = from;
}

bool SourceSearch::IsConnector(HexCoord place) const {
    return GridEntityExt::IsLandConnector(*GridEntityExt::GetGridEntity(*contexts_.game, place));
}

bool SourceSearch::IsHop(HexCoord place) const {
    const GameEntity* cell = GridEntityExt::GetGridEntity(*contexts_.game, place);
    return cell->hasBuilding() && cell->hasLevel() && KindOf(cell->building().Data) == NodeKind::Hop;
}

/// Whether a route from there that crosses the same bridges and tunnels is known.
bool SourceSearch::CheckConnectorCombinationAlreadyUsed(const GameEntity& source,
                                                        const std::vector<HexCoord>& path) const {
    const EconomyNetworkNode* from = network_->GetNode(GridEntityExt::GetCellPosition(source));
    const EconomyNetworkNode* to = network_->GetNode(GridEntityExt::GetCellPosition(*sink_));
    if (groups_.empty() || !from || !to) return false;

    const auto crosses = [this](const std::vector<HexCoord>& way, HexCoord place) {
        return Has(way, place) && IsConnector(place);
    };
    const auto crossesAllOf = [&](const std::vector<HexCoord>& way, const std::vector<HexCoord>& other) {
        return std::ranges::all_of(other, [&](HexCoord place) { return !IsConnector(place) || crosses(way, place); });
    };
    if (std::ranges::none_of(path, [this](HexCoord place) { return IsConnector(place); })) return false;
    return std::ranges::any_of(to->Sources, [&](const SourceLink& link) {
        return link.Origin == from->Index && link.Path && crossesAllOf(path, *link.Path) &&
               crossesAllOf(*link.Path, path);
    });
}

}  // namespace game
