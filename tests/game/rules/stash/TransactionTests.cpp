#include "game/entities/GameMetaStateContext.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace TransactionTools;

/// A shop with a coffer for 30 gems, a chest for 40, a free one that rests for an hour, and the unlock that doubles it.
class Transactions : public Rules {
protected:
    Transactions() {
        Sell<ItemInfoCoffer>("Cof.Food.1", 30);
        auto& upgrade = Sell<ItemInfoPermaUpgrade>("Pu.Trn.Food.1", 0);
        upgrade.Type = ResourceUpgradeType::FT;
        upgrade.Amount = 2;
        Sell<ItemInfoLChest>("Lc.Green.1", 40).DropTableId = "D.None";
        Sell<ItemInfoLChest>("Lc.Govtools.Free.1", 0).CooldownSec = 3600;
        Sell<ItemInfo>("Misc.2ndGovToolDrop", 0);
        Activate();
    }
    template <class Info>
    Info& Sell(const std::string& id, int price) {
        const auto info = std::make_shared<Info>();
        info->Id = id;
        info->GemPrice = price;
        data->ItemDefinitions[id] = info;
        return *info;
    }
    GameMetaStateEntity& Entry(int id, Tx_TxType type = Tx_TxType::Gem2Item) {
        GameMetaStateEntity& entry = *meta.CreateEntity();
        entry.AddTx(id, type);
        return entry;
    }
    GameMetaStateEntity& Item(int id) { return *meta.GetEntityWithItemId(id); }
    /// One that confirms all there is.
    TxCp Confirmation() {
        TxCp checkpoint;
        checkpoint.CpId = GetLatestCheckpoint(meta)->txCp().CpId + 1;
        checkpoint.TxEndId = GetLastTxId(meta);
        checkpoint.NextTx = checkpoint.TxEndId + 1;
        checkpoint.NextItem = GetNextItemId(meta);
        checkpoint.PuL.resize(6);
        return checkpoint;
    }

    GameMetaStateContext& meta = *contexts.gameMetaState;
};

TEST_F(Transactions, GoOnWhereTheCheckpointAndTheLogEnd) {
    EXPECT_EQ(GetNextTxId(meta), 1);
    EXPECT_EQ(GetNextItemId(meta), 1);
    EXPECT_EQ(GetLastTxId(meta), 0);
    EXPECT_EQ(GetGemTotal(meta), 0);
    EnsureInitialCheckpoint(meta);
    GetLatestCheckpoint(meta)->txCp().NextTx = 500;
    Entry(20);
    EXPECT_EQ(GetNextTxId(meta), 500);
    Entry(600);
    EXPECT_EQ(GetNextTxId(meta), 601);
}

TEST_F(Transactions, AreSummedUpByACheckpoint) {
    EnsureInitialCheckpoint(meta);
    GiveGemsTest(meta, 500);
    const int coffer = BuyItemWithGems(meta, "Cof.Food.1", 0), governor = CreateItem(meta, "Gov.F.1.1").itemId().Value,
              booster = CreateItem(meta, "Tb.Prd.All.1").itemId().Value, kept = BuyItemWithGems(meta, "Cof.Food.1", 0);
    for (const int used : {coffer, governor, booster}) Item(used).isItemConsumed(true);
    Item(booster).AddItemLinkRuntime(nullptr);
    BuyItemWithGems(meta, "Lc.Govtools.Free.1", 1000);
    BuyItemWithGems(meta, "Lc.Green.1", 1000);
    const int tagged = GetNextTxId(meta);
    Entry(tagged).AddTxContentVersion("1", "25");
    RecordReset(meta, 0, 1);
    const int gems = GetGemTotal(meta);
    EXPECT_EQ(gems, 500 - 30 - 30 - 40);

    TxCp tooOld = Confirmation(), foreign = Confirmation(), empty = Confirmation();
    --tooOld.TxEndId;
    foreign.PuL.clear();
    empty.TxStartId = std::numeric_limits<int>::max();
    const int before = meta.count();
    for (const TxCp& useless : {tooOld, foreign, empty, GetLatestCheckpoint(meta)->txCp()})
        ApplyCheckpoint(meta, useless);
    EXPECT_EQ(meta.count(), before);

    const TxCp checkpoint = Confirmation();
    ApplyCheckpoint(meta, checkpoint);
    EXPECT_EQ(GetGemTotal(meta), gems);
    EXPECT_EQ(meta.GetGroup(GameMetaStateMatcher::TxCp)->count(), 1);
    EXPECT_EQ(GetLatestCheckpoint(meta)->txCp().CpId, checkpoint.CpId);
    std::vector<int> entries;
    for (const GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities())
        entries.push_back(entry->tx().Id);
    EXPECT_THAT(entries, testing::UnorderedElementsAre(3, tagged, tagged + 1)) << "cooldown, last tag, reset";
    EXPECT_FALSE(meta.GetEntityWithItemId(coffer));
    for (const int id : {governor, booster, kept}) EXPECT_TRUE(meta.GetEntityWithItemId(id)) << id;
    EXPECT_GT(GetCooldownTimerForItem(meta, "Lc.Govtools.Free.1", 1600).ticks, 0);
    ApplyCheckpoint(meta, checkpoint);
    EXPECT_EQ(GetGemTotal(meta), gems) << "a second time changes nothing";
}

TEST_F(Transactions, BuyWhatThePlayerCanPay) {
    EnsureInitialCheckpoint(meta);
    GiveGemsTest(meta, 29);
    EXPECT_EQ(BuyItemWithGems(meta, "Cof.Food.1", 0), 0);
    EXPECT_EQ(GetLastTxId(meta), 0);
    GiveGemsTest(meta, 41);
    EXPECT_EQ(BuyItemWithGems(meta, "Cof.Food.1", 0), 1);
    EXPECT_EQ(GetGemTotal(meta), 40);
    EXPECT_FALSE(HasUnconfirmedChest(meta));

    EXPECT_EQ(BuyItemWithGems(meta, "Lc.Green.1", 0), 2);
    EXPECT_EQ(GetGemTotal(meta), 0);
    EXPECT_TRUE(HasUnconfirmedChest(meta, "Lc.Green.1"));
    EXPECT_FALSE(HasUnconfirmedChest(meta, "Lc.Govtools.Free.1"));
    GiveGemsTest(meta, 40);
    EXPECT_THROW(BuyItemWithGems(meta, "Lc.Green.1", 0), std::runtime_error);
    EXPECT_EQ(GetGemTotal(meta), 40);
    ApplyCheckpoint(meta, Confirmation());
    EXPECT_FALSE(HasUnconfirmedChest(meta));
}

TEST_F(Transactions, GiveTwoChestsToWhoeverHasTheUnlock) {
    EnsureInitialCheckpoint(meta);
    EXPECT_EQ(BuyItemWithGems(meta, "Misc.2ndGovToolDrop", 0), 1);
    EXPECT_EQ(BuyItemWithGems(meta, "Lc.Govtools.Free.1", 1000), 3);
    EXPECT_EQ(Item(3).txSeed().Seed, Item(2).txSeed().Seed + 1);
    EXPECT_EQ(meta.GetEntityWithTx(2)->txItemsCreated().Ids, (std::vector{2, 3}));

    const auto rest = [&](int64_t now) {
        return GetCooldownTimerForItem(meta, "Lc.Govtools.Free.1", now).TotalSeconds();
    };
    EXPECT_EQ(rest(1600), 3000);
    EXPECT_EQ(rest(4600), 0);
    ApplyCheckpoint(meta, Confirmation());
    EXPECT_EQ(BuyItemWithGems(meta, "Lc.Govtools.Free.1", 1600), 0);
    EXPECT_EQ(BuyItemWithGems(meta, "Lc.Govtools.Free.1", 4600), 5);
}

TEST_F(Transactions, GetNewIdsWhenTheSaveHoldsStrangeOnes) {
    EnsureInitialCheckpoint(meta);
    Entry(7);
    GameMetaStateEntity &wild = Entry(std::numeric_limits<int>::max()), &item = CreateItem(meta, "Cof.Food.1");
    item.ReplaceItemId(-5);
    RepairLog(meta);
    EXPECT_EQ(wild.tx().Id, 8);
    EXPECT_EQ(item.itemId().Value, 1);
    EXPECT_EQ(GetNextTxId(meta), 9);
}

TEST_F(Transactions, RaisePermanentUpgradesUntilTheyAreConfirmed) {
    EnsureInitialCheckpoint(meta);
    ActivateItem(contexts, meta, Item(BuyItemWithGems(meta, "Pu.Trn.Food.1", 0)));
    EXPECT_EQ(GetCurrentPermaUpgradeLevels(meta, false), (std::array{0, 0, 0, 2, 0, 0}));
    TxCp checkpoint = Confirmation();
    checkpoint.PuL[3] = 2;
    ApplyCheckpoint(meta, checkpoint);
    EXPECT_EQ(GetCurrentPermaUpgradeLevels(meta, false), (std::array{0, 0, 0, 2, 0, 0}));
}

}  // namespace
}  // namespace game
