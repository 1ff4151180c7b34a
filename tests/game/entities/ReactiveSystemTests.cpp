/*
 * Checks which entities a reactive system passes on in a run, and in what order. Adding or
 * replacing a level puts an entity into the system's collector; Run empties the record, executes,
 * and returns the creation indexes noted by React, which calls the test's own act after each note.
 * Since act runs in the middle of a pass, the tests use it to change levels, run the system again
 * or throw.
 */
#include <gmock/gmock.h>

#include "game/entities/GameContext.h"
#include "game/entities/ReactiveSystem.h"

namespace game {
namespace {

using testing::ElementsAre;

class LevelSystem : public ReactiveSystem<GameEntity> {
public:
    explicit LevelSystem(GameContext& game) : ReactiveSystem(game.CreateCollector(GameMatcher::Level)) {}
    using ReactiveSystem::MarkDirty;

    std::vector<int> Run() {
        seen_.clear();
        Execute();
        return seen_;
    }
    std::function<void(GameEntity&)> act = [](GameEntity&) {};

private:
    bool Filter(GameEntity& cell) override { return cell.hasLevel(); }
    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            seen_.push_back(cell->creationIndex());
            act(*cell);
        }
    }
    std::vector<int> seen_;
};

class ReactiveSystems : public testing::Test {
protected:
    GameEntity* Cell(int level) {
        GameEntity* cell = game.CreateEntity();
        cell->AddLevel(level);
        return cell;
    }
    GameContext game;
    // Must stand after game: the collector is made from the context, which has to exist first.
    LevelSystem system{game};
};

TEST_F(ReactiveSystems, SeeEachEntityOnceAndTheirOwnChangesInTheNextRun) {
    GameEntity* first = Cell(1);
    GameEntity* second = Cell(1);
    first->ReplaceLevel(2);
    // The first run raises both cells to 3, and those changes fill the second run. There the
    // condition fails, so the third has nothing left.
    system.act = [](GameEntity& cell) {
        if (cell.level().Data < 3) cell.ReplaceLevel(3);
    };
    EXPECT_THAT(system.Run(), ElementsAre(0, 1));
    EXPECT_THAT(system.Run(), ElementsAre(0, 1));
    EXPECT_THAT(system.Run(), ElementsAre());

    second->ReplaceLevel(4);
    game.DestroyEntity(second);
    Cell(5);
    EXPECT_THAT(system.Run(), ElementsAre(2)) << "the destroyed one is passed over, and not used again before";

    system.MarkDirty(*first);
    EXPECT_THAT(system.Run(), ElementsAre(0));
}

TEST_F(ReactiveSystems, MayRunInsideTheirOwnRun) {
    Cell(1);
    Cell(1);
    system.act = [&](GameEntity& cell) {
        if (cell.creationIndex() > 0) return;
        Cell(2);
        // The new cell has index 2 and is taken here, before the outer pass moves on to index 1.
        // Run would not do, as it clears the record.
        system.Execute();
    };
    EXPECT_THAT(system.Run(), ElementsAre(0, 2, 1));
}

TEST_F(ReactiveSystems, LetTheirEntitiesGoWhenTheyThrow) {
    GameEntity* cell = Cell(1);
    system.act = [](GameEntity&) { throw std::runtime_error("no rule for this"); };
    EXPECT_THROW(system.Run(), std::runtime_error);
    system.act = [](GameEntity&) {};
    EXPECT_THAT(system.Run(), ElementsAre());
    game.DestroyEntity(cell);
    // An entity still held after the throw would not be counted as reusable.
    EXPECT_EQ(game.reusableEntitiesCount(), 1);
}

TEST_F(ReactiveSystems, MayOutliveTheirContext) {
    auto shortLived = std::make_unique<GameContext>();
    LevelSystem longLived(*shortLived);
    shortLived->CreateEntity()->AddLevel(1);
    shortLived.reset();
    longLived.Clear();
    longLived.Activate();
    EXPECT_THAT(longLived.Run(), ElementsAre());
}

}  // namespace
}  // namespace game
