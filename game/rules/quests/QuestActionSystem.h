#pragma once
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Carries out the actions of one kind, in the frame in which their step fires. Whoever leaves `Execute` on an action
/// runs it once in its quest's life.
class QuestActionSystem : public ReactiveSystem<QuestEntity> {
protected:
    QuestActionSystem(Contexts& contexts, const Matcher<QuestEntity>& kind)
        : ReactiveSystem(contexts.quest->CreateCollector(QuestMatcher::AllOf(kind, QuestMatcher::Execute))),
          contexts_(contexts) {}

    virtual void Run(QuestEntity& action) = 0;

    Contexts& contexts_;

private:
    bool Filter(QuestEntity& action) override { return action.isEnabled(); }

    void React(std::span<QuestEntity* const> actions) override {
        for (QuestEntity* action : actions) Run(*action);
    }
};

}  // namespace game
