/*
 * Tests the upgrade panel against a living kingdom: what it shows, what it promises and which
 * orders it lets through. The fixture founds the kingdom, plays it for a moment and then builds a
 * bare interface with a UiController in it. A test selects a cell, which feeds the view model,
 * reads the numbers through Info and presses the real button, whose order waits in the input
 * context until the game plays on. Many checks depend on whether frames run between two of these
 * steps, so Wait calls must not be added or dropped lightly.
 */
#include <cstdlib>
#include <filesystem>

#include "engine/render/Renderer.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "game/content/Production.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/screens/building/UpgradeTargets.h"
#include "game/widgets/UiController.h"
#include "tests/Allocations.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using namespace engine;
using enum BuildingType;

/// A kingdom with every kind of building, and the panel of the one that is selected.
class BuildingPanel : public RealmFixture {
protected:
    BuildingPanel() : RealmFixture(kMap) {}

    void SetUp() override {
        RealmFixture::SetUp();
        Kingdom::Found(realm->contexts, 80);
        realm->Play(0.3f);
        // A small template stands in for the whole interface: a canvas with the controller, and
        // one area named "views".
        Template::Read("test.ui", "Test: Area + Canvas + AdjustCanvasToWideScreen + UiController\n  views: Area\n");
        ui = Template::Instantiate("Test")->Get<UiController>();
        RunFrame();
    }

    /// Until the game has answered and the panel shows it.
    void Wait() {
        realm->PlayFrames(3);
        RunFrame();
    }
    void Select(const GameEntity& cell) {
        // The cell is selected before the panel opens, and Wait then lets both the game and the
        // interface catch up.
        realm->contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
        ui->ShowUpgradeView(0);
        Wait();
    }
    /// One building of each kind.
    std::vector<GameEntity*> Kinds() {
        // A later cell of the same type takes the place of an earlier one, so one remains for each
        // type. Variants of a building count as types of their own here.
        OrderedMap<BuildingType, GameEntity*> kinds;
        for (GameEntity* cell : GameContextExt::GetTotalLandGroup(*realm->contexts.game)->GetEntities())
            if (cell->building().Data != Settlement) kinds[cell->building().Data] = cell;
        std::vector<GameEntity*> found;
        for (const auto& [kind, cell] : kinds) found.push_back(cell);
        return found;
    }
    // Compares after remapping, so a variant also answers to its basic type. A kind that is absent
    // throws, which ends the test with a clear message instead of a null cell.
    GameEntity& Of(BuildingType type) {
        for (GameEntity* cell : Kinds())
            if (BuildingTypeTools::RemapBuildingVariants(cell->building().Data) == type) return *cell;
        throw std::runtime_error("no " + ToString(type));
    }
    SceneObject& Panel() { return ui->UpgradeView->Object(); }
    Button& UpgradeButton() {
        return *Panel().Find("body/content/pages/UpgradePage/UpgradeRow/upgrade")->Get<Button>();
    }
    // Refers to the view model's own data, which changes as the game plays. Call it again after
    // each wait rather than keep the reference.
    const SelectedGridCellBuildInfo& Info() {
        return realm->contexts.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfo)
            ->GetSingleEntity()
            ->selectedGridCellBuildInfo();
    }
    // Counts the orders that still wait for the game. Once it has played on they are used up and
    // the count is back at 0.
    int Orders() { return realm->contexts.input->GetGroup(InputMatcher::BuildInputCommand)->count(); }

    static constexpr int kMap = 4;
    UiController* ui = nullptr;
};

/// Every panel fits every window. With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
TEST_F(BuildingPanel, ShowsEachKindOfBuilding) {
    const char* folder = std::getenv("WAINWRIGHT_PICTURES");
    for (const BuildingType type :
         {Farm, Bakery, FoodStore, Castle, University, Academy, VillageCenter, Bridge, Tunnel, TradingPost}) {
        Select(Of(type));
        // The farm comes first in the list, so this longer wait happens once, when the panel
        // opens.
        for (int i = 0; i < 20 && type == Farm; ++i) RunFrame();  // it comes up
        for (const auto& [width, height] : {std::pair{720, 1280}, {1600, 900}, {480, 800}}) {
            Window::Main().Resize(width, height);
            for (int i = 0; i < 4; ++i) RunFrame();
            EXPECT_THAT(Misplaced(Panel()), testing::ElementsAre()) << NameOf(type) << " at " << width;
            EXPECT_THAT(CutOff(Panel()), testing::ElementsAre()) << NameOf(type) << " at " << width;
            const std::string file = "panel-" + ToString(type) + "-" + std::to_string(width) + ".png";
            if (folder) SavePng(Renderer::TakePicture(), std::filesystem::path(folder) / file);
        }
    }
}

// Works in two passes: the first notes for each kind of building what the panel promises and
// orders the upgrade, the second compares the notes with what the game has made of it.
TEST_F(BuildingPanel, KeepsItsPromises) {
    // What governors bring grows with their homes, which are upgraded here too.
    for (GameMetaStateEntity* governor : GovernorTools::GetLivingGovernors(*realm->contexts.gameMetaState))
        if (governor->hasGridPosition()) governor->RemoveGridPosition();
    realm->PlayFrames(3);
    struct Promise {
        GameEntity* cell;
        int level;
        double production, capacity;
    };
    std::vector<Promise> promises;
    Panel().Find("header")->SetActive(false);  // drawing all those pictures takes its time
    for (GameEntity* cell : Kinds()) {
        Select(*cell);
        if (!UpgradeButton().IsInteractable()) continue;
        const ResourceType good = BalanceTools::ProducedResource(cell->building().Data);
        // The numbers are noted before the button is pressed, since they describe the level that
        // this press will buy.
        promises.push_back({cell, Info().NextLevel, Info().ProductionBoostNew[good], Info().TransportCapacityNew});
        UpgradeButton().OnSubmit();
    }
    Wait();
    // Buildings whose button is dead were skipped above, so this makes sure that enough are left
    // for the comparison to mean something.
    EXPECT_GT(promises.size(), 20);
    for (const auto& [cell, level, production, capacity] : promises) {
        const BuildingType type = cell->building().Data;
        const ResourceType good = BalanceTools::ProducedResource(type);
        // Rates of different levels cannot be compared, so a wrong level ends the test here.
        ASSERT_EQ(cell->level().Data, level) << NameOf(type);
        if (good != ResourceType::Count) {
            EXPECT_DOUBLE_EQ(cell->resourceProducer().AmountPerSecond[good], production) << NameOf(type);
        } else {
            // What makes no good is measured by what it can carry, and land connectors have a
            // capacity function of their own.
            const auto capacityOf = GridEntityExt::IsLandConnector(*cell) ? BalanceTools::LandConnectorCapacity
                                                                          : BalanceTools::ResourceCollectorCapacity;
            EXPECT_DOUBLE_EQ(capacityOf(cell, type, level, &realm->contexts), capacity) << NameOf(type);
        }
    }
}

/// Carts bring what the rates promise, so the player can go by the time that the button names.
TEST_F(BuildingPanel, CanBePaidWhenItSaysSo) {
    Of(Farm).ReplaceLevel(270);  // dear enough to be waited for
    realm->Play(60, 0.1f);
    Select(Of(Farm));
    const auto pass = [&](float seconds) {
        realm->Play(seconds);
        RunFrame();
    };
    // Empties every store and gives the castle plenty of food but just this much wood, so that
    // wood alone decides the wait. One second later the panel's new estimate is returned.
    const auto waitWith = [&](double wood) {
        for (GameEntity* store : realm->contexts.game->GetGroup(GameMatcher::GlobalResourceProvider)->GetEntities()) {
            ResourceTable& stock = store->resourceTable();
            stock.Amount.Clear();
            if (store == &realm->Castle()) stock.Amount = {{ResourceType::Food, 1e30}, {ResourceType::Wood, wood}};
            store->ReplaceResourceTable(stock);
        }
        pass(1);
        return Info().Eta;
    };
    constexpr double kWait = 60, kNextResult = 15;
    const double rate = realm->contexts.resourceCollectors->totalTransportByType().Current[ResourceType::Wood];
    // The stock is set so that exactly 60 seconds of transport are lacking. With a cost of 1000
    // and a rate of 5 it would be 1000 - 60 * 5 = 700, and the missing 300 take 60 seconds.
    const double promised = waitWith(Info().BuildCost[ResourceType::Wood] - kWait * rate);
    EXPECT_NEAR(promised, kWait, 5);

    double waited = 0;
    // Each round plays one second, so the counter is the time waited. It gives up after 120
    // seconds.
    for (; !UpgradeButton().IsInteractable() && waited < 2 * kWait; ++waited) pass(1);
    // Carts bring wood in loads rather than evenly, hence the margin: a promise of 60 seconds may
    // come true between 45 and 75.
    EXPECT_NEAR(waited, promised, kNextResult);
}

TEST_F(BuildingPanel, ShowsAnotherBuildingInTheNextFrame) {
    for (const BuildingType type : {Farm, FoodStore, Bakery}) {
        const GameEntity& cell = Of(type);
        // Select opens the panel for the first building. After that just the selection changes,
        // and one game frame and one interface frame must be enough for title, numbers and button.
        if (type == Farm) Select(cell);
        realm->contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
        realm->PlayFrames(1);
        RunFrame();
        EXPECT_EQ(Panel().Find("header/Column/title")->Get<Label>()->Text(), BuildingTypeTools::GetName(type));
        EXPECT_EQ(Info().Type, type);
        EXPECT_TRUE(UpgradeButton().IsInteractable()) << NameOf(type);
    }
}

/// Between what the player saw and his tap the world may have changed.
TEST_F(BuildingPanel, OrdersOnlyWhatItShows) {
    GameEntity& farm = Of(Farm);
    Select(farm);
    UpgradeButton().OnSubmit();
    // No frame runs between the two taps, so the first order is still waiting when the second tap
    // comes.
    UpgradeButton().OnSubmit();
    EXPECT_EQ(Orders(), 1) << "two taps in a frame";
    Wait();

    // The building changes without a frame, so the panel still shows the farm when the tap comes.
    farm.ReplaceBuilding(Bakery);
    UpgradeButton().OnSubmit();
    EXPECT_EQ(Orders(), 0) << "another building stands there now";
    farm.ReplaceBuilding(Farm);
    // The panel now shows the bakery. The selection then moves to the farm without a frame, so
    // price and selected cell do not belong together.
    Select(Of(Bakery));
    realm->contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(farm));
    UpgradeButton().OnSubmit();
    EXPECT_EQ(Orders(), 0) << "the price of the cell before is still shown";
    // Lets the panel show the farm again, so that the tap below fails for the missing building and
    // not for an old price.
    Wait();
    farm.RemoveBuilding();
    UpgradeButton().OnSubmit();
    EXPECT_EQ(Orders(), 0);
}

TEST_F(BuildingPanel, UpgradesByTheChosenAmountAndOpensTheRowWhenHeld) {
    realm->contexts.gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    GameEntity& farm = Of(Farm);
    const int level = farm.level().Data;
    Select(farm);
    // One press on the amount button goes from single levels to ten at a time.
    Panel().Find("body/content/pages/UpgradePage/UpgradeRow/amount")->Get<Button>()->OnSubmit();
    Wait();
    EXPECT_EQ(Info().Amount, 10);
    UpgradeButton().OnSubmit();
    Wait();
    EXPECT_EQ(farm.level().Data, level + 10);

    SceneObject* row = Panel().Find("body/content/pages/UpgradePage/levels");
    EXPECT_FALSE(row->IsActive());
    // Holding the button for half a second opens the row of levels and must not order anything.
    Play("hold UpgradeRow/upgrade 0.5");
    EXPECT_TRUE(row->IsActive());
    EXPECT_EQ(farm.level().Data, level + 10) << "a long press is no tap";
    Play("tap slot/button");
    Wait();
    // How far a slot leads depends on the targets chosen for it, so the test asks just for a rise.
    EXPECT_GT(farm.level().Data, level + 10);
    EXPECT_TRUE(row->IsActive()) << "for the next one";
    Window::Main().Resize(1280, 720);
    for (int i = 0; i < 4; ++i) RunFrame();
    EXPECT_THAT(Misplaced(Panel()), testing::ElementsAre()) << "all five are in reach";
}

/// Who taps fast learns of the long press, a few times.
TEST_F(BuildingPanel, TellsOfTheLongPress) {
    Select(Of(Farm));
    SceneObject* hint = Panel().Find("body/content/pages/UpgradePage/UpgradeRow/hold");
    for (int i = 0; i < 30; ++i) RunFrame();
    // Five rounds of six quick taps. The hint comes after the sixth tap in the first four rounds
    // and stays away in the fifth; 100 frames later it is gone again.
    for (int run = 0; run < 5; ++run) {
        for (int tap = 1; tap <= 6; ++tap) {
            EXPECT_FALSE(hint->IsActive()) << "before tap " << tap;
            UpgradeButton().OnSubmit();
            RunFrame();
        }
        EXPECT_EQ(hint->IsActive(), run < 4);
        for (int i = 0; i < 100; ++i) RunFrame();
        EXPECT_FALSE(hint->IsActive());
    }
}

TEST_F(BuildingPanel, ExplainsWhyTheCastleWaits) {
    // The count lives in the preferences, so it is set back before the test relies on it.
    Preferences::Main().SetInt("ETATooHighHintCount", 0);
    Select(Of(Castle));
    ViewModelEntity* model =
        realm->contexts.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfo)->GetSingleEntity();
    SceneObject* button = Panel().Find("body/content/pages/UpgradePage/UpgradeRow/wait");
    // Writes the estimate straight into the view model and runs an interface frame only. A step of
    // the game could work out the estimate anew and overwrite it.
    const auto isOffered = [&](double eta, double prestige) {
        realm->contexts.gameMetaState->ReplacePrestige(prestige);
        model->selectedGridCellBuildInfo().Eta = eta;
        model->ReplaceSelectedGridCellBuildInfo(model->selectedGridCellBuildInfo());
        RunFrame();
        return button->IsActive();
    };
    // 10,800 seconds are three hours. Exactly three hours bring no offer, half a second more does,
    // and with high prestige the same wait brings none.
    EXPECT_FALSE(isOffered(10'800, 50));
    EXPECT_TRUE(isOffered(10'800.5, 50));
    EXPECT_FALSE(isOffered(10'800.5, 100'000));
    // With 29 already counted one more offer appears, and the next identical request gets none.
    Preferences::Main().SetInt("ETATooHighHintCount", 29);
    EXPECT_TRUE(isOffered(20'000, 50));
    EXPECT_FALSE(isOffered(20'000, 50)) << "often enough on this device";
}

TEST_F(BuildingPanel, CostsNothingWhileNothingChanges) {
    Select(Of(FoodStore));
    // Two seconds' worth of frames at 60 a second let the panel settle before one is measured.
    for (int i = 0; i < 120; ++i) RunFrame();
    EXPECT_LE(CountAllocations([] { RunFrame(); }), 0);
}

// The results are steps to add to the level, not levels: from 7 the steps 3, 13, 18 and 43 lead to
// 10, 20, 25 and 50.
TEST(UpgradeTargets, AreTheMostUsefulLevels) {
    using testing::ElementsAre;
    constexpr int kAny = 1'000'000;
    EXPECT_THAT(UpgradeTargets::Choose(Farm, 7, 30, kAny), ElementsAre(3, 13, 18, 43));
    EXPECT_THAT(UpgradeTargets::Choose(Farm, 7, 0, kAny), ElementsAre(3, 13, 18, 43));
    // The last argument is the highest level allowed. With 12 the step to 10 fits and the one to
    // 20 does not; with 7, the present level, nothing is left.
    EXPECT_THAT(UpgradeTargets::Choose(Farm, 7, 30, 12), ElementsAre(3));
    EXPECT_THAT(UpgradeTargets::Choose(Farm, 7, 30, 7), ElementsAre());
    // From 60 these steps lead to 200, 300, 400 and 500, and the largest, 440, is still within the
    // 450 given.
    EXPECT_THAT(UpgradeTargets::Choose(Farm, 60, 450, kAny), ElementsAre(140, 240, 340, 440)) << "all can be paid";
    const GameContent content;
    // A building that already stands at its highest level has no targets.
    EXPECT_THAT(UpgradeTargets::Choose(TradingPost, 1, 0, 1), ElementsAre());
    // From 100 the steps lead to 105, 110, 125 and 150.
    EXPECT_THAT(UpgradeTargets::Choose(University, 100, 50, kAny), ElementsAre(5, 10, 25, 50));
}

}  // namespace
}  // namespace game
