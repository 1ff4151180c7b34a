/*
 * Works out production rates and cycle time for building cells and keeps them in ResourceProducer,
 * from which the waits and batches are reckoned. Changes arrive by three ways: a cell's building
 * or level, a boost entity that comes, moves or goes, and the global boosts, whose handler marks
 * the current producers dirty. React finds the cells concerned, GetProduction decides whether they
 * make anything, and Refresh writes or removes the component. Places of boosters are remembered
 * because an entity that has lost its position can no longer tell which cell to refresh.
 */
#include <unordered_map>

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/frame/System.h"

namespace game {

/// Keeps what each building makes, with all boosts. A boost on a cell is an entity of its own: when it has gone, the
/// cell that it stood on is refreshed once more.
class RecomputeResourceProductionSystem : public ReactiveSystem<GameEntity>,
                                          public IInitializeSystem,
                                          public ITearDownSystem {
public:
    explicit RecomputeResourceProductionSystem(Contexts& contexts)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(std::vector<Trigger<GameEntity>>{
              {contexts.game->GetGroup(GameMatcher::Building), GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::Level), GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::BoostId, GameMatcher::GridPosition,
                                                          GameMatcher::ProductionBoost, GameMatcher::BoostActive)),
               GroupEvent::AddedOrRemoved}})),
          contexts_(contexts) {}

    void Initialize() override {
        Group<CacheEntity>* boosts = contexts_.cache->GetGroup(CacheMatcher::AggregatedGlobalProductionBoosts);
        boostsChanged_ = boosts->OnEntityAdded.Subscribe([this](auto&&...) {
            for (GameEntity* cell : contexts_.game->GetGroup(GameMatcher::ResourceProducer)->GetEntities())
                MarkDirty(*cell);
        });
    }
    void TearDown() override {
        // The handler holds a pointer to this system, so the subscription must end before the
        // system does. The map is emptied because its keys are plain pointers to entities.
        boostsChanged_.End();
        watchedBoosters_.clear();
    }

private:
    // Nothing may be sorted out here: a boost entity that has lost its components must still reach
    // React, which looks up its last cell.
    bool Filter(GameEntity&) override { return true; }

    void React(std::span<GameEntity* const> entities) override {
        for (GameEntity* entity : entities) {
            // The old place comes first, the present one below: a booster that moves from one cell
            // to another refreshes both. The entry is erased at once, so a booster that has gone
            // leaves none behind.
            if (const auto watched = watchedBoosters_.find(entity); watched != watchedBoosters_.end()) {
                const HexCoord place = watched->second;
                watchedBoosters_.erase(watched);
                if (GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place)) Refresh(*cell);
            }
            if (entity->hasBoostId() && entity->hasGridPosition()) {
                const HexCoord place = entity->gridPosition().Data;
                GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
                if (!cell) continue;
                watchedBoosters_[entity] = place;
                Refresh(*cell);
            } else if (entity->isEnabled()) {
                // What is not a placed booster is treated as a cell. Without building or level
                // GetProduction answers an empty list, so other entities do no harm here.
                Refresh(*entity);
            }
        }
    }

    ResourceList GetProduction(const GameEntity& cell) {
        if (!cell.hasBuilding() || !cell.hasLevel()) return {};
        const BuildingType type = cell.building().Data;
        const bool makesGoods =
            type != BuildingType::Settlement && BalanceTools::ProducedResource(type) != ResourceType::Count &&
            GameRules::IsBuildingOwnedByPlayerOrNeutralVillage(cell) && !GridEntityExt::IsLandConnector(cell);
        if (!makesGoods) return {};
        return BalanceTools::BuildingProductionWithAllBoosts(contexts_, type, cell.level().Data,
                                                             GridEntityExt::GetCellPosition(cell));
    }

    void Refresh(GameEntity& cell) {
        const ResourceList production = GetProduction(cell);
        // Put as a negation so that NaN, too, ends in removal and not in a producer.
        if (!(production.MaxVal().V > 0)) {
            if (cell.hasResourceProducer()) cell.RemoveResourceProducer();
            return;
        }
        // Must be read before the component is written: `producer` below refers to the same
        // object, and the old length would be lost.
        const float before = cell.hasResourceProducer() ? cell.resourceProducer().CycleTime : 0;
        const float cycle = BalanceTools::BuildingProductionTime(cell.building().Data, cell.level().Data);
        if (cell.hasResourceProducer()) {
            ResourceProducer& producer = cell.resourceProducer();
            producer.AmountPerSecond.CopyFrom(production);
            producer.CycleTime = cycle;
            // Writing through the reference tells nobody. Replacing the component with itself
            // raises the event that the conversion and storage systems collect.
            cell.ReplaceResourceProducer(producer);
        } else {
            cell.AddResourceProducer(production.Copy(), cycle);
        }
        // A shorter cycle takes effect at once. From 20 to 15 seconds the running wait is dropped,
        // and its removal makes ResourceProducerGenerateResourcesSystem produce a batch and wait
        // 15 from then on, unless the building stands still. An equal or longer cycle lets the old
        // wait run out, and a new producer, with 0 before, is left to its first wait.
        const bool startsAnew = before > cycle && cell.isWaiting() && cell.hasTimestamp() &&
                                contexts_.game->hasCurrentTime() && cell.isResourceProducerAutoStart();
        if (startsAnew) {
            cell.RemoveTimestamp();
            cell.isWaiting(false);
        }
        if (!cell.hasResourceTable()) cell.AddResourceTable(ResourceTools::CreateResourceList());
    }

    Contexts& contexts_;
    engine::Subscription boostsChanged_;
    std::unordered_map<const GameEntity*, HexCoord> watchedBoosters_;  // with the cells they were last seen on
};
SYSTEM(RecomputeResourceProductionSystem)

}  // namespace game
