#include "game/rules/transport/ResourceCollectorExtensions.h"

#include <algorithm>
#include <cmath>

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/Logger.h"
#include "game/lib/ResourceTools.h"

namespace game {

using namespace ResourceCollectorAssignmentCacheExt;

GameEntity& ResourceCollectorExtensions::CreateResourceCollector(GameContext& game, HexCoord home, int spawnId,
                                                                 float spawnDelay) {
    GameEntity& cart = *game.CreateEntity();
    cart.AddPosition({static_cast<float>(home.x), static_cast<float>(home.y), 0});
    cart.AddResourceCollector(home, spawnId, {}, {}, 0);
    cart.AddResourceTable(ResourceTools::CreateResourceList());
    cart.AddFsmData(FsmData_FsmState::Init, FsmData_FsmType::ResourceCollector);
    GridEntityExt::AddWaitWithTimestamp(cart, game, std::max(spawnDelay, 0.1f));
    return cart;
}

void ResourceCollectorExtensions::SwitchToNextJoblist(Contexts& contexts, GameEntity& cart) {
    ResourceCollector& collector = cart.resourceCollector();
    ResourceCollectorJobList &now = collector.JobList, &next = collector.NextJobList;
    if (next.Version == now.Version) return;
    UpdateCache(contexts, cart, now.Route, next.Route);
    ResourceCollectorJobListExt::Sync(next, now);
    now.Version = next.Version;
}

namespace {

bool IsWhole(const ResourceCollectorJobList& list) {
    return list.Route.size() == list.Resource.size() && list.Route.size() == list.Amount.size() &&
           std::ranges::all_of(list.Resource, [](ResourceType type) { return type <= ResourceType::Count; });
}

bool IsDrivable(const MoverDestination& way) {
    return !way.Destinations.empty() && way.Destinations.size() <= 3 &&
           std::ranges::all_of(way.Destinations,
                               [](engine::Vector2 point) { return std::isfinite(point.x) && std::isfinite(point.y); });
}

}  // namespace

void ResourceCollectorExtensions::RepairAfterLoad(GameEntity& cart) {
    ResourceCollector& collector = cart.resourceCollector();
    for (ResourceCollectorJobList* list : {&collector.JobList, &collector.NextJobList}) {
        if (IsWhole(*list)) continue;
        Logger::Error("The round of " + cart.ToString() + " is damaged.");
        ResourceCollectorJobListExt::Reset(*list);
    }
    const int stops = static_cast<int>(collector.JobList.Route.size());
    if (collector.CurrentGoal < -1 || collector.CurrentGoal >= stops) collector.CurrentGoal = -1;

    if (cart.hasPosition()) {
        const engine::Vector3 place = cart.position().Pos;
        if (!std::isfinite(place.x) || !std::isfinite(place.y)) cart.RemovePosition();  // it starts from its home again
    }
    if (cart.hasPath() && (cart.path().Index < 0 || cart.path().Index >= static_cast<int>(cart.path().Data.size()))) {
        cart.RemovePath();
    }
    if (cart.hasMoverDestination() && !IsDrivable(cart.moverDestination())) cart.RemoveMoverDestination();
}

void ResourceCollectorJobListExt::Sync(const ResourceCollectorJobList& source, ResourceCollectorJobList& destination) {
    destination.Route = source.Route;
    destination.Resource = source.Resource;
    destination.Amount = source.Amount;
}

void ResourceCollectorJobListExt::Reset(ResourceCollectorJobList& list) {
    list.Route.clear();
    list.Resource.clear();
    list.Amount.clear();
}

namespace {

ResourceCollectorAssignmentCache& GetCache(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    if (!cache.hasResourceCollectorAssignmentCache()) cache.SetResourceCollectorAssignmentCache({}, {});
    return cache.resourceCollectorAssignmentCache();
}

}  // namespace

void ResourceCollectorAssignmentCacheExt::UpdateCache(Contexts& contexts, GameEntity& cart, Route before, Route now) {
    auto& [assignment, others] = GetCache(contexts);
    // A cart that is being destroyed is none already, as are those that went without a word.
    const auto isCart = [&cart](const EntityRef<GameEntity>& other) { return !other || other.Get() == &cart; };

    others.clear();
    for (const HexCoord place : now) others.insert(place);
    for (const HexCoord place : before) {
        if (others.contains(place)) continue;
        if (auto* carts = assignment.Find(place)) std::erase_if(*carts, isCart);
    }
    others.clear();
    for (const HexCoord place : before) others.insert(place);
    for (const HexCoord place : now) {
        if (!others.insert(place)) continue;
        auto& carts = assignment[place];
        std::erase_if(carts, isCart);
        carts.push_back(&cart);
    }
}

bool ResourceCollectorAssignmentCacheExt::IsSelected(Contexts& contexts, const GameEntity& cart) {
    if (!contexts.input->hasSelectedGridCell()) return false;
    const auto* carts = GetCache(contexts).Assignment.Find(contexts.input->selectedGridCell().CellPos);
    return carts && std::ranges::any_of(*carts, [&](const auto& other) { return other.Get() == &cart; });
}

}  // namespace game
