/*
 * Drives the governor inventory, its filters, merging and the trait tools through their widgets,
 * over a realm with a castle. A test first puts governors into the meta state, then calls Open,
 * which builds a UiController and shows the inventory, and acts on buttons and toggles found by
 * name. Settle lets frames pass after an action so that the views can catch up. Results are read
 * from the labels as well as from the governors themselves. The last test opens no view and goes
 * through the trait and tool texts of the balance data.
 */
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/screens/governors/GovernorInventoryView.h"
#include "game/screens/governors/GovernorTexts.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/rules/governors/Governors.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using engine::Button;
using engine::SceneObject;
using engine::Toggle;
using testing::ElementsAre;
using testing::HasSubstr;

// In the filters and previews these appear as Golden Fields, Quiet Steps, Lucky Line and Sweet
// Grapes, in this order.
const std::string kFarm = "Trt.FGG.Grower", kHunt = "Trt.FGG.Gamekeeper", kFish = "Trt.FGG.Angler",
                  kWine = "Trt.FGG.Vintner";

/// The inventory as it stands in the game, over a kingdom with its castle.
class GovernorViews : public RealmFixture {
protected:
    void SetUp() override {
        RealmFixture::SetUp();
        realm->contexts.gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    }

    // A trait is written as id, roll and degree, and what is left out takes its default. The
    // number of traits decides the tier, so tests vary it on purpose.
    GameMetaStateEntity& Farmer(const std::vector<RolledTrait>& traits, int level = 1) {
        return AddGovernor(*contexts->gameMetaState, traits, "Gov.F.Rnd.1", level);
    }
    /// Opens the inventory for the situation that has been set.
    GovernorItemAreaView& Open() {
        // Each call replaces ui, through which the tests later reach whichever view is on top. One
        // frame runs before the inventory is shown.
        ui = Build("Test: Area + UiController\n  views: Area")->Get<UiController>();
        engine::RunFrame();
        ui->ShowGovernorInventoryView();
        Settle();
        // The list sits on the same object as the inventory view, so it is fetched from there.
        return *ui->GovernorInventoryView->Object().Get<GovernorItemAreaView>();
    }
    static void Settle() {
        // Five frames are enough for the changes made in these tests to reach the views.
        for (int i = 0; i < 5; ++i) engine::RunFrame();
    }
    // The list from which donors are picked has the same type as the main one, so Part, Press and
    // TextOf work on both. It is used once a donor slot has opened it.
    GovernorItemAreaView& SubSelector() const {
        return *ui->GovernorSubSelectorView->Object().Get<GovernorItemAreaView>();
    }
    template <class T>
    static T& Part(const engine::Component& view, std::string_view name) {
        // The name must exist below the view and carry a T, since neither pointer is checked.
        return *Below(view.Object(), name)->Get<T>();
    }
    static void Press(const engine::Component& view, std::string_view name) {
        auto& button = Part<Button>(view, name);
        // A disabled button fails the test and is not submitted. ASSERT leaves only this function,
        // so the calling test goes on.
        ASSERT_TRUE(button.IsInteractable()) << name;
        button.OnSubmit();
        Settle();
    }
    static std::string TextOf(const engine::Component& view, std::string_view name) {
        return Part<engine::Label>(view, name).Text();
    }

    UiController* ui = nullptr;
};

TEST_F(GovernorViews, ListTheBestOnPagesOf24) {
    // 24 governors here and two more below make 26, which is one full page and a second page with
    // two.
    for (int i = 0; i < 24; ++i) Farmer({{kFarm, 1.3f}, {kHunt}});
    GameMetaStateEntity& best = Farmer({{kFarm, 1.2f}, {kHunt}, {kFish}});
    GameMetaStateEntity& skilled = Farmer({{kFarm, 1.6f}, {kWine}});
    GovernorItemAreaView& list = Open();
    // Three traits put this one in front although its roll of 1.2 is the lowest. The roll of 1.6
    // does not yet lift the other above the 24 with equally many traits.
    EXPECT_EQ(list.OrderedAndFilteredGovernors().front(), &best);
    EXPECT_EQ(list.OrderedAndFilteredGovernors().back(), &skilled) << "equal ones keep their order";
    EXPECT_EQ(TextOf(list, "page"), "1 / 2");
    Press(list, "nextPage");
    EXPECT_EQ(TextOf(list, "page"), "2 / 2");
    EXPECT_FALSE(Part<Button>(list, "nextPage").IsInteractable());

    Part<Toggle>(list, "filter").SetOn(true);
    Settle();
    // Child 2 holds the entries for traits, after those for class and stars.
    SceneObject& traits = *Below(list.Object(), "filters")->Child(2);
    std::vector<std::string> offered;
    traits.ForEachInChildren<GovernorFilterEntry>([&](GovernorFilterEntry& entry) {
        offered.push_back(entry.label->Text());
        // The label ends with a count in brackets, so only its beginning is compared with the
        // name.
        if (offered.back().starts_with(GovernorTraitExt::GetTraitName(kFarm))) entry.toggle->SetOn(true);
    });
    Settle();
    // The counts follow from the governors above: all 24 + 2 have the farm trait, 24 + 1 the
    // hunting trait, and one each the others. The entries are sorted by name.
    EXPECT_THAT(offered, ElementsAre("Golden Fields [26]", "Lucky Line [1]", "Quiet Steps [25]", "Sweet Grapes [1]"));
    EXPECT_EQ(TextOf(list, "page"), "1 / 2") << "a new choice begins at the first page";
    // With the farm trait chosen, the roll of 1.6 beats the 1.3 of the 24 and moves this governor
    // from last place to second.
    EXPECT_EQ(list.OrderedAndFilteredGovernors()[1], &skilled) << "now the chosen trait counts";
}

TEST_F(GovernorViews, AreFilteredStepByStep) {
    GameMetaStateEntity& farmer = Farmer({{kFarm, 1.5f, 2}, {kHunt, 1.5f, 3}});
    GameMetaStateEntity& hunter = Farmer({{kHunt, 1.5f, 2}, {kFish}, {kWine}});
    GameMetaStateEntity& crafter =
        AddGovernor(*contexts->gameMetaState, {{"Trt.MGG.Sawyer"}, {"Trt.MGG.Potter"}}, "Gov.M.Rnd.1");
    crafter.isLockMark(true);
    GovernorItemAreaView& list = Open();
    Part<Toggle>(list, "filter").SetOn(true);
    Settle();
    // The values are the child positions below "filters", so their order must match the order of
    // the steps on the screen.
    enum { Class, Stars, Trait, Degree, Building };
    // Gathers the toggles anew on each call, in child order, so that an index picks a fixed entry
    // of the step.
    const auto entries = [&](int step) {
        std::vector<Toggle*> toggles;
        Below(list.Object(), "filters")->Child(step)->ForEachInChildren<Toggle>([&](Toggle& toggle) {
            toggles.push_back(&toggle);
        });
        return toggles;
    };
    // Switches on each entry of the step whose label begins with the name.
    const auto choose = [&](int step, std::string_view name) {
        for (Toggle* toggle : entries(step))
            if (Below(toggle->Object(), "label")->Get<engine::Label>()->Text().starts_with(name)) toggle->SetOn(true);
    };
    // Choices within a step must hold together: two classes leave nobody, and two buildings leave
    // only the farmer, whose traits serve both. Star entries start switched on, so switching the
    // first off drops the two governors with two traits. Gifted is degree 2 and Masterly degree 3.
    // Gifted alone would also fit the farmer's farm trait, but with Quiet Steps chosen only that
    // trait's degree counts, which is 3 for him and 2 for the hunter.
    const struct {
        const char* what;
        std::function<void()> act;
        Governors left;
    } cases[] = {
        {"nothing", [] {}, {&hunter, &farmer, &crafter}},
        {"a class", [&] { entries(Class)[1]->SetOn(true); }, {&hunter, &farmer}},
        {"two classes", [&] { entries(Class)[1]->SetOn(true), entries(Class)[2]->SetOn(true); }, {}},
        {"locked", [&] { entries(Class)[0]->SetOn(true); }, {&crafter}},
        {"without one star", [&] { entries(Stars)[0]->SetOn(false); }, {&hunter}},
        {"any trait's degree", [&] { choose(Degree, "Masterly"); }, {&farmer}},
        {"the chosen trait's degree", [&] { choose(Trait, "Quiet Steps"), choose(Degree, "Gifted"); }, {&hunter}},
        {"two buildings", [&] { choose(Building, "Bakery"), choose(Building, "Hunter"); }, {&farmer}},
    };
    for (const auto& [what, act, left] : cases) {
        act();
        Settle();
        EXPECT_EQ(list.OrderedAndFilteredGovernors(), left) << what;
        // Clearing brings back the whole list, so that no case inherits the choices of the one
        // before. The size check after the loop covers the last clearing.
        list.Object().Get<GovernorFilterView>()->ClearFilters();
        Settle();
    }
    EXPECT_EQ(list.OrderedAndFilteredGovernors().size(), 3U);
}

TEST_F(GovernorViews, TraitsStayOnTheirCardsBesideTheFilters) {
    Farmer({{kFarm}, {kHunt}, {kFish}, {kWine}});
    // The size is set before the inventory opens. Four traits and the open filters then leave the
    // cards little room.
    engine::Window::Main().Resize(1200, 800);
    GovernorItemAreaView& list = Open();
    Part<Toggle>(*ui->GovernorInventoryView, "filter").SetOn(true);
    Settle();
    const SceneObject& traits = *Below(*Below(list.Object(), "GovernorSlot"), "traitsBelow");
    // The traits are measured against their own parent, after the filters have opened and the
    // layout has settled.
    const engine::PixelArea place(*traits.Parent()->Get<engine::RectTransform>());
    EXPECT_TRUE(place.HoldsAcross(engine::PixelArea(*traits.Get<engine::RectTransform>())));
}

TEST_F(GovernorViews, PutGovernorsToWork) {
    GameMetaStateEntity& farmer = Farmer({{kFarm}, {kHunt}});
    GameEntity& castle = realm->Castle();
    // The mode names the castle's cell and its slot 0. It must be set before the inventory is
    // shown, which then opens for choosing instead of browsing.
    GovernorViewContextExt::SetDeploySelectionMode(GridEntityExt::GetCellPosition(castle), 0);
    GovernorItemAreaView& list = Open();
    EXPECT_FALSE(list.HasExpandedItem()) << "nobody works there";
    EXPECT_TRUE(list.ActivateSlotWithGovernor(&farmer));
    Settle();
    EXPECT_THAT(TextOf(list, "headline"), HasSubstr("Cultivator"));
    // Cleared first, so that the check after the press can only be met by the lock itself.
    contexts->appState->RemovePlayersLastAct();
    Press(list, "lock");
    EXPECT_TRUE(contexts->appState->hasPlayersLastAct()) << "else the lock would stay on this machine";
    Press(list, "action");
    // One press does three things: the governor is in slot 0, the inventory is closed and the mode
    // is back to normal.
    EXPECT_EQ(GovernorTools::GetDeployedGovernor(realm->contexts, castle, 0), &farmer);
    EXPECT_EQ(ui->CurrentView(), nullptr);
    EXPECT_EQ(GovernorViewContextExt::GetMode(), GovernorViewContextExt::ViewMode::Normal);

    // The mode went back to normal with the deployment, so it has to be set again before the
    // second showing.
    GovernorViewContextExt::SetDeploySelectionMode(GridEntityExt::GetCellPosition(castle), 0);
    ui->ShowGovernorInventoryView();
    Settle();
    EXPECT_EQ(list.GetPreviousSelection(), &farmer) << "whoever works there is open";
    // False means that the view used the step back for itself, here to close the open governor.
    // Only the second step may leave the view.
    EXPECT_FALSE(ui->CurrentView()->OnBackButtonPressed()) << "he closes first";
    EXPECT_TRUE(ui->CurrentView()->OnBackButtonPressed());
}

TEST_F(GovernorViews, MergeThreeIntoOne) {
    // The target has two traits, and so do the three governors that will be offered as donors. The
    // fifth has three and must not appear among them.
    GameMetaStateEntity& target = Farmer({{kFarm}, {kHunt}}, 3);
    GameMetaStateEntity& first = Farmer({{kWine, 1.5f, 2}, {kFish, 1.5f, 1}}, 7);
    GameMetaStateEntity& second = Farmer({{kWine, 1.8f}, {kFish}});
    GameMetaStateEntity& useless = Farmer({{kFarm}, {kHunt}});
    Farmer({{kWine}, {kFish}, {kHunt}});  // has more traits
    GovernorItemAreaView& list = Open();
    list.ActivateSlotWithGovernor(&target);
    Settle();
    SceneObject* newTrait = nullptr;
    list.Object().ForEachInChildren<GovernorExpandedSideInfoTraitLineView>([&](auto& line) {
        // The line with an empty trait id stands for the trait that is still to be won, so it is
        // recognised by that and not by its text.
        if (line.Trait().id.empty()) newTrait = &line.Object();
    });
    ASSERT_TRUE(newTrait);
    Part<Toggle>(*newTrait->Get<GovernorExpandedSideInfoTraitLineView>(), "choice").SetOn(true);
    Settle();
    auto* merge = list.Object().GetInChildren<GovernorMergePreview>();
    ASSERT_TRUE(merge);
    // The first donor slot leads to the second list, which now lies on top of the inventory.
    merge->Object().GetInChildren<GovernorDonorView>()->Object().Get<Button>()->OnSubmit();
    Settle();
    ASSERT_EQ(ui->CurrentView(), ui->GovernorSubSelectorView.Get());
    GovernorItemAreaView& donors = SubSelector();
    EXPECT_EQ(donors.OrderedAndFilteredGovernors(), (Governors{&first, &second, &useless}));
    donors.ActivateSlotWithGovernor(&useless);
    Settle();
    // This governor has the same two traits as the target and could add nothing new. He is listed,
    // but cannot be picked.
    EXPECT_FALSE(Part<Button>(donors, "action").IsInteractable());
    for (GameMetaStateEntity* donor : {&first, &second}) {
        donors.ActivateSlotWithGovernor(donor);
        Settle();
        Press(donors, "action");
    }
    // Both donors bring the wine trait, and the higher degree 2 of the first one counts. The level
    // becomes the highest of 3, 7 and 1.
    EXPECT_THAT(TextOf(donors, "newTraitName"), HasSubstr("Sweet Grapes (Gifted)"));
    EXPECT_THAT(TextOf(donors, "newGovernorLevel"), HasSubstr("3 -> 7"));
    // The donors share two traits, so one press shows the fish trait with degree 1, and the next
    // returns to the wine trait, which the merge below must yield.
    Press(donors, "otherTrait");
    EXPECT_THAT(TextOf(donors, "newTraitName"), HasSubstr("Lucky Line (Skilled)"));
    Press(donors, "otherTrait");

    ui->HideCurrent();
    Settle();
    EXPECT_EQ(ui->CurrentView(), ui->GovernorInventoryView.Get());
    EXPECT_EQ(list.GetPreviousSelection(), &target) << "waits as it was left";
    merge->Object().GetInChildren<GovernorDonorView>();
    Part<Button>(*merge, "merge").OnSubmit();
    Settle();
    // The fallback of -1 makes a missing trait fail as clearly as a wrong degree.
    EXPECT_EQ(target.governorTraits().Degree.ValueOr(kWine, -1), 2);
    EXPECT_EQ(target.level().Data, 7);
    EXPECT_TRUE(first.isItemConsumed() && second.isItemConsumed());
    EXPECT_FALSE(Part<Button>(*merge, "merge").IsInteractable());
    EXPECT_THAT(TextOf(*ui->GovernorInventoryView, "title"), HasSubstr("of 3")) << "two of five are gone";
}

TEST_F(GovernorViews, ApplyTools) {
    GameMetaStateEntity& farmer = Farmer({{kFarm}, {kHunt}, {kFish}});
    for (const char* tool :
         {"Remove.v1.1.F.3", "Remove.v1.1.F.2", "Remove.v1.1.A.2", "Remove.v1.1.M.2", "Reroll.v1.1.F.1"})
        AddItem(*contexts->gameMetaState, tool);
    GovernorItemAreaView& list = Open();
    list.ActivateSlotWithGovernor(&farmer);
    Settle();
    Part<Toggle>(list, "remove").SetOn(true);
    Settle();
    const GovernorToolPreview& preview = Part<GovernorToolPreview>(list, "removePreview");
    // No tool is preselected, so "next" has to be pressed before "use" becomes available.
    EXPECT_FALSE(Part<Button>(preview, "use").IsInteractable()) << "nothing is chosen at first";
    Press(preview, "next");
    EXPECT_EQ(TextOf(preview, "name"), "Hammer") << "the cheapest";
    Press(preview, "use");
    // The first press only asks and leaves the traits alone. The second removes one, and three
    // traits falling to two shows as tier 1 becoming 0.
    EXPECT_EQ(farmer.governorTraits().GetTier(), 1) << "it asks first";
    Press(preview, "use");
    EXPECT_EQ(farmer.governorTraits().GetTier(), 0);

    // Gives him three traits again, so that only the effect of the first removal can stand in the
    // way of a second one.
    farmer.ReplaceGovernorTraits({{kFarm, 1.5f}, {kHunt, 1.5f}, {kFish, 1.5f}}, {{kFarm, 0}, {kHunt, 0}, {kFish, 0}});
    Settle();
    Part<Toggle>(list, "remove").SetOn(true);
    Settle();
    Press(preview, "next");
    EXPECT_FALSE(Part<Button>(preview, "use").IsInteractable()) << "he has a headache";
    EXPECT_TRUE(Below(preview.Object(), "headache")->IsActiveSelf());
    // The next tool can still be used in spite of the headache.
    Press(preview, "next");
    EXPECT_EQ(TextOf(preview, "name"), "Gentle Hammer");
    EXPECT_TRUE(Part<Button>(preview, "use").IsInteractable());

    // The two rolls add up to 2000. A sum below 1010 afterwards shows that one of them was rolled
    // anew and fell below about 10, while the other may have stayed at 1000.
    farmer.ReplaceGovernorTraits({{kFarm, 1000.0f}, {kHunt, 1000.0f}}, {{kFarm, 0}, {kHunt, 0}});
    Settle();
    // Created before the tool is used, so that the event of the reroll is among the lines.
    HeardEvents heard;
    Part<Toggle>(list, "reroll").SetOn(true);
    Settle();
    EXPECT_FALSE(Part<Toggle>(list, "remove").IsOn()) << "one at a time";
    const GovernorToolPreview& reroll = Part<GovernorToolPreview>(list, "rerollPreview");
    const auto& value = *Below(*Below(reroll.Object(), "trait"), "value")->Get<engine::Label>();
    EXPECT_EQ(value.Text(), "x1K");
    Press(reroll, "next");
    // A reroll takes effect at the first press, unlike a removal, which asks.
    Press(reroll, "use");
    EXPECT_NE(value.Text(), "x1K") << "the trait's own line may be scrolled out of sight";
    EXPECT_LT(farmer.governorTraits().Roll.at(kFarm) + farmer.governorTraits().Roll.at(kHunt), 1010);
    EXPECT_THAT(heard.lines, testing::Contains("Gov_RollDown [State] LossRatio=0"));

    // Looks the hint up at each call, so the same check serves before and after he is bound to a
    // village.
    const auto isOffered = [&] { return Below(Part<Toggle>(list, "remove").Object(), "hint")->IsActiveSelf(); };
    EXPECT_TRUE(isOffered());
    farmer.AddGovernorEphemeral(0, 0, 0, 1, BalanceTools::Data().DataVersion);
    farmer.ReplaceGovernorTraits({{kFarm, 1.5f}}, {{kFarm, 0}});
    Settle();
    EXPECT_FALSE(isOffered()) << "he belongs to a village";
}

TEST(GovernorTexts, TellWhatTraitsActOn) {
    const Realm realm;
    EXPECT_EQ(GovernorTraitExt::TraitIdToDesc("Trt.AGG.AllTrans"), "Food Store, Stockpile, Library, Bridge, Tunnel");
    EXPECT_THAT(GovernorTraitExt::TraitIdToDesc(kFarm), HasSubstr("<sprite name=\"Food\"> "));
    // Goes through the whole table, so a trait added to the balance data without a description
    // fails here under its id.
    for (const auto& [id, trait] : BalanceTools::Data().GovernorTraits)
        EXPECT_THAT(GovernorTraitExt::TraitIdToDesc(id), testing::Not(HasSubstr("TODO"))) << id;
    for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
        if (!TxProductIdExt::IsTraitRerollItem(id) && !TxProductIdExt::IsTraitRemoveItem(id)) continue;
        // Only the absence of an exception matters, so the joined text is dropped. Items that are
        // not trait tools were skipped above.
        EXPECT_NO_THROW(GovernorTexts::ToolName(id) + GovernorTexts::ToolDescription(id)) << id;
    }
}

}  // namespace
}  // namespace game
