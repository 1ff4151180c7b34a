#include <gmock/gmock.h>

#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace game {
namespace {

using namespace GridEntityExt;

class Cells : public testing::Test {
protected:
    Cells() {
        const auto shape =
            std::make_shared<MyExplicitShape2>(MyHexShape{HexCoord::Zero, 5}, CoordRect{{-4, -4}, {9, 9}});
        game.SetTerrainEntityGrid(Grid2<EntityRef<GameEntity>>(shape));
    }
    Contexts contexts;
    GameContext& game = *contexts.game;
};

TEST_F(Cells, AreFoundByTheirPlace) {
    int changes = 0;
    const auto listening =
        game.GetGroup(GameMatcher::TerrainEntityGrid)->OnEntityUpdated.Subscribe([&](GameEntity&, int, void*, void*) {
            ++changes;
        });
    GameEntity& castle = EnsureGridEntity(game, HexCoord::Zero);
    EXPECT_EQ(&EnsureGridEntity(game, HexCoord::Zero), &castle);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(GetCastleCell(game), &castle);
    EXPECT_EQ(GetCellPosition(EnsureGridEntity(game, {-2, 4})), HexCoord(-2, 4));

    EXPECT_EQ(GetGridEntity(game, {4, 4}), nullptr);
    EXPECT_EQ(GetGridEntitySafe(game, {50, 0}), nullptr);
    EXPECT_THROW(GetGridEntity(game, {50, 0}), std::out_of_range);
    EXPECT_EQ(GetSelectedCellEntity(contexts), nullptr);
    contexts.input->SetSelectedGridCell(HexCoord::Zero);
    EXPECT_EQ(GetSelectedCellEntity(contexts), &castle);

    game.SetMapVersion(1, 4);
    EXPECT_EQ(GetCellPosition(*GetCastleCell(game)), HexCoord(-2, 4));
    game.DestroyEntity(&castle);
    EXPECT_EQ(GetGridEntity(game, HexCoord::Zero), nullptr);
}

TEST_F(Cells, WaitsTakeOverWhatTheLastOneTookTooLong) {
    game.SetCurrentTime(10);
    GameEntity& cart = *game.CreateEntity();
    cart.AddWaitTimeOvershoot(0.5f);
    AddWaitWithTimestampHandleOvershoot(cart, game, 3);
    EXPECT_TRUE(cart.isWaiting());
    EXPECT_FALSE(cart.hasWaitTimeOvershoot());
    EXPECT_EQ(cart.timestamp().Time, 13);
    EXPECT_EQ(cart.timestamp().Offset, 0.5f);
}

TEST_F(Cells, ObserverTellsOfEachChangeOfItsEntity) {
    std::vector<int> changed;
    EntityChangeObserver<GameEntity> observer;
    const auto listening =
        observer.OnChanged.Subscribe([&](GameEntity&, int index, void*) { changed.push_back(index); });
    GameEntity* cell = game.CreateEntity();
    observer.SetObservationTarget(cell);
    cell->AddLevel(1);
    observer.SetObservationTarget(cell);
    cell->ReplaceLevel(2);
    cell->RemoveLevel();
    EXPECT_THAT(changed,
                ElementsAre(GameComponentsLookup::Level, GameComponentsLookup::Level, GameComponentsLookup::Level));

    // The context uses the object again for the next entity.
    game.DestroyEntity(cell);
    GameEntity* next = game.CreateEntity();
    ASSERT_EQ(next, cell);
    changed.clear();
    next->AddLevel(1);
    EXPECT_THAT(changed, IsEmpty());
    observer.SetObservationTarget(next);
    next->RemoveLevel();
    EXPECT_THAT(changed, ElementsAre(GameComponentsLookup::Level));
    observer.SetObservationTarget(nullptr);
    next->AddLevel(1);
    EXPECT_EQ(changed.size(), 1u);
}

TEST_F(Cells, GroupObserverTellsWhenInterestBeginsAndCeases) {
    using CellStateTools::AddCellStateFlags;
    using CellStateTools::RemoveCellStateFlags;
    GameEntity* cells[3];
    for (GameEntity*& cell : cells) {
        cell = game.CreateEntity();
        cell->AddBuilding(BuildingType::Farm);
        cell->isPlayerOwned(true);
    }
    auto& [village, farm, other] = cells;
    AddCellStateFlags(*village, CellStates::AffectedByVillage);
    AddCellStateFlags(*farm, CellStates::OutputStorageFull);

    std::vector<std::pair<GameEntity*, bool>> told;
    CellStateChangeGroupObserver observer(CellStates::AffectedByVillage);
    const auto listening = observer.OnChanged.Subscribe(
        [&](GameEntity& cell, const CellState* state) { told.emplace_back(&cell, state != nullptr); });
    observer.UpdateGroupObservation(
        game.GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned, GameMatcher::CellState)));

    struct {
        const char* what;
        std::function<void()> change;
        std::vector<std::pair<GameEntity*, bool>> told;
    } const steps[] = {
        {"another flag", [&] { AddCellStateFlags(*village, CellStates::IngressStalled); }, {}},
        {"gains the flag", [&] { AddCellStateFlags(*farm, CellStates::AffectedByVillage); }, {{farm, true}}},
        {"loses it", [&] { RemoveCellStateFlags(*farm, CellStates::AffectedByVillage); }, {{farm, true}}},
        {"joins with it", [&] { AddCellStateFlags(*other, CellStates::AffectedByVillage); }, {{other, true}}},
        {"leaves", [&] { other->RemoveCellState(); }, {{other, false}}},
        {"another component", [&] { village->ReplaceBuilding(BuildingType::Kiln); }, {}},
        {"another component, asked for",
         [&] {
             observer.TriggerChangeOnOtherComponents = true;
             village->ReplaceBuilding(BuildingType::Farm);
         },
         {{village, true}}},
    };
    for (const auto& step : steps) {
        told.clear();
        step.change();
        EXPECT_EQ(told, step.told) << step.what;
    }
}

TEST(ContextsExt, KnowItemsAndDefaults) {
    using namespace GameMetaStateContextsExt;
    Contexts contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    EXPECT_EQ(GameContextExt::GetCurrentMapId(*contexts.game), -1);
    EXPECT_EQ(ViewModelContextExt::GetUiMode(*contexts.viewModel), GameUiMode_Mode::Normal);
    EXPECT_EQ(GetHighestPlayedMapId(meta), 0);
    EXPECT_EQ(GetHighestGovernorItemId(meta), -1);

    GameMetaStateEntity* items[3];
    for (const int id : {3, 7, 9}) {
        GameMetaStateEntity*& item = items[id / 3 - 1];
        item = meta.CreateEntity();
        item->AddItemId(id);
        if (id < 9) item->AddGovernorTraits({}, {});
    }
    EXPECT_EQ(GetHighestGovernorItemId(meta), 7);
    EXPECT_EQ(GetHighestInventoryItemId(meta), 9);

    GameMetaStateEntity* transaction = meta.CreateEntity();
    transaction->AddTxItemsCreated({9, 5, 3});
    transaction->AddTxItemsConsumed({9, 5, 3});
    EXPECT_THAT(GameMetaStateEntityExt::GetCreatedEntities(*transaction, meta), ElementsAre(items[2], items[0]));
    EXPECT_THAT(GameMetaStateEntityExt::GetConsumedEntities(*transaction, meta),
                ElementsAre(items[2], nullptr, items[0]));
    EXPECT_THAT(GameMetaStateEntityExt::GetConsumedEntitiesFiltered(*transaction, meta,
                                                                    GameMetaStateEntityExt::IsInventoryItem),
                ElementsAre(items[2]));
    EXPECT_EQ(GameMetaStateEntityExt::GetItemDataVersion(*transaction), 15);
}

}  // namespace
}  // namespace game
