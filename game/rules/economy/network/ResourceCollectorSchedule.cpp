#include "game/rules/economy/network/ResourceCollectorSchedule.h"

#include <algorithm>
#include <limits>
#include <span>

#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/land/PathCacheExt.h"

namespace game {
namespace {

using ResourceCollectorSchedule::Rounds;
using ResourceCollectorSchedule::UnloadAmount;

/// Goods that carts carry from one building to another, over bridges and tunnels. A route over trading posts is one
/// flow from each post to the next.
struct Flow {
    size_t source, sink;  // places in the network
    int id;               // of the route
    ResourceType resource;
    double amount;                     // per second
    std::span<const HexCoord> path;    // from the source to the sink
    std::vector<HexCoord> connectors;  // that it crosses, sorted
};

/// Above 0 the cart loads, below 0 it unloads, and at 0 it drives through.
struct Stop {
    HexCoord cell;
    ResourceType resource = ResourceType::Count;
    double amount = 0;
};
using Round = std::vector<Stop>;

/// The first stop at the cell; the round's end when there is none.
Round::iterator FirstAt(Round& round, HexCoord cell) { return std::ranges::find(round, cell, &Stop::cell); }

/// Where the cart can handle the resource at the cell: the stop that does so already, a stop where it does nothing yet,
/// or the last one there. The round's end when it does not pass the cell.
Round::iterator FindIndexForJobInsertion(Round& round, HexCoord cell, ResourceType resource) {
    auto stop = FirstAt(round, cell);
    if (stop == round.end() || stop->amount == 0) return stop;
    while (stop->resource != resource && stop + 1 != round.end() && (stop + 1)->cell == cell) ++stop;
    return stop;
}

/// Adds what is handled there to the stop, or makes a stop of its own behind it. Answers whether the former.
bool AddJob(Round& round, Round::iterator stop, Stop job) {
    if (stop->amount != 0 && stop->resource != job.resource) {
        round.insert(stop + 1, job);
        return false;
    }
    stop->resource = job.resource;
    stop->amount += job.amount;
    return true;
}

/// Turns flows into rounds: the building with most flows left comes first, and its longest flow gets a cart, which also
/// serves what lies on its way or beside it.
class Scheduler {
public:
    Scheduler(Contexts& contexts, const EconomyNetwork& network)
        : contexts_(contexts),
          buildings_(network.Buildings),
          incoming_(buildings_.size()),
          outgoing_(buildings_.size()),
          isSetAside_(buildings_.size()) {
        FindFlows();
    }

    Rounds Schedule() {
        while (const auto building = Next()) {
            const bool gathers = incoming_[*building].size() >= outgoing_[*building].size();
            if (!(gathers ? Gather(*building) : Deliver(*building))) isSetAside_[*building] = true;
        }
        return std::move(rounds_);
    }

private:
    using FlowList = std::vector<const Flow*>;
    static constexpr float kLongestRound = 14;  // seconds; a cart that is away for longer serves nothing beside its way

    // The flows.

    void FindFlows() {
        for (size_t sink = 0; sink < buildings_.size(); ++sink) {
            for (const SourceLink& link : buildings_[sink].Sources) {
                if (link.Path && !link.Path->empty() && link.Amount > 0) AddLegs(link, sink);
            }
        }
        for (const Flow& flow : flows_) {
            incoming_[flow.sink].push_back(&flow);
            outgoing_[flow.source].push_back(&flow);
        }
        for (auto* lists : {&incoming_, &outgoing_}) {
            for (FlowList& list : *lists) std::ranges::stable_sort(list, {}, &Flow::id);
        }
    }

    /// Cuts the route at its trading posts. One without hops passes them by.
    void AddLegs(const SourceLink& link, size_t sink) {
        const std::span<const HexCoord> path = *link.Path;
        auto source = static_cast<size_t>(link.Origin);
        size_t start = 0;
        if (link.Building != link.Origin) {
            for (size_t i = 1; i + 1 < path.size(); ++i) {
                const auto post = TradingPostAt(path[i]);
                if (!post) continue;
                AddFlow(link, source, *post, path.subspan(start, i + 1 - start));
                source = *post;
                start = i;
            }
        }
        AddFlow(link, source, sink, path.subspan(start));
    }

    std::optional<size_t> TradingPostAt(HexCoord cell) const {
        for (const EconomyNetworkNode& building : buildings_) {
            if (building.BuildingType != BuildingType::TradingPost || building.Position != cell) continue;
            return static_cast<size_t>(&building - buildings_.data());
        }
        return {};
    }

    void AddFlow(const SourceLink& link, size_t source, size_t sink, std::span<const HexCoord> path) {
        if (source == sink || source >= buildings_.size()) return;
        Flow flow{source, sink, link.FlowId, link.Resource, link.Amount, path, {}};
        std::ranges::copy_if(path, std::back_inserter(flow.connectors), [this](HexCoord p) { return IsConnector(p); });
        std::ranges::sort(flow.connectors, {}, [](HexCoord p) { return std::pair(p.x, p.y); });
        flows_.push_back(std::move(flow));
    }

    bool IsConnector(HexCoord place) const {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
        return cell && GridEntityExt::IsLandConnector(*cell);
    }

    void Finish(const Flow& flow) {
        std::erase(incoming_[flow.sink], &flow);
        std::erase(outgoing_[flow.source], &flow);
        isSetAside_[flow.sink] = isSetAside_[flow.source] = false;
    }

    // The order.

    /// The building with the longest list of flows, of equal ones the last. None when all is done.
    std::optional<size_t> Next() const {
        std::optional<size_t> next;
        size_t most = 1;
        for (size_t i = 0; i < buildings_.size(); ++i) {
            const size_t count = std::max(incoming_[i].size(), outgoing_[i].size());
            if (isSetAside_[i] || count < most) continue;
            most = count;
            next = i;
        }
        return next;
    }

    /// The longest flow, of equal ones the one whose other end lies farthest to the left.
    const Flow& Longest(const FlowList& flows, size_t Flow::*otherEnd) const {
        return **std::ranges::min_element(flows, {}, [&](const Flow* flow) {
            return std::pair(-static_cast<int>(flow->path.size()), buildings_[flow->*otherEnd].Position.x);
        });
    }

    // Rounds.

    /// A cart of the building fetches goods. False when the building's longest flow leads nowhere.
    bool Gather(size_t home) {
        const Flow& flow = Longest(incoming_[home], &Flow::source);
        const auto path = flow.path;
        if (path.size() < 2) return false;

        Round round{{path.back(), flow.resource, UnloadAmount}};
        for (size_t i = path.size() - 2; i > 0; --i) round.push_back({path[i]});
        round.push_back({path.front(), flow.resource, flow.amount});
        for (size_t i = 1; i + 1 < path.size(); ++i) round.push_back({path[i]});
        Begin(flow, round);

        for (const HexCoord cell : path) {
            ServeEach(incoming_[home], [&](const Flow& other) { return PickUpOnTheWay(round, cell, other); });
        }
        PickUpBesideTheWay(round, home);
        rounds_[static_cast<int>(home)].push_back(Finished(std::move(round)));
        return true;
    }

    /// A cart of another building comes for goods and takes some to others on its way.
    bool Deliver(size_t root) {
        const Flow& flow = Longest(outgoing_[root], &Flow::sink);
        const auto path = flow.path;
        if (path.size() < 2) return false;

        Round round{{path.front(), flow.resource, flow.amount}};
        for (size_t i = 1; i + 1 < path.size(); ++i) round.push_back({path[i]});
        round.push_back({path.back(), flow.resource, -flow.amount});
        for (size_t i = path.size() - 2; i > 0; --i) round.push_back({path[i]});
        Begin(flow, round);

        for (size_t i = path.size(); i-- > 0;) {
            ServeEach(outgoing_[root],
                      [&](const Flow& other) { return DropOnTheWay(round, path[i], other, flow.sink); });
        }
        DropBesideTheWay(round, root);
        UnloadAllAtLastStops(round);
        rounds_[static_cast<int>(flow.sink)].push_back(Finished(std::move(round)));
        return true;
    }

    void Begin(const Flow& flow, const Round& round) {
        Finish(flow);
        connectors_ = &flow.connectors;
        longest_ = kLongestRound;
        longest_ = LongestWith(flow);
        estimate_ = secondsPerCell_ * static_cast<float>(round.size()) + loadTime_ * 2;
    }

    /// Calls `serve` for each flow, and finishes those for which it answers true.
    template <class Serve>
    void ServeEach(const FlowList& flows, Serve serve) {
        for (size_t i = 0; i < flows.size();) {
            const Flow& flow = *flows[i];
            serve(flow) ? Finish(flow) : void(++i);
        }
    }

    /// Begins anew after each flow that was served, as long as another stop fits into the time.
    template <class Serve>
    void ServeBeside(const FlowList& flows, Serve serve) {
        for (size_t i = 0; i < flows.size();) {
            const float longer = estimate_ + loadTime_ + 2 * speed_;
            if (longer > longest_) return;
            const Flow& flow = *flows[i];
            if (flow.connectors == *connectors_ && serve(flow, longer)) {
                Finish(flow);
                estimate_ = longer;
                i = 0;
            } else {
                ++i;
            }
        }
    }

    bool PickUpOnTheWay(Round& round, HexCoord cell, const Flow& flow) {
        if (flow.path.front() != cell || flow.connectors != *connectors_) return false;
        const float longest = LongestWith(flow);
        if (longest < estimate_ && longest < longest_) return false;
        const auto stop = FindIndexForJobInsertion(round, cell, flow.resource);
        if (stop == round.end()) return false;
        if (AddJob(round, stop, {cell, flow.resource, flow.amount})) longest_ = longest;
        UnloadAll(round, flow.resource);
        return true;
    }

    void PickUpBesideTheWay(Round& round, size_t home) {
        ServeBeside(incoming_[home], [&](const Flow& flow, float longer) {
            const float longest = LongestWith(flow);
            const auto stop = BesideOf(round, flow.path.front(), buildings_[home].Position);
            if (stop == round.end() || longest < longer) return false;
            longest_ = longest;
            round.insert(stop + 1, {flow.path.front(), flow.resource, flow.amount});
            UnloadAll(round, flow.resource);
            return true;
        });
    }

    bool DropOnTheWay(Round& round, HexCoord cell, const Flow& flow, size_t home) {
        if (flow.path.back() != cell || flow.connectors != *connectors_) return false;
        if (buildings_[flow.sink].BuildingType != buildings_[home].BuildingType) return false;
        const auto stop = FindIndexForJobInsertion(round, cell, flow.resource);
        if (stop == round.end()) return false;
        AddJob(round, stop, {cell, flow.resource, -flow.amount});
        LoadMore(round, flow);
        return true;
    }

    void DropBesideTheWay(Round& round, size_t root) {
        ServeBeside(outgoing_[root], [&](const Flow& flow, float) {
            const HexCoord source = flow.path.front(), sink = flow.path.back();
            const auto load = FindIndexForJobInsertion(round, source, flow.resource);
            const double loaded = load->resource == flow.resource ? load->amount : 0;
            if (StorageLimit(root, flow.resource) < (flow.amount + loaded) * estimate_) return false;
            const auto stop = BesideOf(round, sink, source);
            if (stop == round.end()) return false;
            round.insert(stop + 1, {sink, flow.resource, -flow.amount});
            LoadMore(round, flow);
            return true;
        });
    }

    static void LoadMore(Round& round, const Flow& flow) {
        const HexCoord source = flow.path.front();
        AddJob(round, FindIndexForJobInsertion(round, source, flow.resource), {source, flow.resource, flow.amount});
    }

    /// The first stop beside the cell, but for those at one place.
    static Round::iterator BesideOf(Round& round, HexCoord cell, HexCoord except) {
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            if (cell + direction == except) continue;
            const auto stop = FirstAt(round, cell + direction);
            if (stop != round.end()) return stop;
        }
        return round.end();
    }

    /// Where the cart empties itself, it leaves this resource too.
    static void UnloadAll(Round& round, ResourceType resource) {
        const auto unloads = [](const Stop& stop) { return stop.amount == UnloadAmount; };
        const auto unloadsIt = [&](const Stop& stop) { return unloads(stop) && stop.resource == resource; };
        if (std::ranges::any_of(round, unloadsIt)) return;
        const auto stop = std::ranges::find_if(round, unloads);
        round.insert(stop, {stop->cell, resource, UnloadAmount});
    }

    static void UnloadAllAtLastStops(Round& round) {
        std::vector<ResourceType> done;
        for (auto stop = round.rbegin(); stop != round.rend(); ++stop) {
            if (stop->amount >= 0 || std::ranges::count(done, stop->resource)) continue;
            stop->amount = UnloadAmount;
            done.push_back(stop->resource);
        }
    }

    // Times.

    /// A round must not take longer than the stores of its producers need to fill.
    float LongestWith(const Flow& flow) const {
        const EconomyNetworkNode& producer = buildings_[flow.source];
        const ResourceType product = BalanceTools::ProducedResource(producer.BuildingType);
        if (product == ResourceType::Count || !(producer.MaxProduction > 0)) return longest_;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, producer.Position);
        if (!cell || !cell->hasResourceLimitTable() || !cell->hasResourceTable()) return longest_;
        const double fillTime = cell->resourceLimitTable().Max[product] / producer.MaxProduction;
        return fillTime < longest_ ? static_cast<float>(fillTime) : longest_;
    }

    double StorageLimit(size_t building, ResourceType resource) const {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, buildings_[building].Position);
        return cell && cell->hasResourceLimitTable() ? cell->resourceLimitTable().Max[resource]
                                                     : std::numeric_limits<double>::max();
    }

    /// Measures the round, leaves out the cells that carts pass anyway, and turns amounts per second into loads.
    ResourceCollectorJobList Finished(Round round) {
        const bool mayStray = CrossesOtherConnectors(round);
        float seconds = LoadingTime(round);

        ResourceCollectorJobList list;
        bool leftOut = false;
        for (const Stop& stop : round) {
            const bool isFirst = list.Route.empty();
            leftOut = !isFirst && stop.amount == 0 && !IsConnector(stop.cell) && !(mayStray && leftOut);
            if (leftOut) continue;
            if (!isFirst) seconds += DriveTime(list.Route.back(), stop.cell);
            list.Route.push_back(stop.cell);
            list.Resource.push_back(stop.resource);
            list.Amount.push_back(stop.amount);
        }
        seconds += DriveTime(list.Route.back(), list.Route.front());
        for (double& amount : list.Amount) amount *= seconds;
        return list;
    }

    /// Each good that is loaded or unloaded takes its time.
    float LoadingTime(const Round& round) const {
        const auto loads = std::ranges::count_if(round, [](const Stop& stop) { return stop.amount != 0; });
        return loadTime_ * static_cast<float>(loads);
    }

    /// Whether the short way to the far end would lead over a bridge or tunnel that the flow does not use.
    bool CrossesOtherConnectors(Round& round) {
        const HexPath path = PathCacheExt::GetPath(contexts_, round[0].cell, round[round.size() / 2].cell, roads_);
        return path && std::ranges::any_of(*path, [&](HexCoord cell) {
                   return IsConnector(cell) && FirstAt(round, cell) == round.end();
               });
    }

    float DriveTime(HexCoord from, HexCoord to) {
        const HexPath path = PathCacheExt::GetPath(contexts_, from, to, roads_);
        const size_t steps = path ? path->size() - 1 : static_cast<size_t>(GridExt::DistanceToPoint(from, to));
        return secondsPerCell_ * static_cast<float>(steps);
    }

    Contexts& contexts_;
    const std::vector<EconomyNetworkNode>& buildings_;
    const PathBlacklistAndOptions roads_{{}, PfOptions::AllowVillageTiles | PfOptions::UnlimitedPathLength};
    const float speed_ = BalanceTools::ResourceCollectorSpeed(contexts_);
    const float loadTime_ = BalanceTools::ResourceCollectorLoadTime(contexts_);
    const float secondsPerCell_ = 1 / speed_;

    std::vector<Flow> flows_;
    std::vector<FlowList> incoming_, outgoing_;  // that no cart serves yet, by building
    std::vector<bool> isSetAside_;               // until one of its flows is served from the other end
    Rounds rounds_;

    // Of the round that is being made.
    const std::vector<HexCoord>* connectors_ = nullptr;  // that all of its flows cross
    float estimate_ = 0, longest_ = 0;                   // seconds
};

}  // namespace

Rounds ResourceCollectorSchedule::CreateScheduleFromResult(Contexts& contexts, const EconomyNetwork& network) {
    return Scheduler(contexts, network).Schedule();
}

}  // namespace game
