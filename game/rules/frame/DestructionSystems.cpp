// Entities that must go keep their components until the end of the frame, so that all systems see them whole.

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/rules/frame/System.h"

namespace game {

// Collects entities marked with Destroy in a schedule in the cache context.
// PerformScheduledDestructionsSystem reacts to that schedule and does the destroying.
class ScheduleEntyForDestructionSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit ScheduleEntyForDestructionSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::Destroy)), cache_(*contexts.cache) {}

    // React reads the schedule without asking whether there is one, so it has to exist from the
    // start.
    void Initialize() override { cache_.ReplaceDestructionSchedule({}); }

private:
    // Leaves out an entity that has been destroyed or has lost its mark since it was collected.
    bool Filter(GameEntity& entity) override { return entity.isEnabled() && entity.isDestroy(); }

    void React(std::span<GameEntity* const> entities) override {
        DestructionSchedule& schedule = cache_.destructionSchedule();
        for (GameEntity* entity : entities) schedule.Data.insert(entity);
        // The data was already changed in place. Replacing the component is what makes the other
        // system's collector notice.
        cache_.ReplaceDestructionSchedule(schedule);
    }

    CacheContext& cache_;
};
SYSTEM(ScheduleEntyForDestructionSystem)

class PerformScheduledDestructionsSystem : public ReactiveSystem<CacheEntity> {
public:
    explicit PerformScheduledDestructionsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.cache->CreateCollector(CacheMatcher::DestructionSchedule)), game_(*contexts.game) {}

private:
    bool Filter(CacheEntity& entity) override { return entity.isEnabled() && entity.hasDestructionSchedule(); }

    void React(std::span<CacheEntity* const> entities) override {
        for (CacheEntity* entity : entities) {
            auto& schedule = entity->destructionSchedule().Data;
            for (const auto& doomed : schedule) {
                // The reference is empty if something else has destroyed the entity meanwhile, so
                // none is destroyed twice.
                if (GameEntity* stillThere = doomed.Get()) game_.DestroyEntity(stillThere);
            }
            // Emptied in place, without a replace, so that this system does not trigger itself.
            schedule.clear();
        }
    }

    GameContext& game_;
};
SYSTEM(PerformScheduledDestructionsSystem)

}  // namespace game
