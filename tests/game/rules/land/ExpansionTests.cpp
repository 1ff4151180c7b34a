#include "game/entities/ContextsExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/ClaimCommand.h"
#include "game/rules/land/TerrainTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// A player for whom nothing is too dear, on each map of the campaign.
class Expansion : public testing::TestWithParam<int> {
protected:
    Expansion() { realm.Research(80); }

    static bool IsFree(const GameEntity* cell) {
        return cell && cell->hasLockState() && !GameRules::IsBlockerTerrain(*cell) && !GridEntityExt::IsBandit(*cell) &&
               !GameRules::HasNeutralVillageBuilding(cell);
    }
    int Land() { return GameContextExt::GetTotalLandAmount(game); }

    /// Answers whether the land has grown.
    bool ClaimAround() {
        const int before = Land();
        for (const ResourceType type : {ResourceType::Food, ResourceType::Wood, ResourceType::Science})
            realm.Stock().SetResource(type, 1e280);
        for (const GameEntity* cell : game.GetGroup(GameMatcher::LockState)->GetEntities())
            if (IsFree(cell) && GridEntityExt::IsUnlockable(*cell)) CreateClaimCommand(realm.contexts, cell);
        realm.Play(4);
        return Land() > before;
    }

    /// Whether a neighbouring tile leads there as it is, or would with a bridge or tunnel that the rules allow.
    bool CanBeReached(const GameEntity& land) {
        const HexCoord place = GridEntityExt::GetCellPosition(land);
        return std::ranges::any_of(GridExt::NEIGHBOURS, [&](HexCoord direction) {
            const GameEntity* tile = GridEntityExt::GetGridEntitySafe(game, place + direction);
            if (!tile || !tile->isPlayerOwned()) return false;
            FloodfillState walk;
            walk.IgnorePlayerOwnership = true;
            TerrainTools::SeedFloodFill(game, place + direction, walk);
            if (std::ranges::find(walk.FloodFillCurrent, place) != walk.FloodFillCurrent.end()) return true;
            if (GridEntityExt::GetBuildingType(tile) != BuildingType::Settlement) return false;
            const auto isWay = [&](BuildingType kind) {
                const HexCoord axis = BuildingTypeTools::GetLandConnectorDirection(kind);
                return (axis == direction || axis == direction * -1) &&
                       GameRules::IsBuildingAllowed(realm.contexts, *tile, kind) ==
                           IsBuildCommandExecutable_State::Executable;
            };
            return std::ranges::any_of(BuildingTypeTools::BRIDGES, isWay) ||
                   std::ranges::any_of(BuildingTypeTools::TUNNELS, isWay);
        });
    }

    /// What came out of the fog after its neighbours were looked at waits for a later look, and only that.
    void LookAgainAtLateLand() {
        for (GameEntity* cell : game.GetGroup(GameMatcher::LockState)->GetEntities()) {
            const bool waits = cell->lockState().Value == LockStates::Locked && !cell->isHidden();
            if (waits && !GameRules::IsBlockerTerrain(*cell) && CanBeReached(*cell))
                cell->ReplaceLockState(LockStates::Locked, {});
        }
        realm.PlayFrames(1);
    }

    void CompareFrontier() {
        LookAgainAtLateLand();
        for (const GameEntity* cell : game.GetGroup(GameMatcher::LockState)->GetEntities()) {
            if (cell->isHidden() || GameRules::IsBlockerTerrain(*cell)) continue;
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            ASSERT_EQ(GridEntityExt::IsUnlockable(*cell), CanBeReached(*cell)) << place.x << ", " << place.y;
        }
    }

    Realm realm{GetParam()};
    GameContext& game = *realm.contexts.game;
};

TEST_P(Expansion, ClaimsReachAllLandThatTheRulesAllow) {
    EXPECT_EQ(Land(), 1);
    while (ClaimAround()) {
        const auto connected =
            TerrainTools::GetConnectedSet(game, GridEntityExt::GetCastlePos(game), HexCoord::Invalid);
        ASSERT_EQ(connected.size(), static_cast<size_t>(Land()));
        CompareFrontier();
        if (HasFatalFailure()) return;
    }
    for (const GameEntity* cell : game.GetGroup(GameMatcher::LockState)->GetEntities())
        EXPECT_FALSE(IsFree(cell) && GridEntityExt::IsUnlockable(*cell)) << "a claim is offered that leads nowhere";

    // A few tiles lie behind bandits and villages, or in corners that no bridge can turn to. What lies behind mountains
    // comes out of the fog only when the player builds a tunnel into it.
    const auto left = std::ranges::count_if(game.GetGroup(GameMatcher::LockState)->GetEntities(),
                                            [](const GameEntity* cell) { return IsFree(cell) && !cell->isHidden(); });
    EXPECT_LT(left, Land() / 20);
}

INSTANTIATE_TEST_SUITE_P(Maps, Expansion, testing::Range(0, 6));

}  // namespace
}  // namespace game
