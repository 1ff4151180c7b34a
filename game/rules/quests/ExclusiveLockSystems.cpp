#include "game/rules/quests/QuestActionSystem.h"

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

class SetExclusiveLockActionSystem : public QuestActionSystem {
public:
    explicit SetExclusiveLockActionSystem(Contexts& contexts)
        : QuestActionSystem(contexts, QuestMatcher::ExclusiveLockAction) {}

private:
    void Run(QuestEntity& action) override { contexts_.quest->SetExclusiveLock(action.exclusiveLockAction().Owner); }
};
SYSTEM(SetExclusiveLockActionSystem)

}  // namespace game
