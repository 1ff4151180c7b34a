/*
 * Claims land until no more can be had, then builds bridges and tunnels and claims again, until
 * neither step finds anything to do. ClaimAround and BuildConnectors each give their commands, let
 * the game play and report back, and their answers drive the two nested loops. After each growth
 * the land must form one piece with the castle, and at the end only a few free cells may be left.
 */
#include "game/content/CellRules.h"
#include "game/content/GameRules.h"
#include "game/entities/ContextsExt.h"
#include "game/features/map/TerrainTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/view/GridInputProcessor.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// A player for whom nothing is too dear, on each map of the campaign.
class Expansion : public testing::TestWithParam<int> {
protected:
    Expansion() { realm.Research(80); }

    static bool IsFree(const GameEntity* cell) {
        // The null test comes first, so the result of a cell lookup can be passed in unchecked.
        return cell && cell->hasLockState() && !GameRules::IsBlockerTerrain(*cell) && !GridEntityExt::IsBandit(*cell) &&
               !GameRules::HasNeutralVillageBuilding(cell);
    }
    int Land() { return GameContextExt::GetTotalLandAmount(game); }

    /// Answers whether the land has grown.
    bool ClaimAround() {
        const int before = Land();
        // Filled up on each call, as claims may have drawn on the stores. The amount is huge yet
        // well below the largest double, about 1.8e308, so sums stay finite.
        for (const ResourceType type : {ResourceType::Food, ResourceType::Wood, ResourceType::Science})
            realm.Stock().SetResource(type, 1e280);
        for (const GameEntity* cell : game.GetGroup(GameMatcher::LockState)->GetEntities())
            if (IsFree(cell) && GridEntityExt::IsUnlockable(*cell))
                GridInputProcessor::CreateClaimCommand(realm.contexts, cell);
        realm.Play(4);
        return Land() > before;
    }

    /// Bridges and tunnels towards land to which nothing leads yet. Answers whether there was any to build.
    bool BuildConnectors() {
        bool isAny = false;
        for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(game)->GetEntities()) {
            if (GridEntityExt::GetBuildingType(cell) != BuildingType::Settlement) continue;
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            const auto& kinds =
                cell->terrain().Type == TerrainType::Water ? BuildingTypeTools::BRIDGES : BuildingTypeTools::TUNNELS;
            for (const BuildingType kind : kinds) {
                const HexCoord axis = BuildingTypeTools::GetLandConnectorDirection(kind);
                // One free end is enough. With an axis of (1, 0), a cell at (3, 2) looks at (4, 2)
                // and (2, 2).
                const bool isUseful = IsFree(GridEntityExt::GetGridEntitySafe(game, place + axis)) ||
                                      IsFree(GridEntityExt::GetGridEntitySafe(game, place - axis));
                if (!isUseful || GameRules::IsBuildingAllowed(realm.contexts, *cell, kind) !=
                                     IsBuildCommandExecutable_State::Executable)
                    continue;
                realm.Order(place, kind);
                isAny = true;
                // One order per cell: the first kind that is both useful and allowed wins.
                break;
            }
        }
        realm.Play(4);
        return isAny;
    }

    // Must stand before game, which is a reference into it.
    Realm realm{GetParam()};
    GameContext& game = *realm.contexts.game;
};

TEST_P(Expansion, LandGrowsInOnePieceUntilAllIsClaimed) {
    EXPECT_EQ(Land(), 1);
    do {
        // The check runs after each claim that brought land. When claiming stalls, new connectors
        // may open more land, and the outer loop starts over.
        while (ClaimAround()) {
            const auto connected =
                TerrainTools::GetConnectedSet(game, GridEntityExt::GetCastlePos(game), HexCoord::Invalid);
            ASSERT_EQ(connected.size(), static_cast<size_t>(Land()));
        }
    } while (BuildConnectors());

    // A few tiles lie behind bandits and villages, or in corners that no bridge can turn to.
    const auto left = std::ranges::count_if(game.GetGroup(GameMatcher::LockState)->GetEntities(), &IsFree);
    // This is whole-number division: with 130 cells of land the bound is 6, so at most 5 may be
    // left.
    EXPECT_LT(left, Land() / 20);
}

INSTANTIATE_TEST_SUITE_P(Maps, Expansion, testing::Range(0, 6));

}  // namespace
}  // namespace game
