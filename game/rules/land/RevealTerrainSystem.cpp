/*
 * Uncovers hidden cells when the player's land changes, through three reactive systems that share
 * nothing but the hidden flag of the cells. The first walks straight lines out from owned cells,
 * the second links the two ends of an owned tunnel, and the third looks one step around owned land
 * for neutral villages. They take their cells from a collector, filter them and clear the flag;
 * none of them sets it.
 */
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/lib/HexCoord.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

// The fog lifts where the player's land grows, and never comes back.

namespace game {
namespace {

using TerrainTools::EntityGrid;

// Spiral(n) stops one step short of n, so 5 gives the four steps that new land can see.
constexpr int kSightRings = 5;
constexpr int kVillageRings = 3;

}  // namespace

/// New land sees four steps far along straight lines. Mountains end a line; a tunnel along it lets it pass by one cell.
class RevealTerrainSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RevealTerrainSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::PlayerOwned)), game_(*contexts.game) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && cell.hasPosition(); }

    void React(std::span<GameEntity* const> cells) override {
        const EntityGrid& grid = game_.terrainEntityGrid().Grid;
        for (const GameEntity* cell : cells) {
            const HexCoord from = GridEntityExt::GetCellPosition(*cell);
            for (const HexCoord step : GridExt::Spiral(kSightRings)) {
                // Lines go to every cell in reach, not just to the outer ring, so a cell behind a
                // mountain on one line may still be uncovered by another. The zero step is left
                // out because WalkLine divides by the distance.
                if (step != HexCoord::Zero && grid.Contains(from + step)) WalkLine(grid, from, from + step);
            }
        }
    }

    // Samples the line at equal parts and rounds each sample to a cell. From (0, 0) to (4, 0) the
    // parts are 0, 0.25, 0.5, 0.75 and 1, which give x = 0 to 4. With a tunnel along the line at x
    // = 2, the walk uncovers 0 to 3 and stops.
    static void WalkLine(const EntityGrid& grid, HexCoord from, HexCoord to) {
        const int steps = GridExt::DistanceToPoint(from, to);
        const HexCoord whole = to - from;
        HexCoord previous = from;
        bool isBeyondTunnel = false;
        for (int i = 0; i <= steps; ++i) {
            const float part = 1.0f / static_cast<float>(steps) * static_cast<float>(i);
            const HexCoord place = HexMath::Round(part * static_cast<float>(whole.x) + static_cast<float>(from.x),
                                                  part * static_cast<float>(whole.y) + static_cast<float>(from.y));
            if (GameEntity* cell = GridExt::SafeGet(grid, place).Get()) {
                cell->isHidden(false);
                const bool isMountain = cell->terrain().Type == TerrainType::Mountain;
                // Tested after the cell is uncovered, so the mountain that ends a line can itself
                // be seen. A second tunnel along the line, right behind the first, lets the walk
                // run on.
                if (isMountain ? !IsTunnelAlong(*cell, place - previous) : isBeyondTunnel) return;
                isBeyondTunnel = isMountain;
            }
            previous = place;
        }
    }

    static bool IsTunnelAlong(const GameEntity& mountain, HexCoord direction) {
        if (!GridEntityExt::IsLandConnector(mountain)) return false;
        const HexCoord axis = GridEntityExt::GetLandConnectorDirection(mountain);
        return direction == axis || direction == axis * -1;
    }

    GameContext& game_;
};
SYSTEM(RevealTerrainSystem)

/// Whoever owns a tunnel and sees one of its ends sees the other too.
class RevealTerrainBehindTunnelSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RevealTerrainBehindTunnelSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building))),
          game_(*contexts.game) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && cell.hasPosition(); }

    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            if (!GridEntityExt::IsLandConnector(*cell) || cell->terrain().Type != TerrainType::Mountain) continue;
            const HexCoord place = GridEntityExt::GetCellPosition(*cell),
                           axis = GridEntityExt::GetLandConnectorDirection(*cell);
            GameEntity* ends[] = {GridEntityExt::GetGridEntitySafe(game_, place + axis),
                                  GridEntityExt::GetGridEntitySafe(game_, place - axis)};
            // Both ends must exist, which is tested before either flag is read. One visible end is
            // enough to uncover both; with both hidden nothing happens.
            if (!ends[0] || !ends[1] || (ends[0]->isHidden() && ends[1]->isHidden())) continue;
            for (GameEntity* end : ends) end->isHidden(false);
        }
    }

    GameContext& game_;
};
SYSTEM(RevealTerrainBehindTunnelSystem)

/// Land beside a neutral village shows all of its buildings.
class RevealNeighbouringVillageCellsSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RevealNeighbouringVillageCellsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::PlayerOwned)), game_(*contexts.game) {
        // Set once here while React resets the fill for each cell, so Reset has to keep it.
        // Without it the fill would stay on the player's land and miss neutral villages.
        fill_.IgnorePlayerOwnership = true;
    }

private:
    bool Filter(GameEntity& cell) override {
        return cell.hasPosition() && cell.hasTerrain() && game_.hasTerrainEntityGrid() &&
               game_.terrainEntityGrid().Grid.Contains(GridEntityExt::GetCellPosition(cell));
    }

    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            fill_.Reset();
            // The seed alone leaves the cells one step from the start in the ring, so no further
            // ring is expanded.
            TerrainTools::SeedFloodFill(game_, GridEntityExt::GetCellPosition(*cell), fill_);
            for (const HexCoord place : fill_.FloodFillCurrent) {
                if (GameRules::HasNeutralVillageBuilding(GridEntityExt::GetGridEntitySafe(game_, place)))
                    RevealVillage(place);
            }
        }
    }

    void RevealVillage(HexCoord building) {
        GameEntity* centre = VillageTools::FindNearestVillageCenter(game_, building);
        if (!centre) return;
        const HexCoord middle = GridEntityExt::GetCellPosition(*centre);
        for (const HexCoord step : GridExt::Spiral(kVillageRings)) {
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, middle + step);
            if (GameRules::HasNeutralVillageBuilding(cell)) cell->isHidden(false);
        }
        // The centre is uncovered whether or not it passed the test in the loop.
        centre->isHidden(false);
    }

    GameContext& game_;
    FloodfillState fill_;
};
SYSTEM(RevealNeighbouringVillageCellsSystem)

}  // namespace game
