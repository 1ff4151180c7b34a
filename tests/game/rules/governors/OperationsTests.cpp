/*
 * Checks the operations that change a governor's traits and what they leave in the transaction
 * log. Items reroll or remove traits, merges use up two donors, and a won governor becomes a
 * lasting one. Each test builds governors directly, applies an operation and compares the
 * governor, the items used and the newest log entry. Refused operations return false or null, and
 * the merge test also checks that they log nothing. The log is shared state: the count of rolls
 * since the last highest one is read from it.
 */
#include "game/content/Advancement.h"
#include "game/lib/Random.h"
#include "game/rules/governors/GovernorOperations.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "tests/game/Rules.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

using namespace GovernorTools;
using testing::ElementsAre;

class GovernorOperations : public Rules {
protected:
    GovernorOperations() {
        // The numbers are the lowest, the median and the highest roll, so 2 is the ceiling in the
        // tests below.
        for (const char* id : {"Trt.FGG.A", "Trt.FGG.B", "Trt.FGG.C"}) data->GovernorTraits[id] = {1.2f, 1.5f, 2.0f};
        Activate();
        TransactionTools::EnsureInitialCheckpoint(meta);
    }
    /// The last entry of the log.
    const GameMetaStateEntity& Entry() { return *meta.GetEntityWithTx(TransactionTools::GetNextTxId(meta) - 1); }

    GameMetaStateContext& meta = *contexts.gameMetaState;
};

TEST_F(GovernorOperations, RerollsAreLoggedCountedAndTheSameEachTime) {
    GameMetaStateEntity &governor = AddGovernor(meta, {{"Trt.FGG.A"}, {"Trt.FGG.B", 1.7f, 2}}),
                        &item = AddItem(meta, "Reroll.v1.3.F.1");
    // A copy, because the reroll changes the governor's own component and the replay below needs
    // the old values.
    const GovernorTraits before = governor.governorTraits();
    // Three refusals: the governor lacks the trait, the item is for M while he is F, and there is
    // no item.
    EXPECT_FALSE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.C", &item));
    EXPECT_FALSE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", &AddItem(meta, "Reroll.v1.3.M.1")));
    EXPECT_FALSE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", nullptr));

    ASSERT_TRUE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", &item));
    const float rolled = governor.governorTraits().Roll.at("Trt.FGG.A");
    EXPECT_NE(rolled, 1.5f);
    EXPECT_EQ(governor.governorTraits().Roll.at("Trt.FGG.B"), 1.7f);
    EXPECT_TRUE(item.isItemConsumed());
    EXPECT_EQ(Entry().tx().Type, Tx_TxType::ConsumeItem);
    EXPECT_THAT(Entry().txItemsConsumed().Ids, ElementsAre(item.itemId().Value));
    // The governor counts as created by the entry, though he keeps his item id.
    EXPECT_THAT(Entry().txItemsCreated().Ids, ElementsAre(governor.itemId().Value));
    EXPECT_EQ(ItemsAppliedExt::GetAppliedRerolls(governor, false), 1);
    EXPECT_EQ(ItemsAppliedExt::GetAppliedRerolls(governor, true), 0);
    EXPECT_FALSE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", &item)) << "used up";

    // Whoever plays the same moment again gets the same.
    governor.ReplaceGovernorTraits(before.Roll, before.Degree);
    // Traits, applied items, log entry and consumed mark are all put back, since the first reroll
    // changed each of them. The equal result shows that the roll depends on this state and not on
    // a running random source.
    governor.RemoveItemsApplied();
    meta.DestroyEntity(meta.GetEntityWithTx(Entry().tx().Id));
    item.isItemConsumed(false);
    ASSERT_TRUE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", &item));
    EXPECT_EQ(governor.governorTraits().Roll.at("Trt.FGG.A"), rolled);
}

TEST_F(GovernorOperations, UprollsAlwaysGoUp) {
    GameMetaStateEntity& governor = AddGovernor(meta, {{"Trt.FGG.A", 1.2f}, {"Trt.FGG.B", 2.0f}});
    // The strict comparison inside also ends the loop: a roll that stood still would fail the test
    // instead of repeating forever.
    for (float last = 1.2f; last < 2;) {
        ASSERT_TRUE(ApplyRerollTraitItem(meta, governor, "Trt.FGG.A", &AddItem(meta, "Uproll.v1.1.A.2")));
        const float now = governor.governorTraits().Roll.at("Trt.FGG.A");
        ASSERT_GT(now, last);
        last = now;
    }
    EXPECT_EQ(governor.governorTraits().Roll.at("Trt.FGG.A"), 2);
    // The last uproll did reach 2, yet the count has no value, so uprolls do not enter it.
    EXPECT_EQ(TransactionTools::GetNumRollsSinceLastTraitMaxRoll(meta), std::nullopt) << "they count apart";
    MersenneTwister random(1);
    // At the highest roll there is nothing to gain, so the uproll is refused and the value stays.
    EXPECT_FALSE(PerformTraitReroll(governor, "Trt.FGG.B", 1, true, 0, random));
    EXPECT_EQ(governor.governorTraits().Roll.at("Trt.FGG.B"), 2);
}

TEST_F(GovernorOperations, AllTraitsAreRolledUntilOneIsTheHighest) {
    // A median far above the highest roll of 2 pushes every roll of B to that limit.
    BalanceTools::ChangeActive([](BalanceData& changed) {
        changed.GovernorTraits.at("Trt.FGG.B").Median = 100;  // always its highest
    });
    // Added against the order of their ids, to show which order the rolling follows. It goes A, B,
    // C: A changes, B reaches 2 and ends the rolling, and C is never reached although it is the
    // trait passed in.
    GameMetaStateEntity& governor = AddGovernor(meta, {{"Trt.FGG.C"}, {"Trt.FGG.B"}, {"Trt.FGG.A"}});
    const auto apply = [&](const char* product) {
        return ApplyRerollTraitItem(meta, governor, "Trt.FGG.C", &AddItem(meta, product));
    };
    ASSERT_TRUE(apply("Reroll.v1.1.F.AllT.3"));
    const GovernorTraits& traits = governor.governorTraits();
    EXPECT_NE(traits.Roll.at("Trt.FGG.A"), 1.5f);
    EXPECT_EQ(traits.Roll.at("Trt.FGG.B"), 2);
    EXPECT_EQ(traits.Roll.at("Trt.FGG.C"), 1.5f) << "by their ids, it would have been the last";
    EXPECT_TRUE(Entry().isIsTraitMaxRoll());
    EXPECT_EQ(TransactionTools::GetNumRollsSinceLastTraitMaxRoll(meta), 0);

    // One that the content does not know any more: the chosen trait alone.
    governor.governorTraits().Roll["Trt.FGG.AA"] = 1.5f;
    // Roll and Degree are filled together, as AddGovernor does.
    governor.governorTraits().Degree["Trt.FGG.AA"] = 0;
    // A copied number, while traits is a reference that shows the new values after the next item.
    const float before = traits.Roll.at("Trt.FGG.A");
    ASSERT_TRUE(apply("Reroll.v1.1.F.AllT.3"));
    EXPECT_EQ(traits.Roll.at("Trt.FGG.A"), before);
    EXPECT_NE(traits.Roll.at("Trt.FGG.C"), 1.5f);
    // A roll below the highest raises the count from 0 to 1.
    EXPECT_EQ(TransactionTools::GetNumRollsSinceLastTraitMaxRoll(meta), 1);
}

TEST_F(GovernorOperations, AGovernorBearsOneUngentleRemoval) {
    GameMetaStateEntity& governor = AddGovernor(meta, {{"Trt.FGG.A"}, {"Trt.FGG.B"}, {"Trt.FGG.C"}, {"D"}, {"E"}});
    const auto remove = [&](const char* trait, const char* product) {
        return ApplyRemoveTraitItem(meta, governor, trait, &AddItem(meta, product));
    };
    EXPECT_TRUE(remove("Trt.FGG.A", "Remove.v1.1.F.2"));
    // The same product that worked on A is refused now, while the two other removal products below
    // still work on him.
    EXPECT_FALSE(remove("Trt.FGG.B", "Remove.v1.1.F.2"));
    EXPECT_TRUE(remove("Trt.FGG.B", "Remove.v1.F.3"));
    EXPECT_TRUE(remove("D", "Remove.v1.A.3"));
    // Three of five traits are gone, and a governor keeps at least two.
    EXPECT_FALSE(remove("E", "Remove.v1.A.3")) << "two stay";
    EXPECT_THAT(TraitsOf(governor), ElementsAre("Trt.FGG.C", "E"));
    // The degrees must lose the same ids as the rolls.
    EXPECT_EQ(governor.governorTraits().Degree.size(), 2);
}

TEST_F(GovernorOperations, ANewTraitTakesTheBestOfBothDonors) {
    // Roll, degree and level each have their highest value in a different place, so the result
    // shows that they are taken separately.
    GameMetaStateEntity &target = AddGovernor(meta, {{"A"}, {"B"}}, "Gov.F.Rnd.1", 4),
                        &first = AddGovernor(meta, {{"C", 1.4f, 3}, {"B"}}, "Gov.F.Rnd.1", 9),
                        &second = AddGovernor(meta, {{"C", 1.8f, 1}, {"A"}}, "Gov.F.Rnd.1", 2);
    const auto merge = [&](GameMetaStateEntity& donor1, GameMetaStateEntity& donor2, const char* trait = "C") {
        return TransactionTools::GovernorTraitAddTransaction(meta, &target, &donor1, &donor2, trait);
    };
    const int nextEntry = TransactionTools::GetNextTxId(meta);
    EXPECT_FALSE(merge(first, first)) << "a save could name one twice";
    // The target has B already, and second does not have it at all.
    EXPECT_FALSE(merge(first, second, "B"));
    second.isLockMark(true);
    EXPECT_FALSE(merge(first, second));
    second.isLockMark(false);
    // None of the refusals has used up a transaction id.
    EXPECT_EQ(TransactionTools::GetNextTxId(meta), nextEntry);

    ASSERT_TRUE(merge(first, second));
    EXPECT_EQ(target.governorTraits().Roll.at("C"), 1.8f);
    EXPECT_EQ(target.governorTraits().Degree.at("C"), 3);
    // The highest of 4, 9 and 2, so the target also gains the level of a donor.
    EXPECT_EQ(target.level().Data, 9);
    EXPECT_TRUE(first.isItemConsumed() && second.isItemConsumed());
    EXPECT_EQ(Entry().tx().Type, Tx_TxType::GovernorTraitAdd);
    EXPECT_EQ(Entry().assetId().Id, "C");
    EXPECT_FALSE(merge(first, second, "B"));
}

TEST_F(GovernorOperations, ADegreeRisesWithTwoOfTheSame) {
    // In A, second is one degree behind the others; in B all three stand at 4, the top.
    GameMetaStateEntity &target = AddGovernor(meta, {{"A", 1.5f, 2}, {"B", 1, 4}}),
                        &first = AddGovernor(meta, {{"A", 1.9f, 2}, {"B", 1, 4}}),
                        &second = AddGovernor(meta, {{"A", 1.9f, 1}, {"B", 1, 4}});
    const auto merge = [&](const char* trait) {
        return TransactionTools::GovernorTraitUpgradeTransaction(meta, &target, &first, &second, trait);
    };
    EXPECT_FALSE(merge("A"));
    EXPECT_FALSE(merge("B")) << "it is the highest";
    second.governorTraits().Degree["A"] = 2;
    // The target cannot be its own donor, even though its degree fits.
    EXPECT_FALSE(TransactionTools::GovernorTraitUpgradeTransaction(meta, &target, &target, &first, "A"));
    ASSERT_TRUE(merge("A"));
    EXPECT_EQ(target.governorTraits().Degree.at("A"), 3);
    // Unlike a new trait, a raised one keeps the target's roll, although both donors have 1.9.
    EXPECT_EQ(target.governorTraits().Roll.at("A"), 1.5f);
}

TEST_F(GovernorOperations, AWonGovernorIsLoggedWithTheContentHeWasMadeWith) {
    GameMetaStateEntity& governor = AddGovernor(meta, {{"A"}, {"B"}}, "Gov.M.Rnd.2", 6);
    // He has an item id and nothing ephemeral, so there is nothing to make permanent.
    EXPECT_EQ(TransactionTools::MakeGovernorPermanent(meta, governor, false), nullptr);
    governor.RemoveItemId();
    // Of these values, 1000 returns below as the entry's timestamp, 1 as its map and 24 as its
    // content version.
    governor.AddGovernorEphemeral(2000, 1000, 1, 5, 24);
    ASSERT_EQ(TransactionTools::MakeGovernorPermanent(meta, governor, false), &governor);
    EXPECT_FALSE(governor.hasGovernorEphemeral());
    EXPECT_EQ(Entry().tx().Type, Tx_TxType::Map2Governor);
    EXPECT_EQ(governor.txOrigin().TxId, Entry().tx().Id);
    // The item id removed above has been given anew.
    EXPECT_THAT(Entry().txItemsCreated().Ids, ElementsAre(governor.itemId().Value));
    EXPECT_EQ(Entry().txTimestamp().T, 1000);
    EXPECT_EQ(Entry().txMapId().Id, 1);
    EXPECT_EQ(Entry().level().Data, 6);
    EXPECT_EQ(Entry().txBVer().Data, 24);
}

TEST_F(GovernorOperations, ClearingLeavesTheOtherItems) {
    GameMetaStateEntity& governor = AddGovernor(meta, {{"A"}, {"B"}});
    governor.RemoveItemId();
    governor.AddGovernorEphemeral(2000, 1000, 1, 5, 25);
    AddItem(meta, "Remove.v1.A.3");
    meta.SetGovernorQuestState({}, 5);
    // Taken before the governor is made permanent, which adds one log entry. Clearing then removes
    // three entities, so the sum is one up and three down, and the item stays.
    const int before = meta.count();
    TransactionTools::MakeGovernorPermanent(meta, governor, true);
    ClearGovs(contexts);
    EXPECT_EQ(meta.count(), before - 2) << "he, what the log says of him, and the quests";
}

}  // namespace
}  // namespace game
