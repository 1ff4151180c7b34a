/*
 * Checks small widgets that show the state of a cell or a stock: two bars, a button with a rest
 * period and the text of land effects. The widgets are built from short templates and find the
 * realm through the shared contexts. The tests change cells, stocks or the selection there and
 * then read the bar, the button or the text. Some changes must show at once and others only after
 * frames have run, so the places of the waits matter.
 */
#include "engine/ui/Bars.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"
#include "game/entities/ViewModelContext.h"
#include "game/screens/building/GlobalResourceTargetProgressSliderView.h"
#include "game/screens/land/ClaimLandEffectHelper.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using engine::ScrollBar;

class CellStatusTests : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        // The realm is a member of the fixture and stays the owner; the shared pointer owns
        // nothing and is cleared in TearDown before the realm goes.
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &realm.contexts});
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        EXPECT_THAT(errors, testing::IsEmpty());
    }
    // Takes 60 frames for a second, so 0.3 seconds are 18 frames. Only the interface runs, not the
    // realm.
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) engine::RunFrame();
    }
    /// A construction that is paid so far.
    void Pay(HexCoord place, double share) {
        GameEntity& cell = realm.Cell(place);
        Construction& work = cell.CreateConstruction();
        work.Type = BuildingType::Farm;
        work.ResourcesNeeded.SetResource(ResourceType::Wood, 100);
        // A share of 0.4 leaves 60 of the 100 wood to be paid.
        work.ResourcesLeft.SetResource(ResourceType::Wood, 100 * (1 - share));
        cell.ReplaceConstruction(work);
    }

    Realm realm;
};

TEST_F(CellStatusTests, TheConstructionBarTakesStepAfterStep) {
    const ScrollBar& bar = *Build("Test: Bar + ConstructionProgressView\n")->Get<ScrollBar>();
    Pay({1, 0}, 0.4);
    Pay({0, 1}, 0.9);
    realm.contexts.input->ReplaceSelectedGridCell({1, 0});
    EXPECT_FLOAT_EQ(bar.Size(), 0.4f) << "at once";
    Wait(0.3f);
    Pay({1, 0}, 0.6);
    Pay({1, 0}, 0.8);
    Wait(0.15f);
    // Both payments came in one after the other, yet the bar is still on its way to 0.6. The step
    // to 0.8 waits for its turn.
    EXPECT_LT(bar.Size(), 0.61f);
    Wait(0.4f);
    EXPECT_FLOAT_EQ(bar.Size(), 0.8f);
    Pay({1, 0}, 0.3);
    // A share that falls cannot be progress of the same work, so the bar jumps without a wait.
    EXPECT_FLOAT_EQ(bar.Size(), 0.3f) << "a new construction";
    realm.contexts.input->ReplaceSelectedGridCell({0, 1});
    EXPECT_FLOAT_EQ(bar.Size(), 0.9f);
    Wait(0.3f);
    realm.Cell({0, 1}).RemoveConstruction();
    EXPECT_EQ(bar.Size(), 0);
}

TEST_F(CellStatusTests, WhatIsWantedIsComparedWithTheStocks) {
    engine::SceneObject* built = Build("Test: Bar + GlobalResourceTargetProgressSliderView\n");
    const ScrollBar& bar = *built->Get<ScrollBar>();
    EXPECT_EQ(bar.Size(), 1) << "nothing is wanted";
    realm.Stock().SetResource(ResourceType::Food, 50);
    realm.Castle().ReplaceResourceTable(realm.Castle().resourceTable());
    realm.PlayFrames(2);
    const double stock = realm.contexts.viewModel->totalAvailableResources().NormalizedAmount[ResourceType::Food];
    // Four times the stock is wanted, so a quarter of the bar is filled, whatever the normalized
    // stock is. It must not be zero.
    built->Get<GlobalResourceTargetProgressSliderView>()->SetData({{ResourceType::Food, 4 * stock}});
    EXPECT_FLOAT_EQ(bar.Size(), 0.25f);
}

TEST_F(CellStatusTests, AButtonRestsAfterEachPress) {
    engine::SceneObject* built = Build(R"(
Test: Area w=100 h=100 + Button + OneTimeCartAmountBoostButtonView
  progress: Picture(cart)
)");
    auto& button = *built->Get<engine::Button>();
    const auto* progress = Find<engine::Picture>(built, "progress");
    const auto waiting = [&] { return realm.contexts.game->GetGroup(GameMatcher::Waiting)->count(); };
    const int before = waiting();
    for (int i = 0; i < 2; ++i) button.OnSubmit();
    // The second press falls into the rest period and starts nothing.
    EXPECT_EQ(waiting(), before + 1);
    // The rest lasts about five seconds: the button is still blocked after 4.8 and free again
    // after 5.2.
    Wait(4.8f);
    EXPECT_FALSE(button.IsInteractable());
    EXPECT_GT(progress->FillAmount(), 0.9f);
    Wait(0.4f);
    EXPECT_TRUE(button.IsInteractable());
}

TEST_F(CellStatusTests, EffectsNameWhatTheyWorkOn) {
    GameEntity& cell = realm.Cell({1, 0});
    cell.isGlobalBoost(true);
    cell.AddCartCapacityBoost(2, {}, ResourceType::Count);
    std::string text = "First";
    // The description is appended, so what the text already holds stays in front.
    ClaimLandEffectHelper::DescribeEffects(text, cell, false);
    EXPECT_EQ(text, "First, Carts Capacity x2 for everything");
    cell.RemoveCartCapacityBoost();
    // Without a list of buildings and with Count as the resource the effect is "for everything";
    // with a list the buildings are named instead.
    cell.AddProductionBoost(1.5, {BuildingType::Farm, BuildingType::Hunter}, ResourceType::Count);
    text.clear();
    ClaimLandEffectHelper::DescribeEffects(text, cell, true);
    EXPECT_EQ(text, "Production x1.5 for Farm Hunter");
}

}  // namespace
}  // namespace game
