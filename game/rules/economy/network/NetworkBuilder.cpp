#include "game/rules/economy/network/NetworkBuilder.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/lib/Logger.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

void AddResource(EconomyNetworkNode& node, ResourceType type) {
    if (type != ResourceType::Count && !node.Find(type)) node.Resources.push_back({type});
}

/// What comes, what leaves, and what the building makes and needs even if nothing of it moves.
void ListResources(EconomyNetworkNode& node) {
    for (const SourceLink& link : node.Sources) AddResource(node, link.Resource);
    for (const SinkLink& link : node.Sinks) AddResource(node, link.Resource);
    if (node.Sinks.empty() && node.Entity->hasResourceProducer())
        AddResource(node, BalanceTools::ProducedResource(node.BuildingType));
    if (!BalanceTools::IsConverter(node.BuildingType)) return;
    for (const ResourceType input : BalanceTools::CollectedResourceTypesForBuildingType(node.BuildingType))
        AddResource(node, input);
}

}  // namespace

NetworkBuilder::NetworkBuilder(Contexts& contexts, std::stop_token stop)
    : contexts_(contexts),
      sinks_(contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceCollectorHome, GameMatcher::Level,
                                                        GameMatcher::Building, GameMatcher::ResourceTable))),
      producers_(
          contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::Level,
                                                     GameMatcher::Building, GameMatcher::ResourceProducerAutoStart))),
      stocks_(contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::Building))),
      search_(contexts, std::move(stop)) {}

void NetworkBuilder::BuildNetwork(EconomyNetwork& network, bool forTimeAway) {
    search_.Begin(network, ComputeAvailableResourceTypes());
    for (GameEntity* cell : sinks_->GetEntities()) {
        if (IsCollecting(*cell)) search_.LinkSources(*cell);
    }
    if (forTimeAway) {
        for (GameEntity* cell : producers_->GetEntities()) network.GetOrAddBuilding(*cell);
    }
    for (EconomyNetworkNode& node : network.Buildings) ListResources(node);
}

SourceSearch::ResourceSet NetworkBuilder::ComputeAvailableResourceTypes() const {
    SourceSearch::ResourceSet available;
    const auto add = [&](ResourceType type, const GameEntity& cell) {
        if (type < ResourceType::Count) {
            available.set(static_cast<size_t>(type));
        } else {
            Logger::Debug("producer error " + ToString(type) + " in " + cell.ToString());
        }
    };
    for (const GameEntity* cell : producers_->GetEntities()) add(EconomyUtils::GetProducedResource(*cell), *cell);
    for (const GameEntity* cell : stocks_->GetEntities()) {
        for (const auto& [type, amount] : cell->resourceTable().Amount) {
            if (amount > 0) add(type, *cell);
        }
    }
    return available;
}

bool NetworkBuilder::IsCollecting(const GameEntity& cell) const {
    switch (cell.building().Data) {
        case BuildingType::TradingPost:
            return false;
        case BuildingType::VillageCenter:
            return cell.hasResourceConsumer();
        case BuildingType::University:
            return TechStateTools::IsTechResearchActive(*contexts_.gameMetaState);
        default:
            return true;
    }
}

}  // namespace game
