/*
 * Answers what things cost, whether the realm can pay, how long it would take and where products
 * can go. Costs come from the balance tables, with special cases for land and villages, and are
 * compared with one of two totals: the one kept in the view model, or one summed afresh from the
 * player's stores less what running constructions still need. Costs may name a category such as
 * Food while stores hold concrete goods, so totals are brought to a common form before they are
 * compared. ResourceType::Count stands for no resource throughout.
 */
#include "game/rules/economy/EconomyUtils.h"

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/ResourceConsumerExt.h"
#include "game/rules/economy/network/EconomyNetwork.h"

namespace game {
namespace {

// Slack for rounding in payments: 99.995 pays a price of 100, 99.98 does not.
constexpr double kTolerance = 0.01;
// The smallest positive float, so comparisons against it treat practically any real difference
// from zero as one.
constexpr double kEpsilon = std::numeric_limits<float>::denorm_min();

Group<GameEntity>* GetStockpiles(GameContext& game) {
    static const auto matcher =
        GameMatcher::AllOf(GameMatcher::GlobalResourceProvider, GameMatcher::ResourceTable, GameMatcher::PlayerOwned);
    return game.GetGroup(matcher);
}

// Expects the totals to be set in the view model; CanBuyLandAmount and ProductionTimeEstimate
// check this beforehand.
const ResourceList& Available(Contexts& contexts) {
    return contexts.viewModel->totalAvailableResources().NormalizedAmount;
}

}  // namespace

ResourceList EconomyUtils::BuildCost(const GameEntity& cell, BuildingType type, int nextLevel, int upgradeAmount,
                                     Contexts& contexts) {
    // The first level on a cell the player does not own is a land purchase, whatever type was
    // asked for, and upgradeAmount plays no part in it.
    if (nextLevel == 1 && !cell.isPlayerOwned()) {
        const bool isBlocked = GameRules::IsFreeTerrainBlockedByVillage(contexts, cell);
        // Blocked land is priced with Count in place of its own terrain. A cost attached to the
        // cell comes on top of the settlement price.
        ResourceList cost =
            BalanceTools::NextSettlementCost(contexts, isBlocked ? TerrainType::Count : cell.terrain().Type);
        if (cell.hasResourceCost()) cost.AddResources(cell.resourceCost().Amount);
        return cost;
    }
    if (nextLevel == 1 && type == BuildingType::VillageCenter) {
        const MapCampaign::Entry* map = BalanceTools::Data().GetMap(GameContextExt::GetCurrentMapId(*contexts.game));
        // The first level of a village center is free at the places the map lists for it. The
        // empty list passes the payment checks as paid.
        if (map && map->VillageId.contains(GridEntityExt::GetCellPosition(cell))) return {};
    }
    return BalanceTools::BuildCost(type, nextLevel, upgradeAmount, contexts);
}

EconomyUtils::Connector EconomyUtils::ConnectorCost(LockStates state, Contexts& contexts) {
    // Every state other than UnlockableWithBridge gets a tunnel, so the caller has to know that a
    // connector is wanted at all.
    const BuildingType type = state == LockStates::UnlockableWithBridge ? BuildingType::Bridge : BuildingType::Tunnel;
    return {type, BalanceTools::BuildCost(type, 1, 1, contexts)};
}

int EconomyUtils::DetermineNextLevel(const GameEntity& cell) {
    // A running construction takes precedence over the level component. A cell with neither starts
    // at 1.
    if (cell.hasConstruction()) return cell.construction().Level + 1;
    return cell.hasLevel() ? cell.level().Data + 1 : 1;
}

int EconomyUtils::DetermineNextLevel(const GameEntity& cell, BuildingType type) {
    // A different type than the one standing there would start over at level 1.
    return cell.hasBuilding() && cell.building().Data != type ? 1 : DetermineNextLevel(cell);
}

bool EconomyUtils::IsBuildingAllowedYesNo(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    return GameRules::IsBuildingAllowed(contexts, cell, type) == IsBuildCommandExecutable_State::Executable;
}

bool EconomyUtils::CanPayCostWithRes(const ResourceList& cost, const ResourceList& available) {
    // Each price is held against the total on its own, and an empty cost can always be paid.
    return std::all_of(cost.begin(), cost.end(),
                       [&](const ResourceList::Rse& price) { return available[price.T] + kTolerance >= price.V; });
}

float EconomyUtils::CanPayPercent(const ResourceList& cost, const ResourceList& available) {
    if (cost.IsEmpty()) return 1;
    float sum = 0;
    int count = 0;
    for (const auto& [type, amount] : cost) {
        if (!(amount > 0)) continue;
        // Each share is capped at 1, so plenty of one resource cannot make up for another. With 50
        // of 100 wood and 500 of 50 food the result is (0.5 + 1) / 2 = 0.75.
        sum += static_cast<float>(std::min(1.0, std::max(available[type] / amount, 0.0)));
        ++count;
    }
    return count > 0 ? sum / static_cast<float>(count) : 0;
}

bool EconomyUtils::CanPayFromGlobal(GameContext& game, const ResourceList& cost) {
    if (cost.IsEmpty()) return true;
    ResourceList available;
    // Sums the stores at the time of the call instead of reading the view model. Reservations have
    // to be taken off before the categories are summarized, since that step shifts amounts between
    // categories and concrete goods.
    GetTotalAvailableResources(game, available);
    ResourceTools::SummarizeVirtualInPlace(available);
    return CanPayCostWithRes(cost, available);
}

bool EconomyUtils::CanPayBuildingFromGlobalPlusSelf(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    return CanPayCostWithRes(BuildCost(cell, type, 1, 1, contexts), Available(contexts));
}

EconomyUtils::Payment EconomyUtils::CanPayUpgradeFromGlobalPlusSelf(Contexts& contexts, const GameEntity& cell) {
    const ResourceList cost = BuildCost(cell, cell.building().Data, DetermineNextLevel(cell), 1, contexts);
    // Returns a full 1 here, because within the tolerance CanPayPercent could still come out
    // slightly below it.
    if (CanPayCostWithRes(cost, Available(contexts))) return {true, 1};
    return {false, CanPayPercent(cost, Available(contexts))};
}

bool EconomyUtils::CanPayUpgradeTillNextBoostTier(Contexts& contexts, const GameEntity& cell) {
    const BuildingType type = cell.building().Data;
    const int next = DetermineNextLevel(cell), tier = LevelTierBoosts::GetNextLevelTierBoostLevel(type, next - 1);
    // The maximum integer means no further tier and must be caught before it is used as a level.
    if (tier == std::numeric_limits<int>::max()) return false;
    // Counts both ends: from level 7 with a tier at 10, next is 8 and 10 - 8 + 1 = 3 levels are
    // priced.
    return CanPayCostWithRes(BuildCost(cell, type, next, tier - next + 1, contexts), Available(contexts));
}

int EconomyUtils::CanBuyLandAmount(Contexts& contexts) {
    if (!contexts.viewModel->hasTotalAvailableResources()) return 0;
    return CanBuyLandAmount(contexts, Available(contexts)[ResourceType::Food]).amount;
}

EconomyUtils::LandPurchase EconomyUtils::CanBuyLandAmount(Contexts& contexts, double food) {
    constexpr int kMost = 1000;  // free land has no end, and cheap land hardly one
    const int existing = BalanceTools::CostRelevantSettlementAmount(contexts);
    LandPurchase purchase;
    while (purchase.amount < kMost) {
        const double price =
            BalanceTools::CoreBuildCost(BuildingType::Settlement, existing + purchase.amount)[ResourceType::Food];
        // Buys one plot after another, each priced by the number already held. With 50 food and
        // prices of 10, 20 and 40 it stops at two plots for 30, as the third would bring the sum
        // to 70. A price of zero ends the loop at once.
        if (!(price > 0) || purchase.totalFood + price > food) break;
        purchase.totalFood += price;
        ++purchase.amount;
    }
    return purchase;
}

void EconomyUtils::GetTotalAvailableResources(GameContext& game, ResourceList& out) {
    // The two steps below add to and take from whatever the list holds, so it has to start empty.
    out.Clear();
    AggregateAvailableResourcesFromGlobal(game, out);
    SubtractReservedConstructionResources(game, out);
}

void EconomyUtils::AggregateAvailableResourcesFromGlobal(GameContext& game, ResourceList& out) {
    for (const GameEntity* store : GetStockpiles(game)->GetEntities()) out.AddResources(store->resourceTable().Amount);
}

void EconomyUtils::SubtractReservedConstructionResources(GameContext& game, ResourceList& out) {
    for (const GameEntity* cell : game.GetGroup(GameMatcher::Construction)->GetEntities()) {
        out.SubtractResources(cell->construction().ResourcesLeft);
    }
    // Runs once after all reservations are off, when the final shortfall of each category is
    // known.
    AlleviateVirtualWithConcreteResources(out);
}

void EconomyUtils::AlleviateVirtualWithConcreteResources(ResourceList& resources) {
    for (const ResourceType category : {ResourceType::Food, ResourceType::Wood, ResourceType::Science}) {
        // A reservation in a category the stores hold just as concrete goods leaves that category
        // negative. The shortfall is spent from the concrete goods, and the amount returned is
        // added back: at -20 Food, a return of 20 brings it to 0.
        const double missing = -resources[category];
        if (missing > 0) resources.AddResource(category, SpendVirtualFromConcrete(missing, category, resources));
    }
}

// Adds to the list without clearing it. Collectors are left out, so the room on them does not
// count as storage.
void EconomyUtils::AggregateAvailableStorageFromGlobal(GameContext& game, ResourceList& out) {
    static const auto matcher =
        GameMatcher::AllOf(GameMatcher::ResourceLimitTable).NoneOf(GameMatcher::ResourceCollector);
    for (const GameEntity* cell : game.GetGroup(matcher)->GetEntities())
        out.AddResources(cell->resourceLimitTable().Max);
}

ResourceType EconomyUtils::GetProducedResource(const GameEntity& cell) {
    return cell.hasBuilding() ? BalanceTools::ProducedResource(cell.building().Data) : ResourceType::Count;
}

float EconomyUtils::ComputeOutputStorageFullness(const GameEntity& cell) {
    if (!cell.hasResourceTable() || !cell.hasResourceLimitTable()) return 0;
    const ResourceType product = GetProducedResource(cell);
    float fullest = 0;
    for (const auto& [type, amount] : cell.resourceTable().Amount) {
        const double limit = cell.resourceLimitTable().Max[type];
        // Skips resources without a limit, which would divide by zero. A known product is the one
        // resource that counts; otherwise the fullest of the stock decides.
        if (limit == 0 || (product != ResourceType::Count && type != product)) continue;
        fullest = std::max(fullest, static_cast<float>(amount / limit));
    }
    return fullest;
}

std::vector<ResourceType> EconomyUtils::CollectedResourcesForGovernorQuest(const GameEntity& cell) {
    if (!cell.hasResourceConsumer()) return {};
    // The consumed category picks the storage building whose collected goods are returned; any
    // other consumption gives an empty list.
    switch (ResourceConsumerExt::GetSingleConsumedResource(cell.resourceConsumer())) {
        case ResourceType::Food:
            return BalanceTools::CollectedResourceTypesForBuildingType(BuildingType::FoodStore);
        case ResourceType::Wood:
            return BalanceTools::CollectedResourceTypesForBuildingType(BuildingType::Stockpile);
        case ResourceType::Science:
            return BalanceTools::CollectedResourceTypesForBuildingType(BuildingType::Library);
        default:
            return {};
    }
}

bool EconomyUtils::CanStoreProducedResourcesMatch(const GameEntity& storage, const GameEntity& producer) {
    if (!storage.hasBuilding() || !producer.hasResourceProducer()) return false;
    const auto& collected = BalanceTools::CollectedResourceTypesForBuildingType(storage.building().Data);
    // Compares kinds of goods alone; distance, owner and free room are left to the caller.
    return std::ranges::find(collected, GetProducedResource(producer)) != collected.end();
}

const std::vector<GameEntity*>& EconomyUtils::FindClosestGlobalResourceProvider(Contexts& contexts, HexCoord position) {
    // The returned reference points to this buffer, which the next call on the same thread
    // overwrites. Copy the result to keep it longer.
    thread_local std::vector<GameEntity*> providers;
    const auto all = contexts.game->GetGroup(GameMatcher::GlobalResourceProvider)->GetEntities();
    providers.assign(all.begin(), all.end());
    // Returns all providers, nearest first, and those at equal distance keep the group's order.
    std::ranges::stable_sort(providers, DistanceComparer{position});
    return providers;
}

bool EconomyUtils::IsDifferent(const ResourceList& a, const ResourceList& b) {
    if (a.Count() != b.Count()) return true;
    // Entries are compared pair by pair, so the same amounts in a different order count as
    // different.
    return !std::equal(a.begin(), a.end(), b.begin(), [](const ResourceList::Rse& x, const ResourceList::Rse& y) {
        return x.T == y.T && !(std::abs(x.V - y.V) > kEpsilon);
    });
}

EconomyUtils::Estimate EconomyUtils::ProductionTimeEstimate(Contexts& contexts, const ResourceList& cost) {
    ResourceCollectorsContext& collectors = *contexts.resourceCollectors;
    const bool isKnown = collectors.hasResourceTransportCommitment() && contexts.game->hasTerrainEntityGrid() &&
                         contexts.viewModel->hasTotalAvailableResources();
    // -1 seconds means that the figures needed for an estimate are not there yet.
    if (!isKnown) return {-1};

    ResourceList missing = cost.Copy(), rates;
    missing.SubtractResources(Available(contexts));
    if (collectors.hasTotalTransportByType()) rates.CopyFrom(collectors.totalTransportByType().Current);
    ResourceTools::SummarizeVirtualInPlace(rates);

    Estimate estimate;
    int count = 0;
    for (const auto& [type, amount] : missing) {
        if (!(amount > 0)) continue;
        // Something is missing and nothing of it is arriving, so no finite time exists and NaN is
        // returned.
        if (!(rates[type] > kEpsilon)) return {std::numeric_limits<double>::quiet_NaN(), estimate.slowest};
        const double seconds = amount / rates[type];
        ++count;
        // Resources arrive side by side, so the longest wait counts, not the sum: 100 wood at 2
        // per second and 90 food at 3 give 50 seconds, with wood as the slowest.
        if (seconds > estimate.seconds) estimate = {seconds, type};
    }
    // A slowest resource is named just when at least two are missing.
    if (count <= 1) estimate.slowest = ResourceType::Count;
    return estimate;
}

double EconomyUtils::GetResourceSurplusPerSecond(const GameEntity& cell, Contexts& contexts, ResourceType category) {
    const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNode(cell, contexts);
    return node ? node->GetSurplusForResourceCategory(category) : 0;
}

double EconomyUtils::GetResourcePayTimeleftSeconds(const ResourceList& cost, const ResourceList& paid,
                                                   double gainPerSecond, ResourceType type) {
    // Without any gain the rest is never paid, and the division below would have a zero divisor.
    if (gainPerSecond == 0) return std::numeric_limits<double>::infinity();
    ResourceList missing = cost.Copy();
    missing.SubtractResources(paid);
    ResourceTools::SummarizeVirtualInPlace(missing);
    // With 100 due, 40 paid and a gain of 3 per second, 20 seconds remain. An overpaid resource
    // gives 0 instead of a negative time.
    return std::max(missing[type] / gainPerSecond, 0.0);
}

}  // namespace game
