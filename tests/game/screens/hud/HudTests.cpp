/*
 * Checks what the main screen and its small widgets show against the state of the kingdom. A test
 * instantiates a template or builds a small tree, changes the contexts and then runs frames before
 * it reads the widgets, because these follow a change only in a later frame. Play moves the
 * kingdom on by seconds, while RunFrames counts frames. Several tests replace a component by its
 * own value, which signals a change without making one.
 */
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Toggle.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/saves/SaveGameTools.h"
#include "game/widgets/UiController.h"
#include "tests/Allocations.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using engine::Label;
using engine::SceneObject;
using testing::HasSubstr;

class HudTests : public RealmFixture {
protected:
    void SetUp() override {
        RealmFixture::SetUp();
        // Marks the tutorial as finished.
        contexts->gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    }
    static void RunFrames(int count) {
        for (int i = 0; i < count; ++i) engine::RunFrame();
    }
    /// What the economy sends to the stores each second.
    void SetRate(double food) {
        ResourceCollectorsContext& carts = *contexts->resourceCollectors;
        TotalTransportByType& totals = carts.totalTransportByType();
        // The reference leads into the component, so the new figure is in place at once. The two
        // Replace calls then signal it to whoever watches the rates.
        totals.Current.SetResource(ResourceType::Food, food);
        carts.ReplaceTotalTransportByType(totals);
        carts.ReplaceResourceTransportCommitment(carts.resourceTransportCommitment());
    }
};

/// The promise of every counter, in a kingdom whose carts are on their ways.
TEST_F(HudTests, StocksGrowAtTheRateThatTheirCountersShow) {
    constexpr ResourceType kCounted[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};
    Kingdom::Found(*contexts, 19);
    // A minute of play lets the carts get on their way before anything is measured.
    realm->Play(60, 0.1f);
    const auto stock = [&](ResourceType type) {
        return contexts->viewModel->totalAvailableResources().NormalizedAmount[type];
    };
    std::array<double, 3> before{}, promised{};
    constexpr int kSeconds = 120;
    for (size_t i = 0; i < 3; ++i) before[i] = stock(kCounted[i]);
    for (int second = 0; second < kSeconds; ++second) {
        for (size_t i = 0; i < 3; ++i)
            promised[i] += contexts->resourceCollectors->totalTransportByType().Current[kCounted[i]];
        realm->Play(1, 0.1f);
    }
    for (size_t i = 0; i < 3; ++i) {
        // A promise of 0 would also make the tolerance 0, and a stock that stands still would
        // pass.
        EXPECT_GT(promised[i], 0) << NameOf(kCounted[i]);
        EXPECT_NEAR(stock(kCounted[i]) - before[i], promised[i], promised[i] * 0.1) << NameOf(kCounted[i]);
    }
}

TEST_F(HudTests, AtRestTheMainScreenCostsNothing) {
    SceneObject* screen = engine::Template::Instantiate("MainScreen", canvas);
    realm->Play(1);
    // The first frames may build and arrange things. Counting starts only after the screen has
    // come to rest.
    RunFrames(300);
    const int arranged = engine::Layout::ArrangedCount();
    EXPECT_LE(CountAllocations([] { RunFrames(30); }), 0);
    // Stocks may change without a change that can be seen.
    EXPECT_LE(CountAllocations([&] {
                  // The same value is put back, so the screen is told of a change although no text
                  // differs. Even that must neither allocate nor arrange anything anew.
                  contexts->viewModel->ReplaceTotalAvailableResources(contexts->viewModel->totalAvailableResources());
                  RunFrames(2);
              }),
              0);
    EXPECT_EQ(engine::Layout::ArrangedCount(), arranged);
    // A hidden screen would cost nothing either, so it must still be showing.
    EXPECT_TRUE(screen->IsActive());
}

TEST_F(HudTests, AllButtonsOfTheMainScreenFitAWideWindow) {
    SceneObject* screen = engine::Template::Instantiate("MainScreen", canvas);
    auto* rail = screen->Find("rail")->Child(0)->Get<engine::RectTransform>();
    auto* side = screen->Find("top/side")->Get<engine::RectTransform>();
    // The windows get wider in proportion, from about 1.8 to 2 and 2.4 times their height, and the
    // height left for the columns shrinks from 720 to 604.
    for (const engine::Vector2 size : {engine::Vector2{1280, 720}, {1337, 669}, {1422, 604}}) {
        canvas->Get<engine::Canvas>()->SetReferenceSize(size);
        engine::Window::Main().Resize(static_cast<int>(size.x), static_cast<int>(size.y));
        RunFrames(2);
        // Buttons that show only at times are switched on, so that both columns are at their
        // longest when they are measured.
        for (const char* button : {"gifts", "boosts/films", "inspect", "bookmark"})
            side->Object().Find(button)->SetActive(true);
        for (int i = 0; i < rail->Object().ChildCount(); ++i) rail->Object().Child(i)->SetActive(true);
        RunFrames(1);
        for (const engine::RectTransform* column : {rail, side}) {
            const SceneObject& last = *column->Object().Child(column->Object().ChildCount() - 1);
            // Corner 0 is the lower left one. If the last child's lies above 0, it has not run off
            // the lower edge.
            EXPECT_GT(last.Get<engine::RectTransform>()->WorldCorners()[0].y, 0) << last.Name() << " at " << size.y;
        }
    }
}

TEST_F(HudTests, ASheetCutsNothingOfTheMainScreenOff) {
    SceneObject* test = Build(R"(
Test: Area + UiController
  MainScreen
  GuideQuestOverviewUiView: Area dock=bottom + SheetPlace + UiViewBehaviour
)");
    // The sheet is an empty area without a height of its own, so the test decides how much of the
    // screen it covers.
    auto* sheet = test->Find("GuideQuestOverviewUiView")->Get<engine::RectTransform>();
    SceneObject *goals = test->Find("MainScreen/top/goals"), *side = test->Find("MainScreen/top/side");
    test->Get<UiController>()->ShowGuideQuestOverviewUiView();
    // The low sheet comes twice, to show that what gave way to the high one returns. The goals are
    // switched off, while the side column only becomes transparent.
    for (const auto& [height, fits] : {std::pair(300.0f, true), {850.0f, false}, {300.0f, true}}) {
        sheet->SetHeight(height);
        RunFrames(2);
        EXPECT_EQ(goals->IsActive(), fits);
        EXPECT_EQ(side->Get<engine::CanvasGroup>()->Alpha(), fits ? 1 : 0);
    }
}

TEST_F(HudTests, FinishedResearchIsCountedUntilItIsRead) {
    SceneObject* screen = engine::Template::Instantiate("MainScreen", canvas);
    const auto counted = [&] {
        std::string texts;
        // Joins the labels of the bar with semicolons, so that the expected number must stand at
        // the end of a label.
        screen->Find("bar")->ForEachInChildren<Label>([&](Label& label) { texts += label.Text() + ";"; });
        return texts;
    };
    RunFrames(2);
    const std::string before = counted();
    // Two levels of the same technology count as two results.
    for (const int level : {5, 6}) TechStateTools::RecordResearchFinished(*contexts, "Tech.Farm", level);
    RunFrames(1);
    EXPECT_THAT(counted(), HasSubstr("2;"));
    TechStateTools::ClearResearchFinishedQueue(*contexts);
    RunFrames(1);
    EXPECT_EQ(counted(), before);
}

TEST_F(HudTests, TheNextTilesPriceIsNamedAlsoWhileResearchGivesLand) {
    SceneObject* next = engine::Template::Instantiate("NextLand", canvas);
    RunFrames(1);
    const auto text = [&] {
        // Putting the cost back unchanged makes the label write its text anew.
        contexts->viewModel->ReplaceNextSettlementCost(contexts->viewModel->nextSettlementCost());
        RunFrames(1);
        return Find<Label>(next, "text")->Text();
    };
    realm->Stock().Clear();
    // Clearing the stock happens in place, so the table is put back to signal it. With nothing in
    // store the price cannot be met.
    realm->Castle().ReplaceResourceTable(realm->Castle().resourceTable());
    realm->Play(1);
    EXPECT_THAT(text(), HasSubstr("to go"));
}

/// What changes while a popup shows adds up, against the rate when the last one closed.
TEST_F(HudTests, ChangesOfARateShowForThreeSeconds) {
    realm->Play(20, 0.1f);
    SceneObject* popup = Build("Test: EconomyChange(Food)\n");
    // Sets the rate, lets five frames pass and returns the difference shown, or an empty text
    // while the popup is hidden.
    const auto change = [&](double rate) {
        SetRate(rate);
        RunFrames(5);
        return popup->Find("pill")->IsActive() ? Find<Label>(popup, "pill/delta")->Text() : "";
    };
    EXPECT_EQ(change(1000), "") << "the first rate is no change";
    // A change of 0.9 is too small to show.
    EXPECT_EQ(change(1000.9), "");
    EXPECT_THAT(change(1010), HasSubstr("+10"));
    RunFrames(120);
    // The result is 990 - 1000 = -10 and not -20, because the popup is still open and counts from
    // the rate before it opened.
    EXPECT_THAT(change(990), HasSubstr("-10"));
    // 5 + 170 frames after the change the popup still shows, and 15 later it is gone. Three
    // seconds are 180 frames at 60 per second.
    RunFrames(170);
    EXPECT_TRUE(popup->Find("pill")->IsActive());
    RunFrames(15);
    EXPECT_FALSE(popup->Find("pill")->IsActive());
    // The last popup closed at 990, so this is the rate that counts now.
    EXPECT_THAT(change(1000), HasSubstr("+10"));
    RunFrames(200);
    EconomyResult& last = *contexts->resourceCollectors->resourceTransportEconomyResult().Data;
    last.WithBacklog.Buildings.emplace_back();
    EXPECT_EQ(change(0), "") << "what was solved for the time away has no rates";
    last.WithoutBacklog.Buildings.emplace_back();
    // Had the 0 been taken as a rate, this would show +1000. The rate to compare with is still
    // 1000.
    EXPECT_EQ(change(1000), "");
}

TEST_F(HudTests, BookmarksAreKeptOnTheirCellsAndVisitedInTurn) {
    engine::Template::Instantiate("CameraRig");
    SceneObject* built = Build(
        "Test: Area\n"
        "  next: GoButton(\"Next\") + CycleThroughBookmarkFlagsButton\n"
        "  mark: Switch + ToggleCellBookmarkFlagButton\n");
    SceneObject* next = built->Find("next");
    auto* mark = Find<engine::Toggle>(built, "mark");
    // Without a bookmark there is nowhere to go, so the button is hidden.
    EXPECT_FALSE(next->IsActive());
    const HexCoord places[] = {{0, 0}, {1, 0}};
    for (const HexCoord place : places) {
        contexts->input->ReplaceSelectedGridCell(place);
        RunFrames(1);
        // The switch follows the selected cell: it is off at the second cell although the first
        // has just been marked.
        EXPECT_FALSE(mark->IsOn());
        mark->SetOn(true);
        EXPECT_TRUE(CellStateTools::HasAllCellStateFlags(realm->Cell(place), CellStates::HasCellBookmark));
    }
    EXPECT_TRUE(next->IsActive());
    std::vector<HexCoord> seen;
    // Four presses over two bookmarks go round twice. Which of them comes first is left open.
    for (int i = 0; i < 4; ++i) {
        next->Get<engine::Button>()->OnSubmit();
        seen.push_back(contexts->input->selectedGridCell().CellPos);
    }
    EXPECT_NE(seen[0], seen[1]);
    EXPECT_EQ(seen[0], seen[2]);
    for (const HexCoord place : places) {
        // The cell is selected again first, so that the switch is on and setting it off removes
        // this cell's bookmark.
        contexts->input->ReplaceSelectedGridCell(place);
        RunFrames(1);
        mark->SetOn(false);
    }
    EXPECT_FALSE(next->IsActive());
}

TEST_F(HudTests, OnlyAGameThatRunsWithoutASaveIsWarnedOf) {
    SceneObject* warning = Build("Test: SaveWarningView\n");
    // The time of the last save is shared between tests and must not carry over from an earlier
    // one.
    SaveGameTools::ResetLastSaveTime();
    const auto run = [](int seconds) {
        // Steps of 0.1 seconds, ten for each second.
        for (int i = 0; i < seconds * 10; ++i) engine::RunFrame(0.1);
    };
    run(2);
    // A single frame that lasts a whole day. It must not count as a day of play without a save:
    // the warning is still absent 10 seconds later and there after 20.
    engine::RunFrame(86400);  // asleep
    run(10);
    EXPECT_FALSE(warning->Find("panel")->IsActive()) << "the save after the absence is yet to come";
    run(10);
    EXPECT_TRUE(warning->Find("panel")->IsActive());
}

}  // namespace
}  // namespace game
