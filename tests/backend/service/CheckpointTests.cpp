/*
 * Checks that a checkpoint made by the backend can take the place of the log entries before it.
 * The fixture gives a log some gems to spend, tests add purchases, gifts or shifts of the clock,
 * and Confirm() makes a checkpoint from the log and applies it to that same log. What the game
 * then reads from the log must be what it read before.
 */
#include "backend/service/Checkpoint.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/Realm.h"

namespace backend {
namespace {

using namespace game;
using namespace game::TransactionTools;

class Checkpoints : public testing::Test {
protected:
    Checkpoints() {
        EnsureInitialCheckpoint(log);
        GiveGemsTest(log, 1000);
    }
    TxCp Confirm() {
        const TxCp checkpoint = MakeCheckpoint(log, slot);
        // The next checkpoint starts from this slot, so it has to know the id that was given out
        // last.
        slot.HighestCheckpointId = checkpoint.CpId;
        ApplyCheckpoint(log, checkpoint);
        return checkpoint;
    }
    int Buy(const char* product) { return BuyItemWithGems(log, product, 0); }
    int SeedOf(int chest) { return log.GetEntityWithItemId(chest)->txSeed().Seed; }
    void Use(int item) { ActivateItem(realm.contexts, log, *log.GetEntityWithItemId(item)); }

    /// All that the game finds in its log.
    std::string Findings() {
        // One text for everything, so that a single comparison shows what a checkpoint has
        // changed. The next ids belong to it too: if they fell back, ids in use would be given out
        // twice.
        std::string text = "gems " + std::to_string(GetGemTotal(log)) + ", levels";
        for (const int level : GetCurrentPermaUpgradeLevels(log, false)) text += " " + std::to_string(level);
        text += ", gifts " + std::to_string(GetTotalAmountsOfDailyRewardsReceived(log)) + " " +
                std::to_string(GetDailyRewardBitmap(log)) + ", found";
        for (const auto& [map, id] : GetCurrentCollectiblesState(log, false))
            text += " " + std::to_string(map) + "/" + std::to_string(id);
        text += ", openings";
        for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
            if (const auto* const chest = dynamic_cast<const ItemInfoLChest*>(item.get()))
                text += " " + std::to_string(DropRollHistoryExt::GetTimeTillGuaranteedDrop(log, *chest));
        }
        return text + ", next " + std::to_string(GetNextTxId(log)) + " " + std::to_string(GetNextItemId(log));
    }

    Realm realm;
    GameMetaStateContext& log = *realm.contexts.gameMetaState;
    SlotFacts slot{.Secret = "a", .ServerTime = 1'800'000'000};
};

TEST_F(Checkpoints, SayWhatTheLogSaid) {
    for (int round = 0; round < 3; ++round) {
        Use(Buy("Lc.Green.1"));
        for (int i = 0; i < 4; ++i) OpenChest(log, CreateCollectibleChest(log, round, i));
        Use(Buy("Pu.Prd.Food.1"));
        CreateDailyRewardTxAndItems(log, engine::DateTimeOffset::FromUnixSeconds(1'700'000'000));
        const std::string before = Findings();
        Confirm();
        EXPECT_EQ(Findings(), before);
        EXPECT_TRUE(GetTransactionsAfterLastCheckpoint(log).empty());
    }
    // Each of the three rounds opens one bought chest and four found ones, and all count for this
    // product: 3 * (1 + 4) = 15.
    EXPECT_EQ(GetLatestCheckpoint(log)->txCp().DropRollHistories.at("Lc.Green.1").RollsSinceDrop.at("_T"), 15);
}

TEST_F(Checkpoints, LetThePlayerBuyTheNextChest) {
    const int first = Buy("Lc.Green.1"), other = Buy("Lc.Blue.2");
    EXPECT_TRUE(HasUnconfirmedChest(log));
    // The first of the two is made but not applied, and slot does not change between them. Both
    // must name the same next seed, or sending a save again would change the next chest.
    const TxCp again = MakeCheckpoint(log, slot), checkpoint = Confirm();
    EXPECT_EQ(again.NextProductSeed.at("Lc.Green.1"), checkpoint.NextProductSeed.at("Lc.Green.1"));
    EXPECT_FALSE(HasUnconfirmedChest(log));
    const int second = Buy("Lc.Green.1");
    // The set has four members only if all differ. The value after the first seed is among them,
    // so the next seed may not be found by counting on.
    const std::set<int> seeds{SeedOf(first), SeedOf(first) + 1, SeedOf(second), SeedOf(other)};
    EXPECT_EQ(seeds.size(), 4u);
    EXPECT_EQ(SeedOf(second), checkpoint.NextProductSeed.at("Lc.Green.1"));

    // The same log under another secret must lead to another seed.
    slot.Secret = "b";
    EXPECT_NE(MakeCheckpoint(log, slot).NextProductSeed.at("Lc.Green.1"), 0);
    EXPECT_NE(MakeCheckpoint(log, slot).NextProductSeed.at("Lc.Green.1"),
              MakeCheckpoint(log, {.Secret = "a"}).NextProductSeed.at("Lc.Green.1"));
}

TEST_F(Checkpoints, CarryTheShiftOfTheGovernorsClock) {
    const auto shift = [&](int64_t start, int length) {
        const int id = GetNextTxId(log);
        GameMetaStateEntity& entry = *log.CreateEntity();
        entry.AddTxTimestamp(start);
        entry.AddTxValue(length);
        entry.AddTx(id, Tx_TxType::GovAdjustUserTimeOffset);
    };
    // Each call confirms the log anew, so the checkpoint made here is the starting point of the
    // next step.
    const auto expect = [&](int64_t start, int64_t length, int64_t total) {
        const TxCp checkpoint = Confirm();
        EXPECT_EQ(checkpoint.GovernorPendingUserTimeOffsetStartSecUTC, start);
        EXPECT_EQ(checkpoint.GovernorPendingUserTimeOffsetSec, length);
        EXPECT_EQ(checkpoint.GovernorTotalUserTimeOffsetSec, total);
    };
    // The clock stands right where the shift begins, so all 3600 seconds are still pending and
    // none is in the total.
    GetLatestCheckpoint(log)->txCp().GovernorTimeAnchorSecUTC = 1'700'000'000;
    shift(1'700'000'000, 3600);
    expect(1'700'000'000, 3600, 0);
    // The clock has passed the whole length of the shift: nothing is pending any more, and the
    // 3600 move into the total.
    GetLatestCheckpoint(log)->txCp().GovernorTimeAnchorSecUTC += 3600;
    expect(0, 0, 3600);
    // The second shift is pending with its own start and length, while the total stays at 3600
    // until its time has passed too.
    shift(1'700'010'000, 7200);
    expect(1'700'010'000, 7200, 3600);
}

}  // namespace
}  // namespace backend
