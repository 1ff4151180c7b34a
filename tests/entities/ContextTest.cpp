#include <gtest/gtest.h>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ReactiveSystem.h"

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
    EXPECT_EQ(cell->ToString(), "E0(*5)(Building, GrdPos[1,2], L_3, PlayerOwned)");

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

}  // namespace
}  // namespace game
