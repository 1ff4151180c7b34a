/*
 * Counts the player's tiles by terrain on demand and keeps the result until the land changes. An
 * empty table means that it must be counted: the observer stored beside it only clears it, and the
 * next call of GetUsedLandCacheWithData fills it again. Several changes between two calls
 * therefore cost one count.
 */
#include "game/rules/land/UsedLandCache.h"

#include "game/entities/CacheContext.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"

namespace game {

namespace {

constexpr auto kOwned = GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::PlayerOwned);
constexpr auto kOwnedWithState =
    GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::PlayerOwned, GameMatcher::CellState);
// Leaves out owned land, so a tile that is both owned and under construction is counted once,
// under kOwned.
constexpr auto kBeingClaimed =
    GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Construction).NoneOf(GameMatcher::PlayerOwned);

/// Lets the land be counted again after every change of it. Lives with the cache.
class LandObserver : public CellStateChangeGroupObserver {
public:
    explicit LandObserver(Contexts& contexts) : CellStateChangeGroupObserver(CellStates::AffectedByVillage) {
        CacheContext& cache = *contexts.cache;
        const auto countAgain = [&cache](auto&&...) {
            // The observer is built before the cache component is set, so there may be nothing to
            // clear yet.
            if (cache.hasUsedlandCache()) cache.usedlandCache().Data.clear();
        };
        UpdateGroupObservation(contexts.game->GetGroup(kOwnedWithState));
        listening_.push_back(OnChanged.Subscribe(countAgain));
        for (const auto& matcher : {kOwned, kBeingClaimed}) {
            listening_.push_back(contexts.game->GetGroup(matcher)->Listen(GroupEvent::AddedOrRemoved, countAgain));
        }
    }

private:
    std::vector<engine::Subscription> listening_;
};

}  // namespace

const OrderedMap<TerrainType, int>& UsedLandCacheExt::GetUsedLandCacheWithData(Contexts& contexts) {
    CacheContext& cache = *contexts.cache;
    if (!cache.hasUsedlandCache()) cache.SetUsedlandCache({}, std::make_shared<LandObserver>(contexts));
    OrderedMap<TerrainType, int>& land = cache.usedlandCache().Data;
    if (!land.empty()) return land;

    // The zeros also keep the table from being empty when no land is used, which would cause a new
    // count at each call.
    for (const auto& [terrain, name] : EnumNames<TerrainType>::entries) land[terrain] = 0;
    for (const auto& matcher : {kOwned, kBeingClaimed}) {
        for (const GameEntity* cell : contexts.game->GetGroup(matcher)->GetEntities()) {
            const bool isVillage = CellStateTools::HasAllCellStateFlags(*cell, CellStates::AffectedByVillage);
            if (!isVillage) ++land[cell->terrain().Type];
        }
    }
    return land;
}

int UsedLandCacheExt::GetUsedLandExceptVillage(Contexts& contexts, TerrainType terrain) {
    return GetUsedLandCacheWithData(contexts).ValueOr(terrain, 0);
}

}  // namespace game
