// How goods come into and out of buildings.

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyNetwork.h"

namespace game {
namespace {

/// A converter that is full and has nobody to deliver to needs other flows.
void MarkAsFull(Contexts& contexts, GameEntity& cell) {
    // Only the step into the full state goes on from here, so goods that keep arriving at a full
    // cell do not ask for a new schedule each time.
    if (CellStateTools::HasAllCellStateFlags(cell, CellStates::OutputStorageFull)) return;
    CellStateTools::AddCellStateFlags(cell, CellStates::OutputStorageFull);
    if (!BalanceTools::IsConverter(GridEntityExt::GetBuildingType(&cell))) return;
    const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNodeWithbacklog(cell, contexts);
    if (node && node->DoesNodeNotHaveActiveSinks())
        contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
}

}  // namespace

// Pays an amount of worth, first from the entry of the given type and then along the chain that
// Next gives. Taking 10 from 4 units of a category and 5 units worth 2 each empties the first,
// takes 3 of the second and leaves 2. Returns what was taken, which is less than asked when the
// chain ends first.
double EconomyUtils::SpendVirtualFromConcrete(double value, ResourceType type, ResourceList& stock) {
    double taken = 0;
    for (; type != ResourceType::Count && taken < value; type = ResourceTools::Categories().Next(type)) {
        const double units = stock[type];
        // Written as a negation so that NaN is passed over like zero.
        if (!(units > 0)) continue;
        const double worth = ResourceTools::IsCategory(type) ? 1 : ResourceTools::Categories().ValueOf(type);
        const double wanted = (value - taken) / worth;
        if (wanted >= units) {
            stock.SetResource(type, 0);
            taken += units * worth;
        } else {
            stock.SetResource(type, units - wanted);
            return value;
        }
    }
    return taken;
}

// For a category the amount is worth, for other types it is units. A short stock is spent as far
// as it goes, so the caller must look at the returned amount.
double EconomyUtils::TrySpendFromCell(double amount, ResourceType type, GameEntity& cell) {
    if (!cell.hasResourceTable()) return 0;
    ResourceList& stock = cell.resourceTable().Amount;
    double taken = 0;
    if (ResourceTools::IsCategory(type)) {
        taken = SpendVirtualFromConcrete(amount, type, stock);
    } else if (stock[type] > 0) {
        taken = std::min(amount, stock[type]);
        stock.SetResource(type, stock[type] - taken);
    }
    // The stock was changed in place, so the table is replaced with itself to make the change
    // known.
    if (taken > 0) cell.ReplaceResourceTable(cell.resourceTable());
    return taken;
}

double EconomyUtils::TrySpendFromCellAndSendEvents(Contexts& contexts, double amount, ResourceType type,
                                                   GameEntity& cell, HexCoord destination) {
    const double taken = TrySpendFromCell(amount, type, cell);
    if (taken > 0) {
        const HexCoord source = GridEntityExt::GetCellPosition(cell);
        GameEventsEntity* event = contexts.gameEvents->CreateEntity();
        // Both parts report what was really taken, under the type asked for, even if concrete
        // goods paid for a category.
        event->AddResourceSpentEvent(type, taken, source);
        event->AddResourceTransferEvent(taken, false, type, source, destination);
    }
    return taken;
}

// Returns what found no room. With 90 in stock, a limit of 100 and 25 coming, 10 are stored and 15
// returned; with forceOverLimit all 25 go in and 0 is returned, but the cell is marked full all
// the same.
double EconomyUtils::TryStoreInCell(Contexts& contexts, GameEntity& target, ResourceType type, HexCoord source,
                                    HexCoord destination, double amount, StoreOptions options) {
    if (!target.hasResourceTable()) target.AddResourceTable(ResourceTools::CreateResourceList());
    ResourceList& table = target.resourceTable().Amount;
    const double before = std::isnan(table[type]) ? 0 : table[type];
    double after = before + amount, stored = amount;

    if (type == GetProducedResource(target)) {
        // The limit binds only what the cell itself produces; a missing or zero limit means none.
        const double limit = target.hasResourceLimitTable() ? target.resourceLimitTable().Max[type] : 0;
        if (limit > 0 && after >= limit) {
            if (!options.forceOverLimit) after = limit;
            MarkAsFull(contexts, target);
            stored = after - before;
        } else {
            CellStateTools::RemoveCellStateFlags(target, CellStates::OutputStorageFull);
        }
    }
    // A cell that was already at its limit ends here, with the flag set but no event. The negated
    // test also stops NaN.
    if (!(std::abs(stored) > std::numeric_limits<float>::denorm_min())) return amount - stored;

    table.SetResource(type, after);
    target.ReplaceResourceTable(target.resourceTable());
    GameEventsEntity* event = contexts.gameEvents->CreateEntity();
    event->AddResourceStoredEvent(options.dontTrackForPrestige, options.forceShow, type, stored, destination);
    if (source != destination) event->AddResourceTransferEvent(stored, options.splitShow, type, source, destination);
    return amount - stored;
}

double EconomyUtils::TryStoreInCastle(Contexts& contexts, double amount, ResourceType type, HexCoord source,
                                      StoreOptions options) {
    return TryStoreInCell(contexts, *GridEntityExt::GetCastleCell(*contexts.game), type, source,
                          GridEntityExt::GetCastlePos(*contexts.game), amount, options);
}

void EconomyUtils::AddOrExtendConstruction(GameEntity& cell, const ResourceList& cost, BuildingType type, int newLevel,
                                           bool turnOnAutomation, bool turnOnCollection) {
    if (!cell.hasConstruction()) {
        // Two separate copies, so that paying off one list does not change the other.
        cell.AddConstruction(type, newLevel, cost.Copy(), cost.Copy(), {}, ResourceType::Count, turnOnAutomation,
                             turnOnCollection);
        return;
    }
    Construction& work = cell.construction();
    // Both lists grow by the same cost, so what is paid stays paid: 100 needed with 30 left and 50
    // more become 150 and 80.
    work.ResourcesNeeded.AddResources(cost);
    work.ResourcesLeft.AddResources(cost);
    // What is bought besides an upgrade does not take it back.
    work.Level = work.Type == type ? std::max(work.Level, newLevel) : newLevel;
    // Set only after the level, which is compared under the old type.
    work.Type = type;
    work.CurrentResource = ResourceType::Count;
    work.TurnOnAutomation |= turnOnAutomation;
    work.TurnOnCollection |= turnOnCollection;
    cell.ReplaceConstruction(work);
}

void EconomyUtils::GenerateTapResource(Contexts& contexts, HexCoord tile) {
    if (ContextsExt::IsFreezeSimForSaving(*contexts.appState)) return;
    const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, tile);
    if (!cell) return;
    const ResourceType type = BalanceTools::TapResourceTypeForTerrain(cell->terrain().Type);
    // The tile is the source, so the transfer event leads from there to the castle. What the
    // castle has no room for is dropped.
    if (type != ResourceType::Count) TryStoreInCastle(contexts, BalanceTools::GetTapAmount(), type, tile);
}

bool EconomyUtils::BoostProductionTime(Contexts& contexts, HexCoord tile) {
    if (ContextsExt::IsFreezeSimForSaving(*contexts.appState)) return false;
    GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, tile);
    if (!cell || !cell->hasResourceProducer() || !cell->hasTimestamp()) return false;
    const float now = GameContextExt::GetGameTime(*contexts.game);
    const Timestamp wait = cell->timestamp();
    const float offset = wait.Offset + 0.1f * cell->resourceProducer().CycleTime;
    cell->ReplaceTimestamp(wait.CreationTime, offset, wait.Time);
    // True just for the boost that carries the wait over its end. At time 100 with a wait until
    // 104, no offset and a cycle of 50, the offset becomes 5 and 104 lies below 105; another boost
    // at that moment finds the end already passed and gives false.
    return wait.Time < now + offset && wait.Time >= now + wait.Offset;
}

}  // namespace game
