/*
 * Keeps one production boost on each cell whose building profits from neighbours of its own type.
 * Two things set it going: a player's building that comes or goes, through the collector, and a
 * technology whose level is set, through the subscription. Both lead to UpdateBoostForCell, which
 * counts the neighbours anew and lets SetBoost create, change or destroy the boost. Nothing is
 * stored in the system itself: the boost on the cell is the only record.
 */
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/boosts/BoostFactors.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/System.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

/// Once neighbours of a type are researched, each of the player's buildings of that type has a boost on its cell: as
/// many times the research's factor as there are buildings of its type beside it. The buildings' levels do not matter.
class CreateBoostsFromAdjacencySystem : public ReactiveSystem<GameEntity>,
                                        public IInitializeSystem,
                                        public ITearDownSystem {
public:
    explicit CreateBoostsFromAdjacencySystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(kPlayerCell, GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          game_(*contexts.game) {}

    void Initialize() override {
        techChanged_ =
            contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Level)
                ->OnEntityAdded.Subscribe([this](GameMetaStateEntity& state, int, void*) { OnTechChanged(state); });
    }
    // The handler uses `this`, so it has to end with the system.
    void TearDown() override { techChanged_.End(); }

private:
    static constexpr Matcher<GameEntity> kPlayerCell =
        GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Terrain, GameMatcher::PlayerOwned);

    // A cell that has lost its building or its owner passes too, because its boost has to go. Only
    // destroyed entities are kept out.
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) UpdateBoostForCell(*cell, true);
    }

    /// What the buildings multiply changes, not how many there are.
    void OnTechChanged(const GameMetaStateEntity& state) {
        if (!state.hasTechStateInfo()) return;
        const TechtreeEntry* const tech = TechStateTools::GetTech(state.techStateInfo().Id);
        // A technology of another type, or one that gives no factor, has nothing to bring to the
        // cells.
        if (!tech || tech->Type != TechType::Adjacency || FactorOf(tech->Building) == 0) return;
        // Each building of the type is visited by this loop, so none of the updates needs to go on
        // to its neighbours.
        for (GameEntity* cell : game_.GetGroup(kPlayerCell)->GetEntities()) {
            if (cell->building().Data == tech->Building) UpdateBoostForCell(*cell, false);
        }
    }

    /// For each neighbour; 0 before the research.
    double FactorOf(BuildingType type) const {
        // A type without such a technology is treated like one that is not researched: level 0,
        // factor 0.
        const std::string* const tech = BalanceTools::Data().TechForBuildingAdjacencyCache.Find(type);
        const int level = tech ? TechStateTools::GetCurrentLevel(contexts_, *tech) : 0;
        return level == 0 ? 0 : BalanceTools::GetAdjacencyBoostMultiplier(level);
    }

    /// A centre's neighbours have one more or one less beside them.
    void UpdateBoostForCell(GameEntity& cell, bool isCenterCell) {
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        GameEntity* const boost = FindBoost(place);
        // Adjacent cells arrive here as well, whatever is on them, so the building must be checked
        // before it is read.
        const bool isPlayers = cell.hasBuilding() && cell.isPlayerOwned();
        const double factor = isPlayers ? FactorOf(cell.building().Data) : 0;
        if (isCenterCell && !boost && factor == 0) return;

        // A factor of 1.5 with two neighbours of the type gives a multiplier of 3. No neighbours
        // give 0, which SetBoost takes as an order to remove the boost.
        SetBoost(boost, place,
                 factor == 0 ? 0 : factor * BoostFactors::CountPlayerOwnedNeighborsOfSameType(contexts_, cell));
        if (!isCenterCell) return;
        // The neighbours are updated with `false`, which stops the recursion after one step
        // instead of letting it run over the map.
        for (const HexCoord direction : kHexDirections) {
            GameEntity* const neighbour = GridEntityExt::GetGridEntitySafe(game_, place + direction);
            if (neighbour) UpdateBoostForCell(*neighbour, false);
        }
    }

    // Other boosts can lie on the same cell, so the id decides. SetBoost makes a new one only when
    // none is found, which keeps it to one per cell.
    GameEntity* FindBoost(HexCoord place) const {
        for (GameEntity* boost : game_.GetEntitiesWithGridPosition(place)) {
            if (boost->hasBoostId() && BoostIds::IsAdjacencyBoost(boost->boostId().Data)) return boost;
        }
        return nullptr;
    }

    void SetBoost(GameEntity* boost, HexCoord place, double multiplier) {
        if (multiplier == 0) {
            // The boost found before is gone after this, and the caller does not touch it again.
            if (boost) game_.DestroyEntity(boost);
            return;
        }
        if (!boost) {
            boost = game_.CreateEntity();
            boost->AddBoostId("Adj");
            boost->AddGridPosition(place);
            // The boost is not marked as global, so ActivateGlobalBoostsSystem does not see to it
            // and it has to be made active here. For the same reason it stays out of the sums for
            // the realm and counts through its cell.
            boost->isBoostActive(true);
        }
        // It needs no filter on buildings or resources, since its place already limits it to one
        // building.
        boost->ReplaceProductionBoost(multiplier, {}, ResourceType::Count);
    }

    Contexts& contexts_;
    GameContext& game_;
    engine::Subscription techChanged_;
};
SYSTEM(CreateBoostsFromAdjacencySystem)

}  // namespace game
