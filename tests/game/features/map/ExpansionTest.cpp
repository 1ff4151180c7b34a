/*
 * Plays twelve rounds of claiming land on a map, and after each checks that the land has grown and
 * that all of it hangs together with the castle.
 */
#include "game/content/GameRules.h"
#include "game/entities/ContextsExt.h"
#include "game/features/map/TerrainTools.h"
#include "game/view/GridInputProcessor.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// Claims whatever can be claimed, again and again, on every map of the campaign.
class Expansion : public testing::TestWithParam<int> {};

TEST_P(Expansion, LandGrowsInOnePiece) {
    Realm realm(GetParam());
    GameContext& game = *realm.contexts.game;
    realm.Research(30);
    Group<GameEntity>* locked = game.GetGroup(GameMatcher::LockState);
    int before = GameContextExt::GetTotalLandAmount(game);
    EXPECT_EQ(before, 1);

    for (int round = 0; round < 12; ++round) {
        realm.FillTheStores();
        int claims = 0;
        for (const GameEntity* cell : locked->GetEntities()) {
            // The count goes up only for cells that pass the first two tests, so at most eight
            // claims are made in a round, however many cells are open.
            if (!GridEntityExt::IsUnlockable(*cell) || GameRules::HasNeutralVillageBuilding(cell) || ++claims > 8)
                continue;
            GridInputProcessor::CreateClaimCommand(realm.contexts, cell);
        }
        realm.Play(4);
        const int now = GameContextExt::GetTotalLandAmount(game);
        // Ends the test for this map at the first round without growth.
        ASSERT_GT(now, before) << "stuck in round " << round;
        before = now;
        const auto connected =
            TerrainTools::GetConnectedSet(game, GridEntityExt::GetCastlePos(game), HexCoord::Invalid);
        ASSERT_EQ(connected.size(), static_cast<size_t>(now));
    }
    EXPECT_GT(before, 40);
}

// Range leaves out its end, so the maps are 0 to 5.
INSTANTIATE_TEST_SUITE_P(Maps, Expansion, testing::Range(0, 6));

}  // namespace
}  // namespace game
