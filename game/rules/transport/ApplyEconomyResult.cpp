#include <algorithm>
#include <set>

#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"

namespace game {
namespace {

constexpr double kFullLoad = 0.999999;

using ResourceSet = std::set<ResourceType>;

using Rounds = std::vector<ResourceCollectorJobList>;

/// The round of each cart, by its number. Who drives one of them already keeps it: a change costs a whole round.
std::vector<const ResourceCollectorJobList*> ShareOut(const Rounds& rounds, const EntityRange<GameEntity>& carts) {
    std::vector<const ResourceCollectorJobList*> shares(rounds.size());
    std::vector<bool> isTaken(rounds.size());
    for (const GameEntity* cart : carts) {
        const auto id = static_cast<size_t>(cart->resourceCollector().SpawnId);
        const ResourceCollectorJobList& now = cart->resourceCollector().NextJobList;
        for (size_t i = 0; id < rounds.size() && !shares[id] && i < rounds.size(); ++i) {
            if (isTaken[i] || rounds[i].Route != now.Route || rounds[i].Resource != now.Resource) continue;
            shares[id] = &rounds[i];
            isTaken[i] = true;
        }
    }
    size_t next = 0;
    for (const ResourceCollectorJobList*& share : shares) {
        if (share) continue;
        while (isTaken[next]) ++next;
        share = &rounds[next++];
    }
    return shares;
}

/// A home has as many carts as rounds; those beyond have nothing to do.
void ApplyToCarts(GameContext& game, const EconomyResult& result) {
    OrderedSet<HexCoord> homes;
    for (const auto& [home, rounds] : *result.CollectorSchedule) {
        if (rounds.empty()) continue;
        const HexCoord place = result.WithBacklog.Buildings[home].Position;
        const int count = static_cast<int>(rounds.size());
        homes.insert(place);

        std::vector<bool> isThere(rounds.size());
        const EntitySet<GameEntity>& carts = game.GetEntitiesWithResourceCollector(place);
        for (const GameEntity* cart : carts.GetEntities()) {
            const int id = cart->resourceCollector().SpawnId;
            if (id >= 0 && id < count) isThere[id] = true;
        }
        for (int id = 0; id < count; ++id) {
            if (!isThere[id]) ResourceCollectorExtensions::CreateResourceCollector(game, place, id, 0);
        }

        GameEntity& cell = *GridEntityExt::GetGridEntity(game, place);
        if (!cell.hasResourceCollectorHome() || cell.resourceCollectorHome().Limit != count)
            cell.ReplaceResourceCollectorHome(count);

        const std::vector<const ResourceCollectorJobList*> shares = ShareOut(rounds, carts.GetEntities());
        for (const GameEntity* cart : carts.GetEntities()) {
            const int id = cart->resourceCollector().SpawnId;
            ResourceCollectorJobList& next = cart->resourceCollector().NextJobList;
            if (id >= 0 && id < count) {
                ResourceCollectorJobListExt::Sync(*shares[id], next);
            } else {
                ResourceCollectorJobListExt::Reset(next);
            }
            ++next.Version;
        }
    }
    for (GameEntity* cell : game.GetGroup(GameMatcher::ResourceCollectorHome)->GetEntities()) {
        const bool hasRounds = homes.contains(GridEntityExt::GetCellPosition(*cell));
        if (!hasRounds && cell->resourceCollectorHome().Limit != 0) cell->ReplaceResourceCollectorHome(0);
    }
}

bool IsLoadedByIngress(const EconomyNetworkNode& node) {
    return BalanceTools::IsCollectorBuilding(node.BuildingType) ||
           BuildingTypeTools::IsLandConnector(node.BuildingType);
}

/// How much of what the building can do it does. What can do nothing is at its limit.
double LoadOf(const EconomyNetworkNode& node) {
    const auto share = [](double amount, double most) { return most > 0 ? amount / most : 1; };
    return IsLoadedByIngress(node) ? share(node.TotalIngress, node.MaxIngress)
                                   : share(node.Production, node.MaxProduction);
}

/// A full building shows how much more would come.
double LoadOrOverloadOf(const EconomyNetworkNode& node) {
    const double load = LoadOf(node);
    const bool isOverloaded =
        IsLoadedByIngress(node) && load >= kFullLoad && node.TotalOverloadIngress > node.TotalIngress;
    return isOverloaded ? node.TotalOverloadIngress / node.MaxIngress : load;
}

void AddGain(const EconomyNetworkNode& node, ResourceList& total) {
    for (const HandledResource& resource : node.Resources)
        total.AddResource(resource.Type, resource.Surplus - resource.Backlog);
}

void AddConsumed(const EconomyNetworkNode& node, ResourceSet& consumed) {
    for (const SourceLink& link : node.Sources) {
        if (link.Amount > 0) consumed.insert(link.Resource);
    }
}

/// What was made and did not arrive, as far as somebody takes it.
void ComputeConsumption(const ResourceList& production, const ResourceList& net, const ResourceSet& consumed,
                        ResourceList& consumption) {
    consumption.CopyFrom(production);
    consumption.SubtractResources(net);
    consumption.ClearNonWhitelisted(consumed);
}

/// The carts of a building, by their numbers, stand for the links that bring it something.
void CommitCarts(GameContext& game, const EconomyNetwork& network, const EconomyNetworkNode& node,
                 ResourceTransportCommitment& commitment) {
    std::vector<const SourceLink*> active;
    for (const SourceLink& link : node.Sources) {
        if (link.Amount > 0) active.push_back(&link);
    }
    if (active.empty()) return;
    for (const GameEntity* cart : game.GetEntitiesWithResourceCollector(node.Position).GetEntities()) {
        const auto id = static_cast<size_t>(cart->resourceCollector().SpawnId);
        if (id >= active.size()) continue;
        const HexCoord origin = network.Buildings[active[id]->Origin].Position;
        commitment.AmountPerSecondPerProducer[origin] += active[id]->Amount;
        commitment.AmountPerSecondPerStorage[node.Position] += active[id]->Amount;
    }
}

void SumUpWithoutBacklog(GameContext& game, const EconomyNetwork& network, ResourceTransportCommitment& commitment,
                         TotalTransportByType& total) {
    ResourceSet consumed;
    for (const EconomyNetworkNode& node : network.Buildings) {
        const bool isStore = BalanceTools::IsGlobalResourceProvider(node.BuildingType);
        const bool isReached =
            std::ranges::any_of(node.Sources, [](const SourceLink& link) { return link.Amount > 0; });
        commitment.IngressLoad[node.Position].LoadwithoutBacklog = static_cast<float>(LoadOrOverloadOf(node));
        if (node.Entity->isPlayerOwned()) {
            const ResourceType product = BalanceTools::ProducedResource(node.BuildingType);
            const HandledResource* made = IsLoadedByIngress(node) ? nullptr : node.Find(product);
            if (made) total.Production.AddResource(product, node.Production - made->Surplus - made->Backlog);
            if (isStore) AddGain(node, total.NetProduction);
            if (isStore && isReached) {
                for (const HandledResource& resource : node.Resources)
                    total.Current.AddResource(resource.Type, resource.Surplus);
            }
        }
        if (!isStore) AddConsumed(node, consumed);
        CommitCarts(game, network, node, commitment);
    }
    ComputeConsumption(total.Production, total.NetProduction, consumed, total.Consumption);
    ResourceTools::SummarizeVirtualInPlace(total.Current);
}

void SumUpWithBacklog(const EconomyNetwork& network, ResourceTransportCommitment& commitment,
                      TotalTransportByType& total) {
    ResourceSet consumed;
    for (const EconomyNetworkNode& node : network.Buildings) {
        const bool isStore =
            BalanceTools::IsGlobalResourceProvider(node.BuildingType) || node.BuildingType == BuildingType::Castle;
        commitment.IngressLoad[node.Position].Load = static_cast<float>(LoadOf(node));
        if (node.Entity->isPlayerOwned()) {
            const ResourceType product = BalanceTools::ProducedResource(node.BuildingType);
            if (!IsLoadedByIngress(node) && node.Find(product))
                total.ProductionWithBacklog.AddResource(product, node.GetEgressForResource(product));
            if (isStore) {
                AddGain(node, total.NetProductionWithBacklog);
                AddGain(node, total.CurrentWithBacklog);
            }
        }
        if (isStore) continue;
        AddConsumed(node, consumed);
        for (const SinkLink& link : node.Sinks) {
            if (link.Amount > 0) ++commitment.CartsPerProducer[node.Position];
        }
    }
    ComputeConsumption(total.ProductionWithBacklog, total.NetProductionWithBacklog, consumed,
                       total.ConsumptionWithBacklog);
    ResourceTools::SummarizeVirtualInPlace(total.CurrentWithBacklog);
}

void ApplyToEconomy(Contexts& contexts, const EconomyResult& result) {
    ResourceCollectorsContext& collectors = *contexts.resourceCollectors;
    if (!collectors.hasResourceTransportCommitment()) collectors.SetResourceTransportCommitment({}, {}, {}, {});
    if (!collectors.hasResourceTransportUncommitted()) collectors.SetResourceTransportUncommitted({});
    if (!collectors.hasTotalTransportByType()) collectors.SetTotalTransportByType({}, {}, {}, {}, {}, {}, {}, {}, {});

    ResourceTransportCommitment& commitment = collectors.resourceTransportCommitment();
    commitment.AmountPerSecondPerProducer.clear();
    commitment.AmountPerSecondPerStorage.clear();
    commitment.IngressLoad.clear();
    commitment.CartsPerProducer.clear();
    TotalTransportByType& total = collectors.totalTransportByType();
    for (ResourceList* list :
         {&total.Current, &total.CurrentWithBacklog, &total.Production, &total.ProductionWithBacklog,
          &total.Consumption, &total.ConsumptionWithBacklog, &total.NetProduction, &total.NetProductionWithBacklog})
        list->Clear();

    SumUpWithBacklog(result.WithBacklog, commitment, total);
    SumUpWithoutBacklog(*contexts.game, result.WithoutBacklog, commitment, total);

    collectors.ReplaceResourceTransportCommitment(commitment);
    collectors.ReplaceResourceTransportUncommitted(collectors.resourceTransportUncommitted());
    collectors.ReplaceTotalTransportByType(total);
}

}  // namespace

bool EconomyResult::ApplyToSimulation(Contexts& contexts) const {
    if (!Success || !WithBacklog.ValidateConsistency(contexts) || !WithoutBacklog.ValidateConsistency(contexts))
        return false;

    ResourceCollectorsContext& collectors = *contexts.resourceCollectors;
    if (!collectors.hasResourceTransportEconomyResult())
        collectors.SetResourceTransportEconomyResult(std::make_shared<EconomyResult>());
    ResourceTransportEconomyResult& applied = collectors.resourceTransportEconomyResult();
    applied.Data->WithBacklog.CopyFromAndRemapToOtherContext(WithBacklog, contexts);
    applied.Data->WithoutBacklog.CopyFromAndRemapToOtherContext(WithoutBacklog, contexts);
    applied.Data->Success = true;

    if (CollectorSchedule) ApplyToCarts(*contexts.game, *this);
    ApplyToEconomy(contexts, *applied.Data);
    collectors.ReplaceResourceTransportEconomyResult(applied);
    return true;
}

}  // namespace game
