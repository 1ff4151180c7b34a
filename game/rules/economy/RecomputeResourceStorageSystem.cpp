/*
 * Derives what a cell consumes, how much it may hold and whether it is a home for carts from its
 * building and level, and for the first two also from its producer. The consumption rates written
 * by the conversion system are read by the storage system to size the input limits. The latter
 * does not listen for converter changes, so the conversion has to come first for new rates to
 * count in the same pass. Converter and limits are taken off again when they no longer apply,
 * while the stock itself is not removed here.
 */
#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

// Each component gets a trigger of its own, so that a change of any one is enough. A single AllOf
// matcher would leave out cells that lack one of the three, such as buildings without a producer.
std::unique_ptr<Collector<GameEntity>> CollectProducerChanges(Contexts& contexts) {
    std::vector<Trigger<GameEntity>> triggers;
    for (const auto& component : {GameMatcher::Building, GameMatcher::Level, GameMatcher::ResourceProducer}) {
        triggers.push_back({contexts.game->GetGroup(component), GroupEvent::AddedOrRemoved});
    }
    return std::make_unique<Collector<GameEntity>>(std::move(triggers));
}

}  // namespace

/// Keeps what each converter takes in. A new one stands still until its first goods arrive.
class RecomputeResourceConversionSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RecomputeResourceConversionSystem(Contexts& contexts)
        : ReactiveSystem(CollectProducerChanges(contexts)), contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            if (!IsConverter(*cell)) {
                if (cell->hasResourceConverter()) cell->RemoveResourceConverter();
                // The flag must not outlive the converter: a plain producer that follows on the
                // same cell would stand still, waiting for inputs that it does not take.
                CellStateTools::RemoveCellStateFlags(*cell, CellStates::IngressStalled);
                continue;
            }
            const ResourceList consumption = BalanceTools::ConverterConsumptionWithAllBoosts(
                contexts_, cell->building().Data, cell->level().Data, GridEntityExt::GetCellPosition(*cell));
            if (cell->hasResourceConverter()) {
                cell->resourceConverter().ConsumptionPerSecond.CopyFrom(consumption);
                // The rates are overwritten in place and the component's other list is kept.
                // IngressStalled is not set on this path, so an upgrade does not halt a converter
                // that is running.
                cell->ReplaceResourceConverter(cell->resourceConverter());
            } else {
                cell->AddResourceConverter(consumption.Copy(), ResourceTools::CreateResourceList());
                // ResourceConverterCheckEnoughResourcesAvailableSystem clears it, once a check is
                // asked for and the stock covers a whole cycle.
                CellStateTools::AddCellStateFlags(*cell, CellStates::IngressStalled);
            }
        }
    }

    // The caller reads building and level right after this test, so both must be asked for here.
    static bool IsConverter(const GameEntity& cell) {
        return cell.hasBuilding() && cell.hasLevel() && GameRules::IsBuildingOwnedByPlayerOrNeutralVillage(cell) &&
               BalanceTools::IsConverter(cell.building().Data);
    }

    Contexts& contexts_;
};
SYSTEM(RecomputeResourceConversionSystem)

/// Keeps how much each building can hold of its product and of what it takes in. Stores hold any amount.
class RecomputeResourceStorageSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RecomputeResourceStorageSystem(Contexts& contexts)
        : ReactiveSystem(CollectProducerChanges(contexts)), contexts_(contexts) {}

private:
    static constexpr float kShortestBuffer = 30;  // seconds of input

    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) Refresh(*cell);
    }

    void Refresh(GameEntity& cell) {
        const bool hasBuilding = cell.hasBuilding() && cell.hasLevel();
        // InitializeResourceTableSystem writes this mark only for cells that have a building.
        // Without this line a cell whose building is gone would still count as a store.
        if (!hasBuilding) cell.isGlobalResourceProvider(false);
        const BalanceTools::Storage storage =
            hasBuilding ? BalanceTools::BuildingStorage(contexts_, GridEntityExt::GetCellPosition(cell),
                                                        cell.building().Data, cell.level().Data)
                        : BalanceTools::Storage{};
        // A capacity of 0 stands for "no limit", not for "no room".
        const bool hasLimit = storage.Capacity > 0;
        const bool needsTable = hasLimit || (hasBuilding && GridEntityExt::IsCollectorBuilding(cell));
        if (needsTable && !cell.hasResourceTable()) cell.AddResourceTable(ResourceTools::CreateResourceList());
        if (!hasLimit) {
            // Only the limit goes; the stock table and its goods stay.
            if (cell.hasResourceLimitTable()) cell.RemoveResourceLimitTable();
            return;
        }

        if (!cell.hasResourceLimitTable()) cell.AddResourceLimitTable(ResourceTools::CreateResourceList());
        ResourceList& limits = cell.resourceLimitTable().Max;
        // Emptied first, or the limits of an earlier product or input would remain beside the new
        // ones.
        limits.Clear();
        limits.SetResource(storage.Resource, storage.Capacity);
        if (cell.hasResourceConverter() && cell.hasResourceProducer()) {
            // Inputs may be stocked for two cycles, but for no less than 30 seconds. With a cycle
            // of 10 the buffer is 30, and a rate of 0.5 gives a limit of 15; with a cycle of 40 it
            // is 80, and the limit 40.
            const float buffer = std::max(2 * cell.resourceProducer().CycleTime, kShortestBuffer);
            for (const auto& [type, rate] : cell.resourceConverter().ConsumptionPerSecond) {
                if (rate > 0) limits.SetResource(type, buffer * rate);
            }
        }
        // The list was changed in place, so the replace is what announces it.
        // ReactToResourceLimitChangeSystem then looks whether a full building has room again.
        cell.ReplaceResourceLimitTable(cell.resourceLimitTable());
    }

    Contexts& contexts_;
};
SYSTEM(RecomputeResourceStorageSystem)

/// Buildings that send carts are homes. How many carts each has is the transport's business.
class RecomputeResourceCollectorAmountSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RecomputeResourceCollectorAmountSystem(Contexts& contexts)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(std::vector<Trigger<GameEntity>>{
              {contexts.game->GetGroup(GameMatcher::Building), GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::Level), GroupEvent::AddedOrRemoved}})) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            const BuildingType type = GridEntityExt::GetBuildingType(cell);
            // These two are left as they are: a home is neither added to them nor taken from them
            // here.
            if (type == BuildingType::Academy || GameRules::IsNeutralVillageCenter(cell)) continue;
            const bool isHome =
                cell->hasBuilding() && cell->hasLevel() && type != BuildingType::Castle &&
                GameRules::IsBuildingOwnedByPlayerOrNeutralVillage(*cell) &&
                (GridEntityExt::IsCollectorBuilding(*cell) || GridEntityExt::IsResourceConverter(*cell));
            // A home that exists is not touched, so a new level does not set its value back to 0.
            if (isHome && !cell->hasResourceCollectorHome()) cell->AddResourceCollectorHome(0);
            if (!isHome && cell->hasResourceCollectorHome()) cell->RemoveResourceCollectorHome();
        }
    }
};
SYSTEM(RecomputeResourceCollectorAmountSystem)

}  // namespace game
