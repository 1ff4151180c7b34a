#include "engine/base/Log.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"

// How a quest goes from step to step. Steps fire in the frame in which a condition begins to hold; those behind them
// listen from the same frame on, and fire in the next one at the earliest.

namespace game {

/// Fires the steps of which a condition has come to hold, also when it no longer does.
class StepActivationSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit StepActivationSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::ConditionId, QuestMatcher::ConditionFulfilled, QuestMatcher::Listening)
                  .NoneOf(QuestMatcher::ParentCondition))),
          quests_(*contexts.quest) {}

private:
    bool Filter(QuestEntity& condition) override { return condition.isEnabled(); }

    void React(std::span<QuestEntity* const> conditions) override {
        for (const QuestEntity* condition : conditions) {
            QuestEntity* step = quests_.GetEntityWithStepId(condition->stepIdRef().Value);
            const QuestEntity* quest = step ? quests_.GetEntityWithQuestId(step->questIdRef().Value) : nullptr;
            if (quest && !quest->hasComplete()) Fire(*step);
        }
    }

    void Fire(QuestEntity& step) {
        for (const std::string& id : step.stepActivationActions().ActionIds)
            if (QuestEntity* action = quests_.GetEntityWithActionId(id)) action->isExecute(true);
        step.isListening(false);
        if (!step.hasStepNext()) return;
        for (const std::string& id : step.stepNext().StepIds) {
            if (QuestEntity* next = quests_.GetEntityWithStepId(id)) {
                next->isListening(true);
            } else {
                engine::Log::Error("Invalid Next Step: " + id);
            }
        }
    }

    QuestContext& quests_;
};
SYSTEM(StepActivationSystem)

/// A step's conditions listen as long as the step does.
class ConditionActivationSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit ConditionActivationSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::StepId, QuestMatcher::Listening), GroupEvent::AddedOrRemoved)),
          quests_(*contexts.quest) {}

private:
    bool Filter(QuestEntity& step) override { return step.isEnabled(); }

    void React(std::span<QuestEntity* const> steps) override {
        for (const QuestEntity* step : steps) {
            for (QuestEntity* part : quests_.GetEntitiesWithStepIdRef(step->stepId().Value).GetEntities())
                if (part->hasConditionId()) part->isListening(step->isListening());
        }
    }

    QuestContext& quests_;
};
SYSTEM(ConditionActivationSystem)

/// Joined conditions hold together or not at all.
class AndConditionSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit AndConditionSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::ConditionFulfilled, QuestMatcher::ParentCondition,
                                  QuestMatcher::Listening),
              GroupEvent::AddedOrRemoved)),
          quests_(*contexts.quest) {}

private:
    bool Filter(QuestEntity& child) override { return child.isEnabled(); }

    void React(std::span<QuestEntity* const> children) override {
        for (const QuestEntity* child : children) {
            const std::string& id = child->parentCondition().ConditionId;
            QuestEntity* parent = quests_.GetEntityWithConditionId(id);
            if (parent) parent->isConditionFulfilled(child->isConditionFulfilled() && AllHold(id));
        }
    }

    bool AllHold(const std::string& parentId) const {
        return std::ranges::all_of(quests_.GetEntitiesWithParentCondition(parentId),
                                   [](const QuestEntity* child) { return child->isConditionFulfilled(); });
    }

    QuestContext& quests_;
};
SYSTEM(AndConditionSystem)

/// Whatever had its one chance and did not hold stops listening.
class OnceConditionSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit OnceConditionSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::OnceCondition, QuestMatcher::Listening))) {}

private:
    bool Filter(QuestEntity& condition) override { return condition.isEnabled(); }

    void React(std::span<QuestEntity* const> conditions) override {
        for (QuestEntity* condition : conditions)
            if (!condition->isConditionFulfilled()) condition->isListening(false);
    }
};
SYSTEM(OnceConditionSystem)

}  // namespace game
