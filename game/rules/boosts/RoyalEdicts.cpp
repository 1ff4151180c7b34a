// Which royal edicts the player's buildings offer, and how many of them can run at a time.

#include <algorithm>
#include <vector>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/boosts/RunningBoosts.h"
#include "game/rules/frame/System.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

const Matcher<GameEntity> kPlayerBuilding =
    GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level, GameMatcher::PlayerOwned);

std::unique_ptr<Collector<GameEntity>> ChangedBuildings(GameContext& game) {
    const auto with = [&](const Matcher<GameEntity>& automation) {
        return Trigger<GameEntity>{game.GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level,
                                                                    GameMatcher::PlayerOwned, automation)),
                                   GroupEvent::AddedOrRemoved};
    };
    return std::make_unique<Collector<GameEntity>>(
        std::vector<Trigger<GameEntity>>{{game.GetGroup(kPlayerBuilding), GroupEvent::AddedOrRemoved},
                                         with(GameMatcher::ResourceCollectorTarget),
                                         with(GameMatcher::ResourceProducerAutoStart)});
}

}  // namespace

/// Each building of the player has exactly the edicts that its type, level and automation and the castle allow. One
/// that is not allowed any more is on its way out, and one that is allowed again meanwhile is a new one.
class CreateBuildingBoostsSystem : public ReactiveSystem<GameEntity> {
public:
    explicit CreateBuildingBoostsSystem(Contexts& contexts)
        : ReactiveSystem(ChangedBuildings(*contexts.game)),
          contexts_(contexts),
          game_(*contexts.game),
          playerBuildingsGroup_(contexts.game->GetGroup(kPlayerBuilding)) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        castleLevel_ = TechStateTools::GetCastleLevel(contexts_);
        const bool areAllConcerned = std::ranges::any_of(cells, &GridEntityExt::IsCastle);
        for (GameEntity* cell : cells) {
            if (!areAllConcerned || !playerBuildingsGroup_->ContainsEntity(cell)) UpdateCell(*cell);
        }
        if (!areAllConcerned) return;
        for (GameEntity* cell : playerBuildingsGroup_->GetEntities()) UpdateCell(*cell);
    }

    void UpdateCell(GameEntity& cell) {
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        kept_.clear();
        if (playerBuildingsGroup_->ContainsEntity(&cell) && cell.building().Data != BuildingType::Settlement) {
            for (const TimedBoosts::BoostInfo& edict : TimedBoosts::FixedBoosts()) {
                if (IsEligible(edict, cell)) kept_.push_back(&EnsureEdict(edict, place));
            }
        }
        for (GameEntity* boost : game_.GetEntitiesWithGridPosition(place).GetEntities()) {
            if (IsEdict(*boost) && std::ranges::find(kept_, boost) == kept_.end()) boost->isDestroy(true);
        }
    }

    static bool IsEdict(const GameEntity& boost) {
        return boost.hasBoostId() && BoostIds::IsRoyalEdict(boost.boostId().Data);
    }

    bool IsEligible(const TimedBoosts::BoostInfo& edict, const GameEntity& cell) const {
        const BuildingType type = cell.building().Data;
        const bool isForProducer = edict.GroupId == BoostGroupId_Id::ProductionBoost1 &&
                                   BalanceTools::ProducedResource(type) != ResourceType::Count;
        return edict.Type == TimedBoosts::Type::Building &&
               (isForProducer || std::ranges::find(edict.Buildings, type) != edict.Buildings.end()) &&
               cell.level().Data >= edict.MinLevel && castleLevel_ >= edict.MinimumCastleLevelToUnlock &&
               (!edict.NeedsProdAutomation || cell.isResourceProducerAutoStart()) &&
               (!edict.NeedsTransportAutomation || cell.isResourceCollectorTarget());
    }

    GameEntity& EnsureEdict(const TimedBoosts::BoostInfo& edict, HexCoord place) {
        for (GameEntity* boost : game_.GetEntitiesWithGridPosition(place)) {
            if (boost->hasBoostId() && boost->boostId().Data == edict.Id && !boost->isDestroy()) return *boost;
        }
        GameEntity& boost = *game_.CreateEntity();
        boost.AddBoostId(edict.Id);
        boost.AddFsmData(FsmData_FsmState::Init, FsmData_FsmType::Boost);
        boost.AddGridPosition(place);
        if (edict.GroupId != BoostGroupId_Id::None) boost.AddBoostGroupId(edict.GroupId);
        return boost;
    }

    Contexts& contexts_;
    GameContext& game_;
    Group<GameEntity>* playerBuildingsGroup_;
    int castleLevel_ = 0;            // while it runs
    std::vector<GameEntity*> kept_;  // on the cell at hand
};
SYSTEM(CreateBuildingBoostsSystem)

class UpdateMaximumBuildingBoostsSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit UpdateMaximumBuildingBoostsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(kPlayerBuilding)), contexts_(contexts) {}

    void Initialize() override { contexts_.cache->ReplaceMaximumBuildingBoosts(0); }

private:
    bool Filter(GameEntity& cell) override { return GridEntityExt::IsCastle(&cell); }

    void React(std::span<GameEntity* const>) override {
        const int before = contexts_.cache->maximumBuildingBoosts().Data;
        const int now = TimedBoosts::MaxAllowedBoostsExcludingAds(contexts_);
        if (now == before) return;
        contexts_.cache->ReplaceMaximumBuildingBoosts(now);
        // The first value is no news.
        if (before > 0 && now > before) contexts_.gameEvents->CreateEntity()->isMaximumBuildingBoostsIncreased(true);
    }

    Contexts& contexts_;
};
SYSTEM(UpdateMaximumBuildingBoostsSystem)

}  // namespace game
