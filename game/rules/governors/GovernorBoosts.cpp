#include "game/rules/governors/GovernorBoosts.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

CastleGovernorEffectTier GovernorTools::GetCastleGovEffect(Contexts& contexts, HexCoord position) {
    using enum CastleGovernorEffectTier;
    const VillageToolsCache& cache = VillageToolsCacheExt::GetCache(contexts);
    if (cache.CastlePartialCollectionRange.contains(position)) return Partial;
    if (cache.CastleFullCollectionRange.contains(position)) return Full;
    if (!cache.NeutralVillageCollectionRadius.contains(position)) return None;

    const GameEntity* const castle = GridEntityExt::GetCastleCell(*contexts.game);
    const GameEntity* const cell = GridEntityExt::GetGridEntitySafe(*contexts.game, position);
    if (!castle || !cell) return None;
    for (int slot = 0; const GameMetaStateEntity* governor = GetDeployedGovernor(contexts, *castle, slot); ++slot) {
        const bool wouldReach = std::ranges::any_of(governor->governorTraits().Roll, [&](const auto& roll) {
            const GovernorTrait* const trait = BalanceTools::Data().GovernorTraits.Find(roll.first);
            return trait && CheckTraitFilters(*trait, *cell);
        });
        if (wouldReach) return Blocked;
    }
    return None;
}

bool GovernorTools::CheckTraitFilters(const GovernorTrait& trait, const GameEntity& cell) {
    const auto isFor = [](const auto& filter, auto value) {
        return filter.empty() || std::ranges::find(filter, value) != filter.end();
    };
    return isFor(trait.TerrainFilter, cell.terrain().Type) &&
           isFor(trait.BuildingFilter, BuildingTypeTools::RemapBuildingVariants(GridEntityExt::GetBuildingType(&cell)));
}

// What else the boosts depend on. They are made anew when a governor at home seems to have changed.

namespace {

/// Everybody who watches the governor looks again. Answers false when nobody is there.
bool TouchGovernorAt(Contexts& contexts, HexCoord place) {
    GameMetaStateEntity* const governor = GovernorTools::GetGovernorAt(contexts, place);
    if (governor) governor->ReplaceLevel(governor->level());
    return governor;
}

}  // namespace

/// The level of a castle or village centre says how much its governors can do.
class TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem : public ReactiveSystem<GameEntity> {
public:
    explicit TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building, GameMatcher::Level))),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }
    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            if (TouchGovernorAt(contexts_, GridEntityExt::GetCellPosition(*cell))) return;
        }
    }

    Contexts& contexts_;
};
SYSTEM(TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem)

/// The castle's governors reach every building that hangs together with it.
class TriggerGovernorBoostRecreationOnBuildingChangeSystem : public ReactiveSystem<GameEntity> {
public:
    explicit TriggerGovernorBoostRecreationOnBuildingChangeSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building), GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override {
        if (GridEntityExt::GetCastleCell(*contexts_.game))
            TouchGovernorAt(contexts_, GridEntityExt::GetCastlePos(*contexts_.game));
    }

    Contexts& contexts_;
};
SYSTEM(TriggerGovernorBoostRecreationOnBuildingChangeSystem)

/// Another building may be no home for those who were there.
class ValidateGovernorDeploymentOnBuildingChange : public ReactiveSystem<GameEntity> {
public:
    explicit ValidateGovernorDeploymentOnBuildingChange(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::Building)), meta_(*contexts.gameMetaState) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && cell.hasBuilding(); }
    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            const auto& here = meta_.GetEntitiesWithGridPosition(GridEntityExt::GetCellPosition(*cell));
            if (here.empty()) continue;
            for (GameMetaStateEntity* governor : here.GetEntities()) {
                if (governor->hasGovernorTraits()) governor->ReplaceGridPosition(governor->gridPosition());
            }
        }
    }

    GameMetaStateContext& meta_;
};
SYSTEM(ValidateGovernorDeploymentOnBuildingChange)

}  // namespace game
