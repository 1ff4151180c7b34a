#include <algorithm>

#include "game/app/System.h"
#include "game/content/LandConnectors.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/features/map/TerrainTools.h"
#include "game/features/research/TechStateTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"

namespace game {
namespace {

bool NeedsConnector(const GameEntity& cell) {
    return cell.terrain().Type == TerrainType::Water || cell.terrain().Type == TerrainType::Mountain;
}

/// Owned water or mountain without a bridge or tunnel: one could open more land from there.
bool IsOpenForConnector(const GameEntity& cell) {
    return GridEntityExt::IsUnlocked(cell) && NeedsConnector(cell) && !GridEntityExt::IsLandConnector(cell);
}

bool CanTakeConnector(const GameEntity& cell) {
    return IsOpenForConnector(cell) && GridEntityExt::GetBuildingType(&cell) == BuildingType::Settlement;
}

bool IsListed(const std::vector<HexCoord>& list, HexCoord place) {
    return std::ranges::find(list, place) != list.end();
}

}  // namespace

/// Keeps the frontier: land that can be entered in one step from the player's buildings can be claimed, and land across
/// water and mountains once a bridge or tunnel stands there. Owned water and mountains beside a change are looked at in
/// the next frame.
class MakeNeighbouringCellsUnlockableSystem : public ReactiveSystem<GameEntity>,
                                              public IInitializeSystem,
                                              public ITearDownSystem {
public:
    explicit MakeNeighbouringCellsUnlockableSystem(Contexts& contexts)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(std::vector<Trigger<GameEntity>>{
              {contexts.game->GetGroup(GameMatcher::LockState), GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Building)),
               GroupEvent::AddedOrRemoved}})),
          contexts_(contexts),
          game_(*contexts.game) {
        fill_.IgnorePlayerOwnership = true;
    }

    void Initialize() override {
        blacklist_.clear();  // of the world before
        Group<GameMetaStateEntity>* levels = contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Level);
        const auto onChange = [this](GameMetaStateEntity& tech, auto&&...) { OnTechChanged(tech); };
        researched_ = levels->OnEntityAdded.Subscribe(onChange);
        forgotten_ = levels->OnEntityRemoved.Subscribe(onChange);
    }
    void TearDown() override {
        researched_.End();
        forgotten_.End();
    }

private:
    bool Filter(GameEntity& cell) override {
        return cell.hasPosition() && cell.hasTerrain() && game_.hasTerrainEntityGrid() &&
               game_.terrainEntityGrid().Grid.Contains(GridEntityExt::GetCellPosition(cell));
    }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            if (!cell->hasTerrain()) continue;
            const bool isUnlocked = GridEntityExt::IsUnlocked(*cell);
            if (isUnlocked) MaybeUnlockNeighbors(*cell);
            if (!isUnlocked || !GridEntityExt::IsLandConnector(*cell)) MaybeRelockNeighbors(*cell);
            MaybeUnlockWithPotentialConnectors(*cell);
        }
        Clear();  // what changed here needs no second look
        if (todoList_.empty()) blacklist_.clear();
        for (GameEntity* cell : todoList_) MarkDirty(*cell);
        todoList_.clear();
    }

    void MaybeUnlockNeighbors(const GameEntity& cell) {
        if (!cell.hasBuilding()) return;
        alreadySeen_.clear();
        UnlockThroughFloodfill(GridEntityExt::GetCellPosition(cell), LockStates::Unlockable);
    }

    void MaybeRelockNeighbors(const GameEntity& cell) {
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            GameEntity* neighbour = GridEntityExt::GetGridEntitySafe(game_, place + direction);
            if (!neighbour || !neighbour->hasTerrain()) continue;
            if (GridEntityExt::IsUnlockable(*neighbour)) {
                if (!BordersUnlockedLand(place + direction)) LockUnlessConnectorLeadsTo(*neighbour);
            } else {
                MaybeLookLater(*neighbour, place);
            }
        }
    }

    /// What can no longer be entered from land may still be reached once a bridge or tunnel stands beside it.
    void LockUnlessConnectorLeadsTo(GameEntity& cell) {
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            const GameEntity* from = GridEntityExt::GetGridEntitySafe(game_, place - direction);
            if (!from || !CanTakeConnector(*from)) continue;
            const BuildingType connector =
                LandConnectors::GetConnectorFromTo(from->terrain().Type, place - direction, place);
            if (!CanPlace(connector, place - direction)) continue;
            const LockStates state = GetStateBehind(*from);
            if (cell.lockState().Value != state) cell.ReplaceLockState(state, place - direction);
            return;
        }
        cell.ReplaceLockState(LockStates::Locked, {});
    }

    void MaybeLookLater(GameEntity& cell, HexCoord from) {
        if (!IsOpenForConnector(cell) || IsListed(blacklist_, GridEntityExt::GetCellPosition(cell))) return;
        todoList_.push_back(&cell);
        blacklist_.push_back(from);
    }

    /// Looks at the land as if each bridge or tunnel that could stand on the cell stood there.
    void MaybeUnlockWithPotentialConnectors(GameEntity& cell) {
        if (!CanTakeConnector(cell)) return;
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        const bool isWater = cell.terrain().Type == TerrainType::Water;
        for (const BuildingType connector : isWater ? BuildingTypeTools::BRIDGES : BuildingTypeTools::TUNNELS) {
            if (!CanPlace(connector, place)) continue;
            cell.building().Data = connector;  // in place: nobody is told
            UnlockThroughFloodfill(place, GetStateBehind(cell));
            cell.building().Data = BuildingType::Settlement;
        }
    }

    bool CanPlace(BuildingType connector, HexCoord place) const {
        return LandConnectors::CanPlaceLandConnector(contexts_, connector, place) == LandConnectors::Answer::Yes;
    }

    /// The state of land that can only be entered over a bridge or tunnel on the cell.
    LockStates GetStateBehind(const GameEntity& cell) const {
        using enum LockStates;
        const bool isWater = cell.terrain().Type == TerrainType::Water;
        const BuildingType connector = isWater ? BuildingType::Bridge : BuildingType::Tunnel;
        const bool isResearched = TechStateTools::GetMaxConnectorLength(contexts_, connector) > 0;
        if (isWater) return isResearched ? UnlockableWithBridge : LockedBridgeCouldReach;
        return isResearched ? UnlockableWithTunnel : LockedTunnelCouldReach;
    }

    void UnlockThroughFloodfill(HexCoord seed, LockStates state) {
        fill_.Reset();
        TerrainTools::SeedFloodFill(game_, seed, fill_, alreadySeen_);
        for (const HexCoord place : fill_.FloodFillCurrent) {
            alreadySeen_.push_back(place);
            GameEntity& cell = *GridEntityExt::GetGridEntitySafe(game_, place);
            if (!cell.hasLockState()) {
                MaybeLookLater(cell, seed);
            } else if (!cell.isHidden() && cell.lockState().Value != LockStates::Unlockable) {
                cell.ReplaceLockState(state, seed);
            }
        }
    }

    /// Whether the place can be entered in one step from unlocked land.
    bool BordersUnlockedLand(HexCoord place) {
        return std::ranges::any_of(GridExt::NEIGHBOURS, [&](HexCoord direction) {
            const GameEntity* neighbour = GridEntityExt::GetGridEntitySafe(game_, place + direction);
            if (!neighbour || !GridEntityExt::IsUnlocked(*neighbour)) return false;
            fill_.Reset();
            TerrainTools::SeedFloodFill(game_, place + direction, fill_);
            return IsListed(fill_.FloodFillCurrent, place);
        });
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
    engine::Subscription researched_, forgotten_;

    FloodfillState fill_;
    std::vector<HexCoord> alreadySeen_;  // by the walks from one cell
    std::vector<HexCoord> blacklist_;    // cells that have already asked for a later look
    std::vector<GameEntity*> todoList_;  // cells to look at in the next frame; empty between two runs
};
SYSTEM(MakeNeighbouringCellsUnlockableSystem)

}  // namespace game
