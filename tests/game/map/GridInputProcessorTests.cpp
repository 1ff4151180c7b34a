#include "engine/time/Clock.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/GridInputProcessor.h"
#include "tests/game/SmallMap.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Mode = GameUiMode_Mode;

class GridInputProcessorTests : public SmallMap {
protected:
    static constexpr HexCoord kCell{1, 1}, kOther{-1, 0}, kNothing = HexCoord::Invalid;

    GridInputProcessorTests() { ViewModelTools::CreateIndex(*contexts.viewModel); }

    /// Answers the selected cell.
    HexCoord Tap(HexCoord place, double secondsAfterTheLast = 10) {
        const double pressTime = engine::Clock::Main().RealTimeSinceStart() + secondsAfterTheLast;
        engine::Clock::Main().Advance(secondsAfterTheLast + 0.15);
        input.CreateEntity()->AddGridTouchInput(place, pressTime);
        processor.Execute();
        processor.Cleanup();
        return input.hasSelectedGridCell() ? input.selectedGridCell().CellPos : kNothing;
    }
    int CollectCommands() { return input.GetGroup(InputMatcher::CollectInputCommand)->count(); }
    /// Where what is asked to be built, levels and delay.
    std::vector<std::tuple<HexCoord, BuildingType, int, int>> BuildCommands() {
        std::vector<std::tuple<HexCoord, BuildingType, int, int>> commands;
        for (InputEntity* entity : input.GetGroup(InputMatcher::BuildInputCommand)->GetEntities()) {
            const BuildInputCommand& command = entity->buildInputCommand();
            commands.emplace_back(command.TargetPos, command.Type, command.Amount, command.TickDelay);
            input.DestroyEntity(entity);
        }
        return commands;
    }

    InputContext& input = *contexts.input;
    GridInputProcessor processor{contexts};
};

TEST_F(GridInputProcessorTests, TapsSelectAndDeselect) {
    EXPECT_EQ(Tap(kCell), kCell);
    EXPECT_EQ(Tap(kOther), kOther);
    EXPECT_EQ(Tap({9, 9}), kOther) << "there is no such cell";
    EXPECT_EQ(Tap(kOther), kNothing);
    contexts.viewModel->SetSelectedBuildTypeForConstruction(BuildingType::Farm);
    Tap(kCell);
    EXPECT_EQ(Tap(kCell), kCell) << "a building is being placed";

    for (int i = 0; i < 20; ++i) Tap(kCell);
    EXPECT_LT(input.GetGroup(InputMatcher::GridTouchInput)->count(), 10);
}

TEST_F(GridInputProcessorTests, ASecondTapCollects) {
    At(kCell).AddResourceProducer({}, 0);
    At(kCell).AddResourceTable({{ResourceType::Food, 5}});
    EXPECT_EQ(Tap(kCell), kCell);
    EXPECT_EQ(Tap(kCell, 0.2), kCell);
    EXPECT_EQ(CollectCommands(), 1);
    EXPECT_EQ(Tap(kCell, 0.5), kNothing);
    EXPECT_EQ(CollectCommands(), 2);
    EXPECT_EQ(Tap(kCell, 1), kCell);
    EXPECT_EQ(CollectCommands(), 2);
    EXPECT_EQ(Tap(kCell, 0.2), kCell);
    At(kCell).ReplaceResourceTable({});
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Tap(kCell, 0.2), kCell) << "one tap too many lets nothing go";
}

TEST_F(GridInputProcessorTests, TheModeAndTheTutorialSayWhichTapsCount) {
    const std::pair<Mode, bool> modes[] = {{Mode::Normal, true},
                                           {Mode::Claim | Mode::Link, true},
                                           {Mode::Link, false},
                                           {Mode::Normal | Mode::Upgrade, false},
                                           {Mode::MultiClaim, false}};
    for (const auto& [mode, counts] : modes) {
        contexts.viewModel->ReplaceGameUiMode(mode);
        EXPECT_EQ(Tap(kCell) == kCell, counts) << static_cast<int>(mode);
        if (input.hasSelectedGridCell()) input.RemoveSelectedGridCell();
    }
    contexts.viewModel->ReplaceGameUiMode(Mode::Normal);
    input.CreateEntity()->AddGridInputWhiteList(kCell);
    EXPECT_EQ(Tap(kOther), kNothing);
    EXPECT_EQ(Tap(kCell), kCell);
    EXPECT_EQ(Tap(kCell), kCell) << "the tutorial keeps it selected";
}

TEST_F(GridInputProcessorTests, ATapClaimsWhileManyTilesAreClaimed) {
    contexts.viewModel->ReplaceGameUiMode(Mode::Claim | Mode::MultiClaim);
    Tap(kCell);
    EXPECT_THAT(BuildCommands(), IsEmpty()) << "nothing is known of the cell";
    auto& info = ViewModelTools::EnsureViewModel(*contexts.viewModel, At(kCell)).CreateActionableCellInfo();
    info.CanSettle = true;
    ViewModelTools::EnsureViewModel(*contexts.viewModel, At(kCell)).AddActionableCellInfo(info);
    EXPECT_EQ(Tap(kCell), kNothing);
    EXPECT_THAT(BuildCommands(), ElementsAre(std::tuple(kCell, BuildingType::Settlement, 0, 0)));

    // Behind water, the claim brings its bridge.
    SetTerrain({0, 1}, TerrainType::Water);
    At(kCell).ReplaceLockState(LockStates::UnlockableWithBridge, HexCoord{0, 1});
    Tap(kCell);
    EXPECT_THAT(BuildCommands(), ElementsAre(std::tuple(HexCoord{0, 1}, BuildingType::Bridge, 1, 0),
                                             std::tuple(kCell, BuildingType::Settlement, 1, 2)));
}

}  // namespace
}  // namespace game
