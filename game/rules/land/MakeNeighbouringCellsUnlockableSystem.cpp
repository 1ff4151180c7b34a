#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/Frontier.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

using BuildingTypeTools::IsLandConnector;

/// Keeps the frontier: each cell that is not the player's says whether he can claim it, and how. Land that comes out of
/// the fog later waits until something changes near it.
class MakeNeighbouringCellsUnlockableSystem : public ReactiveSystem<GameEntity>,
                                              public IInitializeSystem,
                                              public ITearDownSystem {
public:
    explicit MakeNeighbouringCellsUnlockableSystem(Contexts& contexts)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(std::vector<Trigger<GameEntity>>{
              {contexts.game->GetGroup(GameMatcher::LockState), GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Building)),
               GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::PlayerOwned), GroupEvent::AddedOrRemoved}})),
          contexts_(contexts),
          game_(*contexts.game) {}

    void Initialize() override {
        listening_.clear();
        Group<GameMetaStateEntity>* levels = contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Level);
        const auto onResearch = [this](GameMetaStateEntity& tech, auto&&...) { OnTechChanged(tech); };
        listening_.push_back(levels->Listen(GroupEvent::AddedOrRemoved, onResearch));
        // What is begun counts in the length of the next bridge.
        Group<GameEntity>* sites = game_.GetGroup(GameMatcher::Construction);
        const auto onSite = [this](GameEntity& cell, auto&&...) {
            const bool isConnector = cell.hasConstruction() && IsLandConnector(cell.construction().Type);
            if (isConnector ||
                (!cell.hasConstruction() && cell.hasTerrain() && LandConnectors::IsNeededOn(cell.terrain().Type)))
                MarkDirty(cell);
        };
        listening_.push_back(sites->Listen(GroupEvent::AddedOrRemoved, onSite));
    }
    void TearDown() override { listening_.clear(); }

private:
    bool Filter(GameEntity& cell) override {
        return cell.hasPosition() && cell.hasTerrain() && game_.hasTerrainEntityGrid() &&
               game_.terrainEntityGrid().Grid.Contains(GridEntityExt::GetCellPosition(cell));
    }

    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) LookAround(GridEntityExt::GetCellPosition(*cell));
        for (const HexCoord place : due_) {
            GameEntity& cell = *GridEntityExt::GetGridEntity(game_, place);
            const Access access = FindAccess(contexts_, place);
            const LockState& known = cell.lockState();
            // What a bridge or tunnel could reach is never forgotten.
            const bool couldReach =
                known.Value == LockStates::LockedBridgeCouldReach || known.Value == LockStates::LockedTunnelCouldReach;
            if (couldReach && access.state == LockStates::Locked) continue;
            if (known.Value != access.state || known.MissingConnectorPos != access.from)
                cell.ReplaceLockState(access.state, access.from);
        }
        due_.clear();
        Clear();  // what changed here needs no second look
    }

    /// A change is felt along straight lines, as far as the longest bridge reaches.
    void LookAround(HexCoord centre) {
        constexpr int kReach = 4;
        Look(centre);
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            for (int steps = 1; steps <= kReach; ++steps) Look(centre + direction * steps);
        }
    }

    void Look(HexCoord place) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, place);
        if (cell && cell->hasLockState() && !cell->isHidden()) due_.insert(place);
    }

    /// A bridge or tunnel that reaches farther opens new land from all water or mountains.
    void OnTechChanged(const GameMetaStateEntity& research) {
        const TechtreeEntry* tech =
            research.hasTechStateInfo() ? TechStateTools::GetTech(research.techStateInfo().Id) : nullptr;
        if (!tech || tech->Type != TechType::Connector) return;
        const TerrainType terrain = tech->Building == BuildingType::Tunnel ? TerrainType::Mountain : TerrainType::Water;
        const auto owned = GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building, GameMatcher::Terrain);
        for (GameEntity* cell : game_.GetGroup(owned)->GetEntities()) {
            if (cell->terrain().Type == terrain) MarkDirty(*cell);
        }
    }

    Contexts& contexts_;
    GameContext& game_;
    std::vector<engine::Subscription> listening_;
    OrderedSet<HexCoord> due_;  // empty between two runs
};
SYSTEM(MakeNeighbouringCellsUnlockableSystem)

}  // namespace game
