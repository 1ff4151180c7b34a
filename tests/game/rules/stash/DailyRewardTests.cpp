#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Random.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace TransactionTools;
using engine::DateTimeOffset;
using engine::TimeSpan;

constexpr int64_t kHour = 3600, kDay = 24 * kHour;
constexpr int64_t kNewYear = 1'767'225'600;  // 2026-01-01 00:00 UTC

class DailyRewards : public Rules {
protected:
    DailyRewards() {
        data->DailyRewardData = {{40, 0, 1, 0}, {}, {5, 2, 1, 0}};
        Activate();
        meta.SetQuestCompletedState({"NQ_END"});
        meta.SetSaveGameInfo(DateTimeOffset::FromUnixSeconds(kNewYear), 1, "", false, false, "", {}, {}, {}, 0, false,
                             {});
        EnsureInitialCheckpoint(meta);
        contexts.appState->SetNtpTimeHandler(&calculator);
    }
    bool IsDueAt(int64_t seconds) {
        now = DateTimeOffset::FromUnixSeconds(kNewYear + seconds);
        calculator.SetNewTimeFromTrustedSource(now);
        return IsEligibleForDailyReward(contexts);
    }

    GameMetaStateContext& meta = *contexts.gameMetaState;
    DateTimeOffset now;
    IdleTimeCalculator calculator{[this] { return now; }, [] { return 1.0; }};
};

TEST_F(DailyRewards, ComeOnceADay) {
    EXPECT_FALSE(IsDueAt(20 * kHour)) << "the day on which the game began";
    EXPECT_TRUE(IsDueAt(kDay + kHour));
    ASSERT_TRUE(ProcessDailyReward(contexts));
    EXPECT_FALSE(ProcessDailyReward(contexts));
    EXPECT_FALSE(IsDueAt(2 * kDay - 1));
    EXPECT_TRUE(IsDueAt(2 * kDay + 1)) << "however few hours later";
    EXPECT_FALSE(IsDueAt(kHour)) << "a clock that was set back";

    // Taken in the evening by someone who lives farther east: there it is the same day still.
    meta.GetEntityWithTx(1)->ReplaceTxDailyReward(1, {(now + TimeSpan::FromSeconds(22 * kHour)).utcTicks, 180});
    EXPECT_FALSE(IsDueAt(kDay + 2 * kHour));

    MakeDailyRewardEligible(contexts);
    EXPECT_TRUE(IsDueAt(kDay + 2 * kHour));
    meta.RemoveQuestCompletedState();
    EXPECT_FALSE(IsDueAt(kDay + 2 * kHour)) << "the tutorial comes first";
}

TEST_F(DailyRewards, FollowTheListRoundAfterRound) {
    const auto take = [&] {
        CreateDailyRewardTxAndItems(meta, now);
        return meta.GetEntityWithTx(GetLastTxId(meta));
    };
    const GameMetaStateEntity* entry = take();
    EXPECT_EQ(entry->gemDelta().Value, 40);
    EXPECT_EQ(entry->txDailyReward().Bitmap, 1u);
    EXPECT_EQ(GetGemTotal(meta), 40);
    entry = take();
    EXPECT_FALSE(entry->hasGemDelta() || entry->hasTxItemsCreated());

    // Seeded by the rewards so far and the place in the list: two draws for the boosters, then one for the chest.
    entry = take();
    MersenneTwister random(2 + 2);
    const auto product = [&](size_t i) { return meta.GetEntityWithItemId(entry->txItemsCreated().Ids.at(i)); };
    for (const size_t i : {0, 1})
        EXPECT_EQ(product(i)->txProductId().Data, random.NextDouble() > 0.5 ? "Tb.Prd.All.1" : "Tb.Trn.All.1");
    EXPECT_EQ(product(2)->txSeed().Seed, random.Next());
    EXPECT_EQ(entry->txDailyReward().Bitmap, 0u) << "the round is complete";

    TxCp checkpoint;
    checkpoint.CpId = 2;
    checkpoint.TxEndId = 3;
    checkpoint.NextTx = 4;
    checkpoint.NextItem = 5;
    checkpoint.PuL.resize(6);
    checkpoint.DailyRewardsReceived = 3;
    ApplyCheckpoint(meta, checkpoint);
    EXPECT_EQ(GetTotalAmountsOfDailyRewardsReceived(meta), 3);
    EXPECT_EQ(GetLastDailyReward(meta), now);
    EXPECT_EQ(take()->gemDelta().Value, 40);
}

}  // namespace
}  // namespace game
