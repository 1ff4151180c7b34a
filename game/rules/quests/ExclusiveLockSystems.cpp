#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"

// Quests that steer the interface do so one at a time.

namespace game {

/// Lets one of those who wait for the lock go on. It takes the lock in the same frame, before the next look.
class ExclusiveLockClearConditionSystem : public IExecuteSystem {
public:
    explicit ExclusiveLockClearConditionSystem(Contexts& contexts)
        : quests_(*contexts.quest),
          waiting_(contexts.quest->GetGroup(
              QuestMatcher::AllOf(QuestMatcher::Listening, QuestMatcher::ExclusiveLockClearCondition))) {}

    void Execute() override {
        if (waiting_->count() > 0 && !quests_.hasExclusiveLock())
            waiting_->GetEntities().front()->isConditionFulfilled(true);
    }

private:
    QuestContext& quests_;
    Group<QuestEntity>* const waiting_;
};
SYSTEM(ExclusiveLockClearConditionSystem)

class SetExclusiveLockActionSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit SetExclusiveLockActionSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::Execute, QuestMatcher::ExclusiveLockAction))),
          quests_(*contexts.quest) {}

private:
    bool Filter(QuestEntity& action) override { return action.isEnabled(); }

    void React(std::span<QuestEntity* const> actions) override {
        for (const QuestEntity* action : actions) quests_.SetExclusiveLock(action->exclusiveLockAction().Owner);
    }

    QuestContext& quests_;
};
SYSTEM(SetExclusiveLockActionSystem)

}  // namespace game
