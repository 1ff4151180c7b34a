/*
 * Keeps a table of free tiles per terrain in the cache context. Initialize fills it once, and a
 * change of the research level that passes the filter makes Update build the whole table anew and
 * replace the old one.
 */
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

/// How many tiles of each terrain research gives for free.
class UpdateFreeLandCacheSystem : public ReactiveSystem<GameMetaStateEntity>, public IInitializeSystem {
public:
    explicit UpdateFreeLandCacheSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::Level)), contexts_(contexts) {}

    void Initialize() override { Update(); }

private:
    bool Filter(GameMetaStateEntity& research) override { return research.hasTechStateInfo(); }
    void React(std::span<GameMetaStateEntity* const>) override { Update(); }

    void Update() {
        using enum TerrainType;
        OrderedMap<TerrainType, int> free;
        for (const TerrainType terrain : {Grassland, Forest, Mountain, Swamp, Water}) {
            free[terrain] = TechStateTools::GetFreeLand(contexts_, terrain);
        }
        // Research gives none of these, but an explicit zero means that readers find an entry for
        // them as well.
        for (const TerrainType terrain : {Desert, Count, Ocean, Void}) free[terrain] = 0;
        contexts_.cache->ReplaceFreelandCache(std::move(free));
    }

    Contexts& contexts_;
};
SYSTEM(UpdateFreeLandCacheSystem)

}  // namespace game
