/*
 * Checks which governors may be given up as donors to improve another, and how the player's choice
 * of them is kept. One kind of merge adds a trait that the target lacks, the other raises a trait
 * that it has, and both store their donors on the target in the same preselect component. Reading
 * a donor validates the choice and drops those who no longer qualify, so the getters change state
 * too. The last test asks a cache which merges are possible, and it answers from the state at its
 * last build.
 */
#include "game/entities/Contexts.h"
#include "game/rules/governors/MergeSelection.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

namespace Adding = GovernorTraitAddMergePreselectExt;
namespace Upgrading = GovernorTraitUpgradePreselectExt;
using testing::ElementsAre;
using testing::IsEmpty;

// Four free governors of the same kind, with two traits each. C is held by first and second, D by
// first, second and third, E by third alone; most expectations follow from these overlaps.
class MergeSelection : public testing::Test {
protected:
    Contexts contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    GameMetaStateEntity &target = AddGovernor(meta, {{"A"}, {"B"}}), &first = AddGovernor(meta, {{"C"}, {"D"}}),
                        &second = AddGovernor(meta, {{"D"}, {"C"}}), &third = AddGovernor(meta, {{"D"}, {"E"}});
};

TEST_F(MergeSelection, TwoDonorsAreChosenForANewTrait) {
    EXPECT_TRUE(Adding::CanAddGovernorToMerge(meta, &first, &target));
    // A donor with A and B has nothing that the target lacks.
    EXPECT_FALSE(Adding::CanAddGovernorToMerge(meta, &AddGovernor(meta, {{"A"}, {"B"}}), &target));
    Adding::AddMergeSelection(meta, target, first);
    Adding::AddMergeSelection(meta, target, first);
    EXPECT_EQ(Adding::GetMergeSelectionCount(target), 1);
    // E and F are new to the target, but first has neither, and both donors must share the new
    // trait.
    EXPECT_FALSE(Adding::CanAddGovernorToMerge(meta, &AddGovernor(meta, {{"E"}, {"F"}}), &target));
    Adding::AddMergeSelection(meta, target, second);
    // C and D are both possible now, and the first of them is chosen.
    EXPECT_EQ(target.governorUpgradePreselect().ChosenMergeTrait, "C");
    EXPECT_THAT(Adding::GetPossibleTraitsWithSelectedMerges(meta, target), ElementsAre("C", "D"));

    // With both places taken, the newcomer replaces the second donor and first stays. D is then
    // the only trait that first and third share, so the chosen trait moves from C to D.
    Adding::AddMergeSelection(meta, target, third);
    EXPECT_THAT(Adding::GetMergePreselects(target), ElementsAre(first.itemId().Value, third.itemId().Value));
    EXPECT_EQ(target.governorUpgradePreselect().ChosenMergeTrait, "D");
    EXPECT_FALSE(Adding::IsTraitPossibleForGovUpgradeMerging(meta, &target, "E"));

    first.isLockMark(true);
    EXPECT_EQ(Adding::GetAndValidateMergePreselect(meta, target, 0), &third) << "he moves up";
    EXPECT_EQ(Adding::GetAndValidateMergePreselect(meta, target, 1), nullptr);
    // A third trait makes him unlike the target, which has two.
    third.governorTraits().Roll["F"] = 1;
    EXPECT_EQ(Adding::GetAndValidateMergePreselect(meta, target, 0), nullptr) << "he has another tier";
    // The failed read above also took him out of the stored choice.
    EXPECT_EQ(Adding::GetMergeSelectionCount(target), 0);
}

TEST_F(MergeSelection, EachTraitHasDonorsOfItsOwn) {
    GameMetaStateEntity &a1 = AddGovernor(meta, {{"A"}, {"E"}}), &a2 = AddGovernor(meta, {{"A"}, {"B"}});
    EXPECT_FALSE(Upgrading::CanAddGovernorToMerge(meta, first, target, "A"));
    Upgrading::AddMergeSelection(target, "A", a1);
    EXPECT_TRUE(Upgrading::CanAddGovernorToMerge(meta, a2, target, "A"));
    Upgrading::AddMergeSelection(target, "A", a2);
    // The same donor may be named for two traits at once, since each trait keeps its own list.
    Upgrading::AddMergeSelection(target, "B", a2);
    Adding::AddMergeSelection(meta, target, first);
    GameMetaStateEntity& a3 = AddGovernor(meta, {{"A"}, {"F"}});
    EXPECT_FALSE(Upgrading::CanAddGovernorToMerge(meta, a3, target, "A")) << "both slots are taken";
    // A consumed donor gives his place back, and a2 moves up to index 0.
    a1.isItemConsumed(true);
    EXPECT_TRUE(Upgrading::CanAddGovernorToMerge(meta, a3, target, "A"));
    EXPECT_EQ(Upgrading::GetAndValidateMergePreselect(meta, target, 0, "A"), &a2);

    // Donors must have the target's degree in the trait. His A is now 1 against 0, while his B
    // still fits.
    a2.governorTraits().Degree["A"] = 1;
    EXPECT_EQ(Upgrading::GetAndValidateMergePreselect(meta, target, 0, "A"), nullptr);
    EXPECT_EQ(Upgrading::GetAndValidateMergePreselect(meta, target, 0, "B"), &a2);
    Upgrading::RemoveTraitUpgradePreselect(target);
    EXPECT_EQ(Adding::GetMergeSelectionCount(target), 1);
    Adding::RemoveTraitAddPreselect(target);
    // The component goes only when both kinds of choice are empty.
    EXPECT_FALSE(target.hasGovernorUpgradePreselect());
}

using PossibleMerges = MergeSelection;

// The alias reuses the fixture under a suite name of its own.
TEST_F(PossibleMerges, AreFoundAmongThoseOfOneKind) {
    using namespace PossibleGovernorActionsCacheExt;
    EXPECT_FALSE(IsGovernorUpgradable(contexts, target)) << "nobody has looked yet";
    GovernorMergeUpgradeCacheBuilder::BuildCache(contexts);
    EXPECT_TRUE(IsGovernorUpgradable(contexts, target)) << "C or D";
    EXPECT_TRUE(IsGovernorUpgradable(contexts, third)) << "C";
    // The traits that first lacks are A, B and E, and each has a single holder.
    EXPECT_FALSE(IsGovernorUpgradable(contexts, first));
    // The result is the number of possible donors: second and third for D, but only second for C.
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, first, "D"), 2);
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, first, "C"), 1);
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, target, "A"), 0);

    // Locked governors cannot be donors, so C has only first left to give it. The change shows
    // only after the cache is built again.
    second.isLockMark(true);
    GovernorMergeUpgradeCacheBuilder::BuildCache(contexts);
    EXPECT_FALSE(IsGovernorUpgradable(contexts, third));
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, first, "D"), 1);
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, second, "D"), 2) << "he can still gain";

    first.governorTraits().Degree["D"] = second.governorTraits().Degree["D"] = 4;
    // With second locked and third consumed, first is the only free donor of C or D, and a merge
    // needs two.
    third.isItemConsumed(true);
    GovernorMergeUpgradeCacheBuilder::BuildCache(contexts);
    EXPECT_EQ(IsGovernorTraitUpgradable(contexts, first, "D"), 0);
    EXPECT_FALSE(IsGovernorUpgradable(contexts, target)) << "the donors must be free";
}

}  // namespace
}  // namespace game
