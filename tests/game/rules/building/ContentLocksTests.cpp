/*
 * Follows the lock state of buildings and terrain in a new game and in a loaded state that lacks
 * entries. Unlocking changes the stored state and may mark the building as new to the player,
 * while starting the systems fills in what is missing and keeps what is there.
 */
#include "game/rules/building/ContentUnlockTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// What the player may use, and what he has only heard of.
TEST(ContentLocks, ContentIsRevealedStepByStep) {
    Realm realm;
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
    const auto lockOf = [&meta](BuildingType type) { return *meta.contentLockState().LockState.Find(type); };
    const auto isNew = [&meta](BuildingType type) {
        return meta.hasContentNotYetSeenState() && meta.contentNotYetSeenState().BuildingState.ValueOr(type, false);
    };
    EXPECT_EQ(lockOf(BuildingType::Foodgatherer), ContentLock::Unlocked);
    EXPECT_EQ(lockOf(BuildingType::University), ContentLock::Hinted);
    EXPECT_EQ(lockOf(BuildingType::Farm), ContentLock::Hidden);

    int changes = 0;
    const auto listening =
        meta.GetGroup(GameMetaStateMatcher::ContentLockState)->OnEntityUpdated.Subscribe([&changes](auto&&...) {
            ++changes;
        });
    // The second call finds the farm already unlocked and must not update the state again, or
    // listeners would hear of the same unlocking twice.
    for (int i = 0; i < 2; ++i) ContentUnlockTools::UnlockBuilding(realm.contexts, BuildingType::Farm);
    EXPECT_EQ(lockOf(BuildingType::Farm), ContentLock::Unlocked);
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(isNew(BuildingType::Farm));
    // Not every unlocked building is announced as new.
    ContentUnlockTools::UnlockBuilding(realm.contexts, BuildingType::FoodStore);
    EXPECT_FALSE(isNew(BuildingType::FoodStore));
}

TEST(ContentLocks, AnOlderSaveGetsWhatIsNewerThanIt) {
    const GameContent content;
    Contexts contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    // The state is set before the systems start, as if loaded, and knows the farm alone.
    meta.SetContentLockState({{BuildingType::Farm, ContentLock::Unlocked}}, {});
    SystemTree::Create(contexts, {.simulationOnly = true})->Initialize();
    const ContentLockState& state = meta.contentLockState();
    EXPECT_EQ(*state.LockState.Find(BuildingType::Farm), ContentLock::Unlocked);
    // The fallback is Unlocked, so an entry that is still missing fails the check and does not
    // pass for Hidden.
    EXPECT_EQ(state.LockState.ValueOr(BuildingType::TradingPost, ContentLock::Unlocked), ContentLock::Hidden);
    EXPECT_EQ(state.TerrainState.ValueOr(TerrainType::Swamp, ContentLock::Unlocked), ContentLock::Hidden);
}

}  // namespace
}  // namespace game
