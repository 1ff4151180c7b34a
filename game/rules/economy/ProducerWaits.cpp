// When a building begins a cycle of production, and when it stands still. Between two cycles it waits; its batch is
// made when the wait has ended (ResourceProducerGenerateResourcesSystem).

#include "engine/base/Random.h"
#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/PrestigeExtension.h"

namespace game {
namespace {

// One of the two is enough to stop a building: no room for its product, or inputs that ran short.
constexpr CellStates kStandstill = CellStates::OutputStorageFull | CellStates::IngressStalled;

bool StandsStill(const GameEntity& cell) { return CellStateTools::HasOneOfCellStateFlags(cell, kStandstill); }

}  // namespace

/// Converters work by themselves from the start, all others once the player has come far enough.
class AutoStartResourceProductionSystem : public ReactiveSystem<GameEntity> {
public:
    explicit AutoStartResourceProductionSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Terrain))),
          contexts_(contexts) {}

private:
    static constexpr double kPrestigeForAll = 250;

    bool Filter(GameEntity& cell) override { return cell.hasBuilding(); }

    void React(std::span<GameEntity* const> cells) override {
        // Read once for the whole batch of cells; exactly 250 is already enough.
        const bool forAll = PrestigeExtension::GetCurrentPrestige(*contexts_.gameMetaState) >= kPrestigeForAll;
        for (GameEntity* cell : cells) {
            const BuildingType type = cell->building().Data;
            const bool isProducer = BalanceTools::ProducedResource(type) != ResourceType::Count;
            // At a prestige of 249 a plain producer is passed over and a converter is not; at 250
            // both are marked. A cell that is passed over keeps the marks it had, since nothing is
            // cleared here.
            if (!BalanceTools::IsConverter(type) && !(isProducer && forAll)) continue;
            // ResourceProducerAddedSystem gives a first wait only to cells with this mark, and
            // MakeBatch asks for it before it sets the next one.
            cell->isResourceProducerAutoStart(true);
            cell->isResourceCollectorTarget(true);
        }
    }

    Contexts& contexts_;
};
SYSTEM(AutoStartResourceProductionSystem)

/// The first wait has a random length, so that buildings which start together do not stay in step.
class ResourceProducerAddedSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ResourceProducerAddedSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::ResourceProducerAutoStart))),
          game_(*contexts.game) {}

private:
    bool Filter(GameEntity& cell) override {
        // A cell that already waits keeps its running cycle. One that stands still gets its wait
        // from ResourceProducerStorageNoLongerFullSystem, once its flags have gone.
        return !cell.isWaiting() && cell.hasResourceProducer() && !StandsStill(cell);
    }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            // With a CycleTime of 10 and a part of 0.3 the first batch comes after 3 seconds. It
            // is still worth a whole cycle, because MakeBatch reckons with CycleTime and not with
            // the time really waited.
            const float part = engine::Random::Main().Between(0, 1);
            GridEntityExt::AddWaitWithTimestamp(*cell, game_, cell->resourceProducer().CycleTime * part);
        }
    }

    GameContext& game_;
};
SYSTEM(ResourceProducerAddedSystem)

/// A building that has room and goods again begins a whole cycle.
class ResourceProducerStorageNoLongerFullSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ResourceProducerStorageNoLongerFullSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::CellState, GroupEvent::AddedOrRemoved)),
          game_(*contexts.game) {}

private:
    bool Filter(GameEntity& cell) override { return cell.hasResourceProducer() && !cell.isWaiting(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            // Changes of other flags arrive here too, and a full converter may also lack goods:
            // with one standstill flag cleared and the other still set it must not start.
            if (StandsStill(*cell)) continue;
            GridEntityExt::AddWaitWithTimestamp(*cell, game_, cell->resourceProducer().CycleTime);
        }
    }

    GameContext& game_;
};
SYSTEM(ResourceProducerStorageNoLongerFullSystem)

/// A full store or missing goods end the cycle without a batch.
class ResourceProducerStorageFilledOrInboxEmptySystem : public ReactiveSystem<GameEntity> {
public:
    explicit ResourceProducerStorageFilledOrInboxEmptySystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::CellState)) {}

private:
    bool Filter(GameEntity& cell) override {
        // Cells without a running wait have nothing to end, so a flag set between two cycles
        // passes by here.
        return cell.hasResourceProducer() && cell.isWaiting() && StandsStill(cell);
    }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            // Taking the wait away also wakes ResourceProducerGenerateResourcesSystem. It makes no
            // batch as long as it finds the standstill flag set, so the flag must stay until then.
            cell->isWaiting(false);
            if (cell->hasTimestamp()) cell->RemoveTimestamp();
        }
    }
};
SYSTEM(ResourceProducerStorageFilledOrInboxEmptySystem)

/// Production goes on after the building was worked on.
class ResourceProducerRetriggerOnConstructionFinishedSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ResourceProducerRetriggerOnConstructionFinishedSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::Construction,
                                 GameMatcher::ResourceProducerAutoStart),
              GroupEvent::Removed)),
          game_(*contexts.game) {}

private:
    // A cell leaves the group when any one of the three components goes, not just the
    // construction. The filter therefore asks whether the construction is what has gone and the
    // other two are still there.
    bool Filter(GameEntity& cell) override {
        return cell.hasResourceProducer() && !cell.isWaiting() && cell.isResourceProducerAutoStart() &&
               !cell.hasConstruction();
    }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            // Unlike a restart after a standstill, this wait takes the overshoot into account, in
            // the same way as the wait between two batches.
            GridEntityExt::AddWaitWithTimestampHandleOvershoot(*cell, game_, cell->resourceProducer().CycleTime);
        }
    }

    GameContext& game_;
};
SYSTEM(ResourceProducerRetriggerOnConstructionFinishedSystem)

/// A converter that got goods begins again once they last for a cycle.
class ResourceConverterCheckEnoughResourcesAvailableSystem : public IExecuteSystem {
public:
    explicit ResourceConverterCheckEnoughResourcesAvailableSystem(Contexts& contexts)
        : converters_(contexts.game->GetGroup(
              GameMatcher::AllOf(GameMatcher::ResourceConverter, GameMatcher::ResourceProducer, GameMatcher::CellState,
                                 GameMatcher::Building, GameMatcher::Level, GameMatcher::Position))) {}

    void Execute() override {
        for (GameEntity* cell : converters_->GetEntities()) {
            // Both flags are needed: the first says that the converter stands still, the second
            // asks for another look at its stock. This keeps the costlier comparison below from
            // running for each converter in each frame.
            constexpr CellStates kAsked = CellStates::IngressStalled | CellStates::ReCheckIngress;
            if (!cell->hasResourceTable() || !CellStateTools::HasAllCellStateFlags(*cell, kAsked)) continue;
            // One list serves all converters and is overwritten for each. At 0.5 per second and a
            // CycleTime of 20 the stock must hold 10 of that input.
            need_.CopyFrom(cell->resourceConverter().ConsumptionPerSecond);
            need_.Multiply(cell->resourceProducer().CycleTime);
            const bool isEnough = EconomyUtils::CanPayCostWithRes(need_, cell->resourceTable().Amount);
            // With enough goods both flags go, and the changed CellState lets
            // ResourceProducerStorageNoLongerFullSystem begin a cycle. Otherwise only the request
            // goes: the converter stays stalled and is not looked at again until ReCheckIngress is
            // set anew.
            CellStateTools::RemoveCellStateFlags(*cell, isEnough ? kAsked : CellStates::ReCheckIngress);
        }
    }

private:
    Group<GameEntity>* converters_;
    ResourceList need_;
};
SYSTEM(ResourceConverterCheckEnoughResourcesAvailableSystem)

}  // namespace game
