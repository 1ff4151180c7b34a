/*
 * Tests the base class that moves entities between states when their components change, by means
 * of a small machine that logs registrations and switches. Entities get a boost id and a state,
 * and Execute registers those of the machine's own type. From then on the removal of Waiting moves
 * an entity to Ready at once, without another Execute.
 */
#include <gmock/gmock.h>

#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/frame/ReactiveFsmTransitionSystem.h"

namespace game {
namespace {

using testing::ElementsAre;

/// Writes down what it hears. An entity that need not wait any more is ready.
class Machine : public ReactiveFsmTransitionSystem {
public:
    explicit Machine(Contexts& contexts)
        : ReactiveFsmTransitionSystem(contexts, Type::Boost,
                                      GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::BoostId)) {}
    using ReactiveFsmTransitionSystem::CancelTimer;

    std::vector<std::string> heard;

private:
    // The base class goes first, so the log tells of entities that it has already taken in.
    void RegisterEnty(GameEntity& entity) override {
        ReactiveFsmTransitionSystem::RegisterEnty(entity);
        heard.push_back("registered " + entity.boostId().Data);
    }
    void ComponentRemoved(GameEntity& entity, int index, void*) override {
        // Only the end of a wait counts. Removals made by CancelTimer come with events suppressed,
        // and an entity that is being destroyed loses its components too, but must not change its
        // state any more.
        if (index != GameComponentsLookup::Waiting || AreEventsSuppressed() || !entity.isEnabled()) return;
        SwitchState(entity, State::Ready);
    }
    void StateSwitched(GameEntity& entity, State before, State now) override {
        heard.push_back(entity.boostId().Data + ": " + ToString(before) + " to " + ToString(now));
    }
};

class ReactiveFsmTransition : public testing::Test {
protected:
    GameEntity& Boost(const char* id, FsmData_FsmType type = FsmData_FsmType::Boost) {
        GameEntity& boost = *contexts.game->CreateEntity();
        boost.AddBoostId(id);
        // The type decides whether the machine takes the entity. One of another type still matches
        // the machine's matcher and has to be turned away by its type.
        boost.AddFsmData(FsmData_FsmState::Init, type);
        return boost;
    }
    void Wait(GameEntity& boost) { GridEntityExt::AddWaitWithTimestamp(boost, *contexts.game, 10); }

    Contexts contexts;
    Machine machine{contexts};
};

TEST_F(ReactiveFsmTransition, MovesOnlyItsOwnKindAndHearsOfAStateOnce) {
    contexts.game->ReplaceCurrentTime(0);
    GameEntity& boost = Boost("A");
    GameEntity& cart = Boost("B", FsmData_FsmType::ResourceCollector);
    machine.Execute();
    // The boost waits twice: its second wait ends when it is Ready already, so no switch is
    // logged. The timestamp is removed as well, so that the next wait can add a new one.
    for (GameEntity* waiting : {&boost, &cart, &boost}) {
        Wait(*waiting);
        waiting->isWaiting(false);
        waiting->RemoveTimestamp();
    }
    EXPECT_THAT(machine.heard, ElementsAre("registered A", "A: Init to Ready"));
}

TEST_F(ReactiveFsmTransition, ACancelledTimerIsNoEvent) {
    contexts.game->ReplaceCurrentTime(0);
    GameEntity& boost = Boost("A");
    machine.Execute();
    Wait(boost);
    machine.CancelTimer(boost);
    EXPECT_FALSE(boost.isWaiting() || boost.hasTimestamp());
    // Without the suppressed events the removal of Waiting would have moved the boost to Ready.
    EXPECT_EQ(boost.fsmData().State, FsmData_FsmState::Init);
}

TEST_F(ReactiveFsmTransition, ForgetsWhoHasNoStateAndTakesANewOneInAnOldPlace) {
    GameEntity& left = Boost("A");
    GameEntity& destroyed = Boost("B");
    machine.Execute();
    left.RemoveFsmData();
    contexts.game->DestroyEntity(&destroyed);
    // Drops the changes collected since the last Execute, so the machine has to notice the
    // destroyed entity by other means.
    machine.Clear();  // not even told that it went
    left.isWaiting(true);
    // The context hands out the same object again. A machine that knew its entities by address
    // alone would take C for B and never register it.
    EXPECT_EQ(&Boost("C"), &destroyed);
    machine.Execute();
    EXPECT_THAT(machine.heard, ElementsAre("registered A", "registered B", "registered C"));
}

}  // namespace
}  // namespace game
