#include "game/entities/CellStateTools.h"
#include "game/rules/devtools/DeveloperTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

class DeveloperToolsTest : public testing::Test {
protected:
    int Count(const Matcher<GameEntity>& matcher) { return contexts.game->GetGroup(matcher)->count(); }
    Realm realm{1};
    Contexts& contexts = realm.contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
};

TEST_F(DeveloperToolsTest, SkippedTimeAddsUpAndIsCaughtUpWith) {
    SaveGameInfo info;
    meta.ReplaceSaveGameInfo(info);
    std::vector<double> leaps;
    const auto listening = contexts.gameEvents->GetGroup(GameEventsMatcher::TimeLeapEvent)
                               ->Listen(GroupEvent::Added, [&leaps](GameEventsEntity& event, auto&&...) {
                                   leaps.push_back(event.timeLeapEvent().LeapTimeSeconds);
                               });
    for (int i = 0; i < 2; ++i) DeveloperTools::SkipTime(contexts, 3600);
    EXPECT_EQ(meta.saveGameInfo().DebugSkipAmount->TotalSeconds(), 7200);
    EXPECT_THAT(leaps, testing::ElementsAre(3600, 3600));
}

TEST_F(DeveloperToolsTest, LandIsGivenBackAndCanBeClaimedAgain) {
    DeveloperTools::ClearFog(contexts);
    EXPECT_EQ(Count(GameMatcher::Hidden), 0);

    const auto& villages = BalanceTools::Data().GetMap(1)->VillageId;
    ASSERT_FALSE(villages.empty());
    GameEntity& center = *GridEntityExt::GetGridEntity(*contexts.game, villages.begin()->first);
    if (center.hasLockState()) center.RemoveLockState();
    center.isPlayerOwned(true);
    DeveloperTools::ResetVillages(contexts);
    EXPECT_FALSE(center.isPlayerOwned());
    EXPECT_EQ(center.lockState().Value, LockStates::Unlockable);
    EXPECT_TRUE(CellStateTools::HasAllCellStateFlags(center, CellStates::AffectedByVillage));

    DeveloperTools::ClearResources(contexts);
    EXPECT_EQ(GridEntityExt::GetCastleCell(*contexts.game)->resourceTable().Amount.Sum(), 0);
}

TEST_F(DeveloperToolsTest, MapsAreOnlyEverRaised) {
    meta.ReplaceMapCampaignState({100, 300});
    DeveloperTools::CompleteMaps(contexts);
    EXPECT_THAT(meta.mapCampaignState().Data, testing::ElementsAre(210, 300, 185, 155));
}

}  // namespace
}  // namespace game
