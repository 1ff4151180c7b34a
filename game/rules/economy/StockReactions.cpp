// What follows from a changed stock.

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

/// A building that was full goes on as soon as there is room for its product.
void CheckIfOutputStorageStillFull(GameEntity& cell) {
    // Fullness needs both tables. If one is missing, the flag stays as it is.
    if (!cell.hasResourceLimitTable() || !cell.hasResourceTable()) return;
    const ResourceType product = EconomyUtils::GetProducedResource(cell);
    const double stock = cell.resourceTable().Amount[product];
    // The first test matters when the limit is 0: an empty building would otherwise pass as full,
    // since 0 >= 0. With a limit of 50, a stock of 50 is full and one of 49.9 is not.
    const bool isFull = stock > 0 && stock >= cell.resourceLimitTable().Max[product];
    // This only ever clears the flag and does not set it. The changed CellState then lets
    // ResourceProducerStorageNoLongerFullSystem begin a new cycle, if the inputs are not stalled
    // as well.
    if (!isFull) CellStateTools::RemoveCellStateFlags(cell, CellStates::OutputStorageFull);
}

// Room appears in two ways, when goods leave or when the limit grows. The two systems below differ
// only in the component they listen to and share the rest.
class RoomChecker : public ReactiveSystem<GameEntity> {
protected:
    using ReactiveSystem::ReactiveSystem;

private:
    // Removal events are collected too, so an entity may already be gone when its turn comes.
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }
    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) CheckIfOutputStorageStillFull(*cell);
    }
};

}  // namespace

class ReactToResourceAmountChangeSystem : public RoomChecker {
public:
    explicit ReactToResourceAmountChangeSystem(Contexts& contexts)
        : RoomChecker(contexts.game->CreateCollector(GameMatcher::ResourceTable, GroupEvent::AddedOrRemoved)) {}
};
SYSTEM(ReactToResourceAmountChangeSystem)

class ReactToResourceLimitChangeSystem : public RoomChecker {
public:
    explicit ReactToResourceLimitChangeSystem(Contexts& contexts)
        : RoomChecker(contexts.game->CreateCollector(GameMatcher::ResourceLimitTable, GroupEvent::AddedOrRemoved)) {}
};
SYSTEM(ReactToResourceLimitChangeSystem)

/// Goods that were made for a cell by others come into its stock.
class StoreGeneratedResourcesSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit StoreGeneratedResourcesSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ResourceGeneratedEvent)),
          contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.hasResourceGeneratedEvent(); }
    void React(std::span<GameEventsEntity* const> events) override {
        for (const GameEventsEntity* entity : events) {
            // A copy and not a reference, so that the values stay good whatever storing does to
            // the events.
            const ResourceGeneratedEvent event = entity->resourceGeneratedEvent();
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, event.Position);
            // Goods for a place without a cell are dropped.
            if (!cell) continue;
            // Source and destination are the same cell. The answer, which is the part that did not
            // fit, is not used, so what exceeds the limit of the building's own product is not
            // kept for later.
            EconomyUtils::TryStoreInCell(contexts_, *cell, event.Type, event.Position, event.Position, event.Amount);
        }
    }

    Contexts& contexts_;
};
SYSTEM(StoreGeneratedResourcesSystem)

/// Old saves hold buildings whose consumption had stalled. The mark goes with the consumer.
class ResourceConsumerSystem : public ICleanupSystem {
public:
    // The group leaves out cells that still have a consumer, so their mark stays until the
    // consumer goes.
    explicit ResourceConsumerSystem(Contexts& contexts)
        : stalled_(contexts.game->GetGroup(
              GameMatcher::AllOf(GameMatcher::ResourceConsumptionStalled).NoneOf(GameMatcher::ResourceConsumer))) {}

    void Cleanup() override {
        if (stalled_->count() == 0) return;
        for (GameEntity* cell : stalled_->GetEntities()) cell->RemoveResourceConsumptionStalled();
    }

private:
    Group<GameEntity>* stalled_;
};
SYSTEM(ResourceConsumerSystem)

/// Counts what reaches the player's stores in this run: the prestige of a reset comes from it.
class TrackTotalAmountCollectedInRunSystem : public ReactiveSystem<GameEventsEntity>, public IInitializeSystem {
public:
    explicit TrackTotalAmountCollectedInRunSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ResourceStoredEvent)),
          contexts_(contexts) {}

    void Initialize() override {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        // A total that is already there is kept and counted on. React reads it without asking, so
        // it must exist before the first event.
        if (!meta.hasTotalResourcesCollectedInRun())
            meta.SetTotalResourcesCollectedInRun(ResourceTools::CreateResourceList());
    }

private:
    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasResourceStoredEvent(); }

    void React(std::span<GameEventsEntity* const> events) override {
        // A reference into the game state: the total grows in place and is not replaced, so this
        // code raises no change event for it.
        ResourceList& total = contexts_.gameMetaState->totalResourcesCollectedInRun().Amount;
        for (const GameEventsEntity* entity : events) {
            const ResourceStoredEvent& event = entity->resourceStoredEvent();
            if (!event.DontTrackForPrestige && Counts(event.Position)) total.AddResource(event.Type, event.Amount);
        }
        // Brings the category sums in line with the goods just added. Once after the loop is
        // enough, as nothing in the loop reads the total.
        ResourceTools::SummarizeVirtualInPlace(total);
    }

    bool Counts(HexCoord place) const {
        using enum BuildingType;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
        // The cell may be null here. The code counts on Count as the answer for it, because the
        // test against Count below comes before the first use of the pointer.
        const BuildingType type = GridEntityExt::GetBuildingType(cell);
        // A village center counts whoever owns it. Anything else must belong to the player and be
        // a marked store, a university or an academy; goods that a farm puts into its own stock,
        // for example, add nothing until they are brought to such a place.
        if (type == VillageCenter) return true;
        return type != Count && cell->isPlayerOwned() &&
               (cell->isGlobalResourceProvider() || type == University || type == Academy);
    }

    Contexts& contexts_;
};
SYSTEM(TrackTotalAmountCollectedInRunSystem)

}  // namespace game
