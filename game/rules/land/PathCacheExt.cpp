#include "game/rules/land/PathCacheExt.h"

#include "game/entities/CacheContext.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

void IncreaseCacheVersion(CacheContext& cache) {
    cache.ReplacePathCacheVersion(cache.hasPathCacheVersion() ? cache.pathCacheVersion().Version + 1 : 1);
}

PathCache& EnsurePathCache(CacheContext& cache) {
    if (!cache.hasPathCache()) {
        cache.SetPathCache({});
        IncreaseCacheVersion(cache);
    }
    return cache.pathCache();
}

PathFinder& EnsurePathFinder(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    if (!cache.hasPathFinderData()) cache.SetPathFinderData(std::make_shared<PathFinder>(*contexts.game));
    return *cache.pathFinderData().Finder;
}

}  // namespace

HexPath PathCacheExt::GetPath(Contexts& contexts, HexCoord start, HexCoord end,
                              const PathBlacklistAndOptions& options) {
    auto& paths = EnsurePathCache(*contexts.cache).Data[{start, options}];
    if (const HexPath* known = paths.Find(end)) return *known;
    return paths[end] = EnsurePathFinder(contexts).Find(start, end, options);
}

void PathCacheExt::ClearPathCache(CacheContext& cache) {
    for (auto& [key, paths] : EnsurePathCache(cache).Data) paths.clear();
    IncreaseCacheVersion(cache);
}

/// Forgets all paths as soon as land changes hands, or what lets ways pass or lengthens them.
class InvalidatePathCacheSystem : public IInitializeSystem {
public:
    explicit InvalidatePathCacheSystem(Contexts& contexts) : game_(*contexts.game), cache_(*contexts.cache) {}

    void Initialize() override {
        if (!listening_.empty()) return;

        const auto forget = [this](GameEntity&, int, void*) { PathCacheExt::ClearPathCache(cache_); };
        Listen(GameMatcher::PlayerOwned, forget);
        Listen(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Building),
               [forget](GameEntity& cell, int index, void* component) {
                   if (index != GameComponentsLookup::Building) return;
                   const BuildingType type = static_cast<const Building*>(component)->Data;
                   if (BuildingTypeTools::IsLandConnector(type) || type == BuildingType::TradingPost)
                       forget(cell, index, component);
               });

        // Ways may cross village tiles that nobody owns.
        villageTiles_.UpdateGroupObservation(
            game_.GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::CellState)));
        listening_.push_back(villageTiles_.OnChanged.Subscribe([this](GameEntity& cell, const CellState*) {
            if (!cell.isPlayerOwned()) PathCacheExt::ClearPathCache(cache_);
        }));
    }

private:
    void Listen(const Matcher<GameEntity>& matcher, const Group<GameEntity>::Listener& listener) {
        listening_.push_back(game_.GetGroup(matcher)->Listen(GroupEvent::AddedOrRemoved, listener));
    }

    GameContext& game_;
    CacheContext& cache_;
    CellStateChangeGroupObserver villageTiles_{CellStates::AffectedByVillage};
    std::vector<engine::Subscription> listening_;
};
SYSTEM(InvalidatePathCacheSystem)

/// Paths and nearest villages of one map mean nothing on the next.
class RestartPathfinderAndVillageCacheSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit RestartPathfinderAndVillageCacheSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::TerrainEntityGrid)), cache_(*contexts.cache) {}

    void Initialize() override { Restart(); }

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override { Restart(); }

    void Restart() {
        PathCacheExt::ClearPathCache(cache_);
        if (cache_.hasVillageToolsCache()) cache_.villageToolsCache().ClosestVillageCenter.clear();
    }

    CacheContext& cache_;
};
SYSTEM(RestartPathfinderAndVillageCacheSystem)

}  // namespace game
