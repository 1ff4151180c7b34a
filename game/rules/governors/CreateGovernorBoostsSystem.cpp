#include <algorithm>
#include <optional>

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorBoosts.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

/// What governors of one home bring a cell: the sum over their traits, 0 for none. The buildings are those of the first
/// trait that counts.
struct CellBoost {
    double production = 0, carts = 0;
    const std::vector<BuildingType>*productionFor = nullptr, *cartsFor = nullptr;
};
using Effect = GovernorTrait::EffectType;
using BoostsByCell = OrderedMap<HexCoord, CellBoost>;

/// A trait with the power that it has at its governor's home.
struct Power {
    const GovernorTrait* trait;
    float full, reduced;
};

/// Adds those of the governor's traits that do something for buildings.
void AddPowers(const GameMetaStateEntity& governor, const GameEntity& home, std::vector<Power>& powers) {
    const BalanceData& data = BalanceTools::Data();
    const auto& ofHome =
        GridEntityExt::IsCastle(&home) ? data.CastleGovernorPowerMultiplier : data.VillageGovernorPowerMultiplier;
    const float scale = AtLevel(ofHome, home.hasLevel() ? home.level().Data : 1) *
                        AtLevel(data.GovernorTraitLevelScale, governor.level().Data);
    const GovernorTraits& traits = governor.governorTraits();
    for (const auto& [id, roll] : traits.Roll) {
        const GovernorTrait* const trait = data.GovernorTraits.Find(id);
        if (!trait) Logger::Error("Unknown trait " + id);
        if (!trait || (trait->Effect != Effect::Production && trait->Effect != Effect::Transport)) continue;
        const int degree = traits.Degree.ValueOr(id, 0);
        const float power = roll * static_cast<float>(BalanceTools::GovernorTraitDegreeToMultiplier(degree)) * scale;
        powers.push_back({trait, power, (power - 1) * BalanceData::CASTLE_DIMINISHED_GOV_POWER + 1});
    }
}

}  // namespace

/// What the governors in the castle and in villages do for the buildings around them. Each cell has at most one boost
/// from the castle and one from villages; a boost that stays what it was is left alone, so that nobody computes anew
/// what did not change.
class CreateGovernorBoostsSystem : public ReactiveSystem<GameMetaStateEntity>,
                                   public IInitializeSystem,
                                   public ITearDownSystem {
public:
    explicit CreateGovernorBoostsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameMetaState->CreateCollector(kDeployed, GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          game_(*contexts.game),
          deployed_(contexts.gameMetaState->GetGroup(kDeployed)) {}

    void Initialize() override {
        const auto refresh = [this](auto&&...) {
            if (deployed_->count() > 0) MarkDirty(*deployed_->GetEntities()[0]);
        };
        villageTiles_.emplace(CellStates::AffectedByVillage);
        villageTiles_->TriggerChangeOnOtherComponents = true;
        villageTiles_->UpdateGroupObservation(game_.GetGroup(
            GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building, GameMatcher::CellState)));
        tilesChanged_ = villageTiles_->OnChanged.Subscribe(refresh);
        // Boosts have a position, too; only that of an owned building is the end of a trade route.
        routesChanged_ = game_
                             .GetGroup(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building,
                                                          GameMatcher::GridPosition))
                             ->Listen(GroupEvent::AddedOrRemoved, refresh);
    }
    void TearDown() override {
        tilesChanged_.End();
        routesChanged_.End();
        villageTiles_.reset();
    }

private:
    static constexpr auto kDeployed =
        GameMetaStateMatcher::AllOf(GameMetaStateMatcher::Level, GameMetaStateMatcher::GovernorTraits,
                                    GameMetaStateMatcher::GridPosition)
            .NoneOf(GameMetaStateMatcher::ItemConsumed, GameMetaStateMatcher::GovernorEphemeral);

    bool Filter(GameMetaStateEntity&) override { return true; }

    void React(std::span<GameMetaStateEntity* const>) override {
        if (!BalanceTools::Data().HasVillages()) return;
        castle_.clear();
        villages_.clear();
        std::vector<GameMetaStateEntity*> atCastle;
        OrderedSet<HexCoord> served;
        for (GameMetaStateEntity* governor : deployed_->GetEntities()) {
            const HexCoord place = governor->gridPosition().Data;
            const GameEntity* const home = GridEntityExt::GetGridEntitySafe(game_, place);
            if (!home || !home->isPlayerOwned()) continue;
            if (GridEntityExt::IsCastle(home)) {
                atCastle.push_back(governor);
            } else if (GridEntityExt::GetBuildingType(home) == BuildingType::VillageCenter) {
                if (served.insert(place)) {
                    ApplyToVillage(*governor, *home);
                } else {
                    Logger::Debug(Format("CB Remove govpos >1 in village {0}: map {1} govPos {2}", IdOf(*governor),
                                         GameContextExt::GetCurrentMapId(game_), ToText(place)));
                    governor->RemoveGridPosition();
                }
            }
        }
        SendSurplusAway(atCastle);
        ApplyToCastle(atCastle);
        UpdateBoosts();
    }

    /// The castle has places for some only.
    void SendSurplusAway(std::vector<GameMetaStateEntity*>& atCastle) {
        const auto slots = static_cast<size_t>(std::max(0, TechStateTools::GetCastleGovernorSlots(contexts_)));
        while (atCastle.size() > slots) {
            GameMetaStateEntity& last = *atCastle.back();
            Logger::Debug(Format("CB Remove govpos {0}: map {1} castle {2} govPos {3} castleGovs {4} maxCastle {5}",
                                 IdOf(last), GameContextExt::GetCurrentMapId(game_),
                                 ToText(GridEntityExt::GetCastlePos(game_)), ToText(last.gridPosition().Data),
                                 atCastle.size(), slots));
            last.RemoveGridPosition();
            atCastle.pop_back();
        }
    }
    static int IdOf(const GameMetaStateEntity& governor) { return governor.hasItemId() ? governor.itemId().Value : -1; }
    static std::string ToText(HexCoord place) { return Format("({0}, {1})", place.x, place.y); }

    /// The village's own buildings, and those that its trade routes reach.
    void ApplyToVillage(const GameMetaStateEntity& governor, const GameEntity& center) {
        constexpr int kRings = 2;
        powers_.clear();
        AddPowers(governor, center, powers_);
        const HexCoord place = GridEntityExt::GetCellPosition(center);
        fill_.Reset();
        TerrainTools::SeedFloodFill(game_, place, fill_);
        for (int ring = 1; ring <= kRings; ++ring) {
            for (size_t i = 0; i < fill_.FloodFillCurrent.size(); ++i) {
                const GameEntity& cell = *GridEntityExt::GetGridEntity(game_, fill_.FloodFillCurrent[i]);
                if (!VillageTools::IsVillageTile(cell)) continue;
                TerrainTools::FloodFillMarkExpandFrom(i, fill_);
                if (cell.hasBuilding()) Apply(false, cell, villages_);
            }
            TerrainTools::ExpandFloodFillFromMarked(game_, fill_);
            TerrainTools::SwapFloodFill(fill_);
        }
        const VillageToolsCache& cache = VillageToolsCacheExt::GetCache(contexts_);
        for (const GameEntity* cell : game_.GetEntitiesWithGridPosition(place)) {
            if (!cell->hasBuilding()) continue;
            if (!cache.NeutralVillageCollectionRadius.contains(GridEntityExt::GetCellPosition(*cell)))
                Apply(false, *cell, villages_);
        }
    }

    /// All buildings that hang together with the castle, with less power for those far away. Panels want to know how
    /// far that is also when nobody governs.
    void ApplyToCastle(const std::vector<GameMetaStateEntity*>& governors) {
        VillageToolsCache& cache = VillageToolsCacheExt::GetCache(contexts_);
        cache.CastleFullCollectionRange.clear();
        cache.CastlePartialCollectionRange.clear();
        const GameEntity* const castle = GridEntityExt::GetCastleCell(game_);
        if (!castle) return;
        powers_.clear();
        for (const GameMetaStateEntity* governor : governors) AddPowers(*governor, *castle, powers_);

        const int reach =
            BalanceTools::CastleGovernorInfluenceRangeRadius(castle->hasLevel() ? castle->level().Data : 1);
        fill_.Reset();
        TerrainTools::SeedFloodFill(game_, GridEntityExt::GetCellPosition(*castle), fill_);
        for (int ring = 1; !fill_.FloodFillCurrent.empty(); ++ring) {
            for (size_t i = 0; i < fill_.FloodFillCurrent.size(); ++i) {
                const HexCoord place = fill_.FloodFillCurrent[i];
                TerrainTools::FloodFillMarkExpandFrom(i, fill_);
                const GameEntity& cell = *GridEntityExt::GetGridEntity(game_, place);
                if (!cell.hasBuilding() || cache.NeutralVillageCollectionRadius.contains(place)) continue;
                (ring > reach ? cache.CastlePartialCollectionRange : cache.CastleFullCollectionRange).insert(place);
                Apply(ring > reach, cell, castle_);
            }
            TerrainTools::ExpandFloodFillFromMarked(game_, fill_);
            TerrainTools::SwapFloodFill(fill_);
        }
    }

    /// Adds what the powers bring the building there.
    void Apply(bool isReduced, const GameEntity& cell, BoostsByCell& boosts) {
        for (const Power& power : powers_) {
            if (!GovernorTools::CheckTraitFilters(*power.trait, cell)) continue;
            CellBoost& boost = boosts[GridEntityExt::GetCellPosition(cell)];
            const bool isForCarts = power.trait->Effect == Effect::Transport;
            (isForCarts ? boost.carts : boost.production) += double{isReduced ? power.reduced : power.full};
            const std::vector<BuildingType>*& buildings = isForCarts ? boost.cartsFor : boost.productionFor;
            if (!buildings) buildings = &power.trait->BuildingFilter;
        }
    }

    void UpdateBoosts() {
        for (GameEntity* entity : game_.GetGroup(GameMatcher::BoostId)->GetEntities()) {
            const std::string& id = entity->boostId().Data;
            if (!BoostIds::IsGovBoost(id)) continue;
            BoostsByCell& boosts = BoostIds::IsGovBoostCastle(id) ? castle_ : villages_;
            const HexCoord place = entity->hasGridPosition() ? entity->gridPosition().Data : HexCoord::Invalid;
            const CellBoost* const boost = boosts.Find(place);
            if (!boost) {
                game_.DestroyEntity(entity);
                continue;
            }
            Set(*boost, *entity);
            boosts.erase(place);
        }
        Create("GovB_C", castle_);
        Create("GovB_V", villages_);
    }

    void Create(const char* id, const BoostsByCell& boosts) {
        for (const auto& [place, boost] : boosts) {
            GameEntity& entity = *game_.CreateEntity();
            entity.AddBoostId(id);
            entity.AddGridPosition(place);
            entity.isBoostActive(true);
            Set(boost, entity);
        }
    }

    static void Set(const CellBoost& boost, GameEntity& entity) {
        constexpr ResourceType kAll = ResourceType::Count;
        if (!boost.productionFor) {
            if (entity.hasProductionBoost()) entity.RemoveProductionBoost();
        } else if (!entity.hasProductionBoost() || entity.productionBoost().Multiplier != boost.production ||
                   entity.productionBoost().BuildingType != *boost.productionFor) {
            entity.ReplaceProductionBoost(boost.production, *boost.productionFor, kAll);
        }
        if (!boost.cartsFor) {
            if (entity.hasCartCapacityBoost()) entity.RemoveCartCapacityBoost();
        } else if (!entity.hasCartCapacityBoost() || entity.cartCapacityBoost().Multiplier != boost.carts ||
                   entity.cartCapacityBoost().BuildingType != *boost.cartsFor) {
            entity.ReplaceCartCapacityBoost(boost.carts, *boost.cartsFor, kAll);
        }
    }

    Contexts& contexts_;
    GameContext& game_;
    Group<GameMetaStateEntity>* deployed_;
    std::optional<CellStateChangeGroupObserver> villageTiles_;
    engine::Subscription tilesChanged_, routesChanged_;

    // Of the running pass.
    FloodfillState fill_;
    std::vector<Power> powers_;
    BoostsByCell castle_, villages_;
};
SYSTEM(CreateGovernorBoostsSystem)

}  // namespace game
