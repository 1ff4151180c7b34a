#include <gtest/gtest.h>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ReactiveSystem.h"
#include "tests/Allocations.h"

namespace game {
namespace {

class LevelCounter : public ReactiveSystem<GameEntity> {
public:
    explicit LevelCounter(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level))) {}
    int levels = 0;

private:
    bool Filter(GameEntity& cell) override { return cell.hasLevel(); }
    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) levels += cell->level().Data;
    }
};

TEST(Entities, AccessorsGroupsAndLookupsWorkTogether) {
    Contexts contexts;
    LevelCounter counter(contexts);
    GameEntity* cell = contexts.game->CreateEntity();
    cell->AddBuilding(BuildingType::Farm);
    cell->AddLevel(3);
    cell->AddGridPosition({1, 2});
    cell->isPlayerOwned(true);
    EXPECT_EQ(cell->ToString(), "E0(*5)(B_Farm, GrdPos[1,2], L_3, Pwned)");

    cell->ReplaceLevel(4);
    counter.Execute();
    counter.Execute();
    EXPECT_EQ(counter.levels, 4);

    EXPECT_TRUE(contexts.game->GetEntitiesWithGridPosition({1, 2}).Contains(cell));
    cell->ReplaceGridPosition({2, 2});
    EXPECT_TRUE(contexts.game->GetEntitiesWithGridPosition({1, 2}).empty());

    contexts.game->ReplaceCurrentTime(5);
    contexts.game->ReplaceCurrentTime(6);
    EXPECT_EQ(contexts.game->currentTime().Time, 6);
    EXPECT_EQ(contexts.game->count(), 2);
}

TEST(Entities, NothingIsAllocatedOnceAllHasGrown) {
    GameContext game;
    Group<GameEntity>* owned = game.GetGroup(GameMatcher::AllOf(GameMatcher::Level, GameMatcher::PlayerOwned));
    const auto collector = game.CreateCollector(GameMatcher::Level, GroupEvent::AddedOrRemoved);
    const auto playRound = [&] {
        for (int i = 0; i < 50; ++i) {
            GameEntity* cell = game.CreateEntity();
            cell->AddLevel(i);
            cell->AddGridPosition({i, 0});
            cell->isPlayerOwned(true);
        }
        for (GameEntity* cell : owned->GetEntities()) {
            cell->ReplaceLevel(cell->level().Data + 1);
            cell->ReplaceGridPosition({cell->level().Data, 0});
            if (cell->level().Data % 3 == 0) cell->isPlayerOwned(false);
            for (GameEntity* other : owned->GetEntities()) other->level().Data += other == cell;
        }
        for (GameEntity* cell : game.GetEntities()) game.DestroyEntity(cell);
        collector->ClearCollectedEntities();
    };
    playRound();
    playRound();
    EXPECT_LE(CountAllocations(playRound), 0);
}

}  // namespace
}  // namespace game
