// What the interface knows of the cells: who follows the selected one, what could be done with each, and the totals.
#include "game/entities/CacheContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/rules/building/CellRules.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes down what it is told.
class Follower final : public SelectedCellObserverView {
public:
    std::vector<std::string> heard;

    // Hands over the record and leaves it empty, so each expectation sees only what was told since
    // the one before.
    std::vector<std::string> Heard() { return std::exchange(heard, {}); }
    void FollowAlways() { alwaysObserveSelection = true; }

private:
    // Only x is used, so the cells of a test must differ in x to be told apart.
    static std::string NameOf(const GameEntity* cell) {
        return cell ? std::to_string(GridEntityExt::GetCellPosition(*cell).x) : "none";
    }
    // Keeps level changes and calls without a cell; changes of other components are dropped, so
    // that the record stays short. The cell {1, 0} with a level of 7 gives "1 level 7", and a call
    // without a component gives the name alone.
    void HandleChange(GameEntity* cell, int index, void* component) override {
        const bool isTold = index == GameComponentsLookup::Level || !cell;
        if (isTold) heard.push_back(NameOf(cell) + (component ? " level " + LevelOf(component) : ""));
    }
    // The cast holds only for a Level component. For an existing cell the index test in
    // HandleChange sees to that.
    static std::string LevelOf(void* component) { return std::to_string(static_cast<Level*>(component)->Data); }
    void OnSelectionChanged(GameEntity* previous, GameEntity* current) override {
        heard.push_back(NameOf(previous) + " > " + NameOf(current));
    }
};

class CellModels : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        engine::Template::Instantiate("Land");
        realm = std::make_unique<Realm>();
        contexts = &realm->contexts;
        // The shared pointer is built on an empty one and owns nothing. The realm keeps the
        // contexts, so it must outlive every use of the shared instance.
        Contexts::SetSharedInstance({std::shared_ptr<void>(), contexts});
    }
    // The shared instance is cleared before the realm is freed, as it would otherwise point to
    // contexts that are gone. The errors are looked at last, so those of the teardown count too.
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        realm.reset();
        EXPECT_THAT(errors, IsEmpty());
    }

    /// A cell that can be claimed, and is seen.
    GameEntity& Border() {
        for (GameEntity* cell : contexts->game->GetEntitiesWithLockState(LockStates::Unlockable)) {
            if (cell->terrain().Type != TerrainType::Grassland) continue;
            // The view model is made here if there is none yet. It has to be visible, because the
            // info of an unseen cell is not brought up to date.
            ViewModelTools::EnsureViewModel(*contexts->viewModel, *cell).isVisible(true);
            return *cell;
        }
        throw std::runtime_error("there is no land left");
    }
    // Lets the realm run first, then reads what it has worked out. The result is null if the cell
    // has no view model or the model has no info. It points into the model, so the tests ask again
    // after each change.
    const ActionableCellInfo* InfoOf(GameEntity& cell) {
        realm->PlayFrames(60);
        const ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts->viewModel, cell);
        return model && model->hasActionableCellInfo() ? &model->actionableCellInfo() : nullptr;
    }
    const ResourceList& Available() { return contexts->viewModel->totalAvailableResources().Amount; }
    void SetStock(double food) {
        realm->Stock().Clear();
        realm->Stock().SetResource(ResourceType::Food, food);
        // The stock above is changed in place. Replacing the table with itself is what announces
        // the change.
        realm->Castle().ReplaceResourceTable(realm->Castle().resourceTable());
    }

    std::unique_ptr<Realm> realm;
    Contexts* contexts = nullptr;
};

TEST_F(CellModels, WhoFollowsTheSelectionIsToldAllOfTheCellAndItsChanges) {
    auto* follower = engine::SceneObject::Create("Follower", canvas)->Add<Follower>();
    engine::RunFrame();
    // Even without a selection the follower is told once at its start: first the empty cell, then
    // an empty change.
    EXPECT_THAT(follower->Heard(), ElementsAre("none", "none > none"));
    GameEntity &first = realm->Cell({0, 0}), &second = realm->Cell({1, 0});
    second.ReplaceLevel(7);
    contexts->input->ReplaceSelectedGridCell({0, 0});
    // A selection brings three notices: the components of the new cell, the cell as its own
    // predecessor, and then the real step from the old cell to the new one.
    EXPECT_THAT(follower->Heard(), ElementsAre("0 level 1", "0 > 0", "none > 0"));
    contexts->input->ReplaceSelectedGridCell({0, 0});
    EXPECT_THAT(follower->Heard(), IsEmpty());

    contexts->input->ReplaceSelectedGridCell({1, 0});
    EXPECT_THAT(follower->Heard(), ElementsAre("1 level 7", "1 > 1", "0 > 1"));
    // The first cell is no longer selected, so its new level goes unheard. It shows up later, when
    // the cell is selected again.
    first.ReplaceLevel(2);
    EXPECT_THAT(follower->Heard(), IsEmpty());
    second.ReplaceLevel(8);
    second.RemoveLevel();
    // The second entry comes from the removal, which still hands over the old component with its
    // 8.
    EXPECT_THAT(follower->Heard(), ElementsAre("1 level 8", "1 level 8"));

    follower->Object().SetActive(false);
    contexts->input->ReplaceSelectedGridCell({0, 0});
    EXPECT_THAT(follower->Heard(), IsEmpty());
    follower->Object().SetActive(true);
    // On waking it catches up with the present state only: there is no "1 > 0" for the selection
    // it slept through.
    EXPECT_THAT(follower->Heard(), ElementsAre("0 level 2", "0 > 0"));
    contexts->input->RemoveSelectedGridCell();
    EXPECT_THAT(follower->Heard(), ElementsAre("none", "none > none", "0 > none"));

    follower->FollowAlways();
    follower->Object().SetActive(false);
    contexts->input->ReplaceSelectedGridCell({0, 0});
    EXPECT_THAT(follower->Heard(), ElementsAre("0 level 2", "0 > 0", "none > 0"));
    first.ReplaceLevel(3);
    EXPECT_THAT(follower->Heard(), IsEmpty()) << "of the cell's changes it hears only while it is active";
}

TEST_F(CellModels, LandTellsWhetherItCanBeHadNow) {
    GameEntity& cell = Border();
    const ActionableCellInfo* info = InfoOf(cell);
    ASSERT_TRUE(info);
    EXPECT_TRUE(info->AllowedToSettle && info->CanSettle && info->CanClaimForFreeTech) << "research gives it";

    // Without the cache entry the claim is no longer free, so from here on the food in stock
    // decides.
    contexts->cache->ReplaceFreelandCache({});
    SetStock(0);
    info = InfoOf(cell);
    EXPECT_TRUE(info->AllowedToSettle);
    EXPECT_FALSE(info->CanSettle || info->CanClaimForFreeTech);
    EXPECT_GT(info->Cost[ResourceType::Food], 0);
    SetStock(1e9);
    EXPECT_TRUE(InfoOf(cell)->CanSettle);

    // Count stands for a cell without a building, so that the former state can be put back below.
    const auto before = cell.hasBuilding() ? cell.building().Data : BuildingType::Count;
    cell.ReplaceBuilding(BuildingType::BanditSmall);
    info = InfoOf(cell);
    EXPECT_TRUE(info->CanClearBandit);
    EXPECT_FALSE(info->CanSettle);
    before == BuildingType::Count ? cell.RemoveBuilding() : cell.ReplaceBuilding(before);

    // The bandit is already gone, but no frame has run since. Hiding the cell now keeps the old
    // info, which still offers to clear it.
    ViewModelTools::GetViewModel(*contexts->viewModel, cell)->isVisible(false);
    SetStock(0);
    EXPECT_TRUE(InfoOf(cell)->CanClearBandit) << "what nobody sees is left as it is";
    // Locking works on unseen cells as well: the info is taken away, not just left to age.
    cell.ReplaceLockState(LockStates::Locked, {});
    EXPECT_FALSE(InfoOf(cell));
}

TEST_F(CellModels, BuildingsTellHowNearTheirUpgradeIs) {
    GameEntity& castle = realm->Castle();
    realm->FillTheStores();
    castle.ReplaceResourceTable(castle.resourceTable());
    ASSERT_TRUE(InfoOf(castle));
    EXPECT_TRUE(InfoOf(castle)->CanUpgrade);
    // A quarter of the food price is more than nothing but less than half, which is the range
    // expected of PercentPayable.
    SetStock(BalanceTools::UpgradeCost(BuildingType::Castle, 1, 1)[ResourceType::Food] / 4);
    const ActionableCellInfo* info = InfoOf(castle);
    ASSERT_TRUE(info);
    EXPECT_FALSE(info->CanUpgrade);
    EXPECT_GT(info->PercentPayable, 0);
    EXPECT_LT(info->PercentPayable, 0.5f);
    SetStock(0);
    // With nothing to pay from, the castle has no info at all, rather than one with zero percent.
    EXPECT_FALSE(InfoOf(castle));
}

TEST_F(CellModels, TotalsAreCountedOnceAFrameButConstructionsAtOnce) {
    int told = 0;
    const auto listening =
        contexts->viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)->Listen(GroupEvent::Added, [&] {
            ++told;
        });
    // Ten changes from 100 to 1000 within one frame must lead to a single notice that carries the
    // last value.
    for (int i = 1; i <= 10; ++i) SetStock(100 * i);
    EXPECT_EQ(told, 0);
    realm->PlayFrames(1);
    EXPECT_EQ(told, 1);
    EXPECT_EQ(Available()[ResourceType::Food], 1000);
    SetStock(1000);
    realm->PlayFrames(1);
    EXPECT_EQ(told, 1) << "nothing has changed";

    GameEntity& cell = Border();
    Construction& construction = cell.CreateConstruction();
    // Starts from empty values, so the 300 food set below is all that this construction still
    // claims.
    construction = {};
    construction.Type = BuildingType::Settlement;
    construction.ResourcesLeft.SetResource(ResourceType::Food, 300);
    cell.AddConstruction(construction);
    // No frame has been played since the construction was added: 1000 in stock less the 300 still
    // to be paid leaves 700.
    EXPECT_EQ(Available()[ResourceType::Food], 700);
}

}  // namespace
}  // namespace game
