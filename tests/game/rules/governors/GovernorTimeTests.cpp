/*
 * Checks the clock that decides when the governors in a village's slots change, and the shifts by
 * which a player moves those changes. The clock is an anchor in UTC seconds plus the game time,
 * read back directly or as the seconds left in a slot's term. The fixture holds trusted time at
 * kNow and starts the game time at 0, so expected values are sums on kNow. Anchor, checkpoint and
 * shift are all reached through one meta context, so later steps of a test build on earlier ones.
 */
#include "game/entities/AppStateContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace GovernorTime;
using engine::DateTimeOffset;

constexpr int64_t kHour = 3600, kDay = 24 * kHour;
constexpr int64_t kNow = 20'200 * kDay;  // midnight

class GovernorTimes : public Rules {
protected:
    GovernorTimes() {
        data->MapCampaign.Maps.resize(2);
        data->MapCampaign.Maps[1].VillageId = {{{3, 0}, 1}, {{5, 0}, 2}};
        Activate();
        contexts.appState->SetNtpTimeHandler(&calculator_);
        calculator_.SetNewTimeFromTrustedSource(DateTimeOffset::FromUnixSeconds(kNow));
        contexts.game->SetCurrentTime(0);
        // The save begins at 14:10, ten days before kNow. Only the hour counts for governors:
        // their terms turn at 14:00, on which the tests below rely.
        meta.SetSaveGameInfo(DateTimeOffset::FromUnixSeconds(kNow - 10 * kDay + 14 * kHour + 600), 0, "", false, false,
                             "", {}, {}, {}, 0, false, {});
        TransactionTools::EnsureInitialCheckpoint(meta);
    }
    TxCp& Checkpoint() { return TransactionTools::GetLatestCheckpoint(meta)->txCp(); }
    int64_t Left(int slot = 1, float time = 0) {
        return NeutralVillageQuestTools::GetSlotTimeLeft(meta, 1, slot, time);
    }

    GameMetaStateContext& meta = *contexts.gameMetaState;

private:
    IdleTimeCalculator calculator_{[] { return DateTimeOffset::FromUnixSeconds(kNow); }, [] { return 1.0; }};
};

TEST_F(GovernorTimes, BeginWithTheTrustedTimeAndNeverRunAheadOfIt) {
    EXPECT_FALSE(IsGovernorTimeInitialized(meta));
    EXPECT_LE(Left(), kDay);
    contexts.game->ReplaceCurrentTime(125.7f);
    MaybeInitializeGovernorTimeAnchorToServerTime(contexts);
    // The clock starts 10 seconds behind trusted time, and the 125 whole seconds already played
    // come off as well.
    EXPECT_EQ(GetGovernorGameTimeAnchor(meta), kNow - 135);
    EXPECT_EQ(GetGovernorGameTimeSeconds(contexts), kNow - 10);

    SafeAdvanceGovernorTimer(contexts, 5.9f, "Test");
    // Of 5.9 seconds only the 5 whole ones count.
    EXPECT_EQ(GetGovernorGameTimeAnchor(meta), kNow - 130);
    SafeAdvanceGovernorTimer(contexts, -100, "Test");
    // An hour would carry the anchor past trusted time, so it stops there.
    SafeAdvanceGovernorTimer(contexts, 3600, "Test");
    EXPECT_EQ(GetGovernorGameTimeAnchor(meta), kNow);
}

TEST_F(GovernorTimes, TakeOverTheBackendsClock) {
    Checkpoint().GovernorTimeAnchorSecUTC = kNow - 1000;
    MaybeInitializeGovernorTimeAnchorToServerTime(contexts);
    ASSERT_TRUE(meta.hasGovernorQuestState()) << "quests and time away need it";
    SafeAdvanceGovernorTimer(contexts, 10, "Test");
    EXPECT_EQ(meta.governorQuestState().GovernorTimeAnchorSecUTC, kNow - 990);

    Checkpoint().GovernorTimeAnchorSecShiftNextReset = 100;
    AdjustGovernorAnchorBasedOnServerShiftInfo(contexts);
    EXPECT_EQ(GetGovernorGameTimeAnchor(meta), kNow - 890);
    GameMetaStateEntity& reset = *meta.CreateEntity();
    reset.AddTxReset(1);
    reset.AddTx(7, Tx_TxType::Reset);
    // Adding the shift of 100 again would give kNow - 790.
    AdjustGovernorAnchorBasedOnServerShiftInfo(contexts);
    EXPECT_EQ(GetGovernorGameTimeAnchor(meta), kNow - 890) << "one reset had it already";
}

TEST_F(GovernorTimes, GovernorsChangeAtTheHourInWhichTheGameBegan) {
    SetGovernorGameTimeAnchor(meta, kNow + 14 * kHour);
    EXPECT_EQ(Left(), kDay) << "one has just come";
    EXPECT_EQ(Left(1, 1.9f), kDay - 1);
    Checkpoint().GovernorSlotOffset = {{1, 2, -kHour}};
    // A negative offset makes the change later: slot 2 turns at 15:00, an hour from now.
    EXPECT_EQ(Left(2), kHour);

    // Two slots with three terms each. Index 1 is slot 1's next term, asked for 5 seconds after it
    // begins. Index 5 is slot 2's previous term: the current one began 23 hours ago, and the time
    // given is one second earlier.
    const std::vector<int> offered = GovernorTools::GetAllCurrentSeeds(meta).value();
    EXPECT_EQ(offered.size(), 6);
    EXPECT_EQ(offered[1], GovernorTools::GetGovernorSeed(meta, 1, 1, kDay + 5));
    EXPECT_EQ(offered[5], GovernorTools::GetGovernorSeed(meta, 1, 2, -kDay + kHour - 1));
}

TEST_F(GovernorTimes, OneShiftAtATimeMovesAllChanges) {
    SetGovernorGameTimeAnchor(meta, kNow + 12 * kHour);
    // Neither zero hours nor a whole day makes a shift, and a start of 0 means that there is none.
    for (const int hours : {0, 24}) CreateGovernorUserOffsetShift(contexts, hours);
    EXPECT_EQ(GetActiveGovernorUserOffsetShiftInfo(meta).start, 0);
    CreateGovernorUserOffsetShift(contexts, 5);
    // This has no effect, since the shift of 5 hours is still pending.
    CreateGovernorUserOffsetShift(contexts, 7);
    const Shift shift = GetActiveGovernorUserOffsetShiftInfo(meta);
    EXPECT_EQ(shift.start, kNow + 14 * kHour);
    EXPECT_EQ(shift.seconds, 5 * kHour);
    EXPECT_EQ(Left(), 2 * kHour);
    // Two hours left and five of shift, counted from trusted time at midnight and not from the
    // governor clock, which stands at 12:00.
    EXPECT_EQ(GetGovernorTermEndIncludingPendingShifts(contexts).ToUnixSeconds(), kNow + 7 * kHour);

    // The shift includes its first second, 2 hours ahead, and excludes its end at 7 hours.
    EXPECT_FALSE(IsDuringGovernorUserOffsetShiftState(meta, 2 * kHour - 1));
    EXPECT_TRUE(IsDuringGovernorUserOffsetShiftState(meta, 2 * kHour));
    EXPECT_FALSE(IsDuringGovernorUserOffsetShiftState(meta, 7 * kHour));
    EXPECT_EQ(Left(1, 7 * kHour), kDay) << "the next one comes when the shift ends";
}

}  // namespace
}  // namespace game
