#include "game/rules/transport/ResourceCollectorTools.h"

#include <algorithm>

#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"

namespace game {
namespace {

struct Stop {
    GameEntity& cell;
    ResourceType resource;
    double amount;
};

/// The present stop, if the cart stands there and the cell has a stock.
std::optional<Stop> StopOf(GameContext& game, const GameEntity& cart) {
    const ResourceCollector& collector = cart.resourceCollector();
    const ResourceCollectorJobList& list = collector.JobList;
    if (collector.CurrentGoal < 0 || collector.CurrentGoal >= static_cast<int>(list.Route.size())) return {};
    const auto goal = static_cast<size_t>(collector.CurrentGoal);
    if (!cart.hasPosition() || GridEntityExt::GetCellPositionRounded(cart) != list.Route[goal]) return {};
    GameEntity* cell = GridEntityExt::GetGridEntitySafe(game, list.Route[goal]);
    if (!cell || !cell->hasResourceTable()) return {};
    return Stop{*cell, list.Resource[goal], list.Amount[goal]};
}

/// Takes up to the amount from what the screens show as the player's, and answers how much.
double TakeFromTotals(TotalAvailableResources& totals, ResourceType type, double amount) {
    const ResourceType category = ResourceTools::GetCategory(type);
    const double value = category == type ? 1 : BalanceTools::ResourceValue(type);
    const double available = totals.NormalizedAmount[category];
    if (available < amount * value) amount = available / value;
    if (!(amount > 0)) return 0;
    totals.Amount.AddResource(type, -amount);
    totals.NormalizedAmount.AddResource(category, -amount * value);
    return amount;
}

/// Sends the chosen goods of the cart to the castle. What that has no room for is lost.
template <class IsChosen>
void StoreInCastle(Contexts& contexts, GameEntity& cart, IsChosen isChosen) {
    ResourceList& cargo = cart.resourceTable().Amount;
    GameEntity* castle = GridEntityExt::GetCastleCell(*contexts.game);
    bool changed = false;
    for (int i = cargo.Count() - 1; i >= 0; --i) {
        const auto [type, amount] = cargo.begin()[i];
        if (!(amount > 0) || !isChosen(type, amount)) continue;
        if (castle) {
            const HexCoord place = GridEntityExt::GetCellPosition(*castle);
            EconomyUtils::TryStoreInCell(contexts, *castle, type, place, place, amount);
        }
        cargo.SetResource(type, 0);
        changed = true;
    }
    if (changed) cart.ReplaceResourceTable(cart.resourceTable());
}

double SumOfUnloadJobsForResource(const ResourceCollectorJobList& list, ResourceType type) {
    double sum = 0;
    for (size_t i = 0; i < list.Amount.size(); ++i) {
        if (list.Resource[i] == type && list.Amount[i] < 0) sum -= list.Amount[i];
    }
    return sum;
}

void WarpRemainingResourcesToCastle(Contexts& contexts, GameEntity& cart) {
    const ResourceCollectorJobList& list = cart.resourceCollector().JobList;
    StoreInCastle(contexts, cart, [&list](ResourceType type, double amount) {
        return amount > SumOfUnloadJobsForResource(list, type);
    });
}

void DropCollectorResourcesInCell(Contexts& contexts, GameEntity& cart, const Stop& stop) {
    ResourceList& cargo = cart.resourceTable().Amount;
    const double amount = std::min(cargo[stop.resource], -stop.amount);
    if (!(amount > 0)) return;
    const HexCoord place = GridEntityExt::GetCellPosition(stop.cell);
    EconomyUtils::TryStoreInCell(contexts, stop.cell, stop.resource, place, place, amount, {.forceOverLimit = true});
    cargo.AddResource(stop.resource, -amount);
    if (CellStateTools::HasAllCellStateFlags(stop.cell, CellStates::IngressStalled)) {
        CellStateTools::AddCellStateFlags(stop.cell, CellStates::ReCheckIngress);
    }
    cart.ReplaceResourceTable(cart.resourceTable());
}

}  // namespace

void ResourceCollectorTools::LoadResources(Contexts& contexts, GameEntity& cart) {
    const auto stop = StopOf(*contexts.game, cart);
    if (!stop) return;
    GameEntity& cell = stop->cell;
    ResourceList& stock = cell.resourceTable().Amount;
    double amount = std::min(stock[stop->resource], stop->amount);
    if (cell.isGlobalResourceProvider() && cell.isPlayerOwned() && contexts.viewModel->hasTotalAvailableResources()) {
        amount = TakeFromTotals(contexts.viewModel->totalAvailableResources(), stop->resource, amount);
    }
    if (!(amount > 0)) return;

    cart.resourceTable().Amount.AddResource(stop->resource, amount);
    stock.AddResource(stop->resource, -amount);
    if (stock[stop->resource] < 1) {
        CellStateTools::RemoveCellStateFlags(cell, CellStates::ResourceCollectorOverCommitTarget);
    }
    cart.ReplaceResourceTable(cart.resourceTable());
    cell.ReplaceResourceTable(cell.resourceTable());
}

void ResourceCollectorTools::UnloadResources(Contexts& contexts, GameEntity& cart) {
    const auto stop = StopOf(*contexts.game, cart);
    if (!stop) return;
    DropCollectorResourcesInCell(contexts, cart, *stop);
    if (GridEntityExt::GetCellPosition(stop->cell) != cart.resourceCollector().Home) return;
    WarpRemainingResourcesToCastle(contexts, cart);
    CheckCollectorCanExistAndDestroyIfNot(contexts, cart);
}

bool ResourceCollectorTools::CheckCollectorCanExistAndDestroyIfNot(Contexts& contexts, GameEntity& cart) {
    const ResourceCollector& collector = cart.resourceCollector();
    const GameEntity* home = GridEntityExt::GetGridEntitySafe(*contexts.game, collector.Home);
    if (home && home->hasResourceCollectorHome()) {
        if (collector.SpawnId < home->resourceCollectorHome().Limit) return true;
        StoreInCastle(contexts, cart, [](ResourceType, double) { return true; });
    }
    cart.isDestroy(true);
    return false;
}

std::optional<HexCoord> ResourceCollectorTools::GetNextDestination(GameContext& game, const GameEntity& cart) {
    const ResourceCollector& collector = cart.resourceCollector();
    const std::vector<HexCoord>& route = collector.JobList.Route;
    if (route.empty()) return {};
    const GameEntity* home = GridEntityExt::GetGridEntitySafe(game, collector.Home);
    if (!home || !home->hasResourceCollectorHome() || !home->hasBuilding() || !home->hasLevel()) return {};
    return route[static_cast<size_t>(collector.CurrentGoal + 1) % route.size()];
}

int ResourceCollectorTools::CountConsecutiveLoadUnloadJobsAtSameLocation(const GameEntity& cart) {
    const ResourceCollector& collector = cart.resourceCollector();
    const std::vector<HexCoord>& route = collector.JobList.Route;
    const auto goal = static_cast<size_t>(collector.CurrentGoal);
    if (collector.CurrentGoal < 0 || goal >= route.size()) return 1;
    size_t first = goal, last = goal;
    while (first > 0 && route[first - 1] == route[goal]) --first;
    while (last + 1 < route.size() && route[last + 1] == route[goal]) ++last;
    return static_cast<int>(last - first + 1);
}

}  // namespace game
