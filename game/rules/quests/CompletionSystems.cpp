#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestActionSystem.h"
#include "game/rules/quests/QuestExtension.h"

// How a quest ends. A complete one stays for a frame, in which everybody can see it.

namespace game {

class QuestCompleteActionSystem : public QuestActionSystem {
public:
    explicit QuestCompleteActionSystem(Contexts& contexts)
        : QuestActionSystem(contexts, QuestMatcher::QuestCompleteAction) {}

private:
    void Run(QuestEntity& action) override {
        QuestEntity* quest = contexts_.quest->GetEntityWithQuestId(action.questIdRef().Value);
        if (quest && !quest->hasComplete()) quest->AddComplete(false);
        action.isExecute(false);
    }
};
SYSTEM(QuestCompleteActionSystem)

/// Begins a quest anew when a button that it waited for has gone. A button that was pressed may go.
class QuestRestartOnFailSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit QuestRestartOnFailSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::ConditionFailed, QuestMatcher::QuestIdRef)
                  .NoneOf(QuestMatcher::ConditionFulfilled))),
          contexts_(contexts) {}

private:
    bool Filter(QuestEntity& condition) override { return condition.isEnabled() && !condition.isConditionFulfilled(); }

    void React(std::span<QuestEntity* const> conditions) override {
        for (const QuestEntity* condition : conditions) {
            // Another condition of the same quest may have ended it just now.
            if (!condition->isEnabled()) continue;
            QuestEntity* quest = contexts_.quest->GetEntityWithQuestId(condition->questIdRef().Value);
            if (!quest || !quest->hasRestartOnFail()) continue;
            const std::function<void()> recreate = quest->restartOnFail().RecreateQuest;
            QuestExtension::DestroyQuestAndAllSubItems(contexts_, *quest);
            if (recreate) recreate();
        }
    }

    Contexts& contexts_;
};
SYSTEM(QuestRestartOnFailSystem)

/// Keeps the list of complete quests, the one thing of quests that is saved. Without a list no quest is ever built, so
/// a game that was loaded without one gets it too.
class UpdateCompletedQuestsInSaveStateSystem : public ReactiveSystem<QuestEntity>, public IInitializeSystem {
public:
    explicit UpdateCompletedQuestsInSaveStateSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.quest->CreateCollector(QuestMatcher::AllOf(QuestMatcher::QuestId, QuestMatcher::Complete))),
          contexts_(contexts),
          loaded_(contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->Listen(GroupEvent::Added, [this] {
              EnsureList();
          })) {}

    void Initialize() override { EnsureList(); }

private:
    void EnsureList() {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (!meta.hasQuestCompletedState()) meta.SetQuestCompletedState({});
    }

    bool Filter(QuestEntity& quest) override { return quest.isEnabled(); }

    void React(std::span<QuestEntity* const> quests) override {
        for (const QuestEntity* quest : quests)
            CreateNewQuestsSystem::SetQuestComplete(contexts_, quest->questId().Value);
    }

    Contexts& contexts_;
    const engine::Subscription loaded_;
};
SYSTEM(UpdateCompletedQuestsInSaveStateSystem)

class CleanupQuestsSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit CleanupQuestsSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.quest->CreateCollector(QuestMatcher::AllOf(QuestMatcher::QuestId, QuestMatcher::Complete))),
          contexts_(contexts) {}

private:
    bool Filter(QuestEntity& quest) override { return quest.isEnabled() && quest.hasComplete(); }

    void React(std::span<QuestEntity* const> quests) override {
        for (QuestEntity* quest : quests) {
            if (quest->complete().Seen) {
                QuestExtension::DestroyQuestAndAllSubItems(contexts_, *quest);
            } else {
                quest->ReplaceComplete(true);  // which brings it here again in the next frame
            }
        }
    }

    Contexts& contexts_;
};
SYSTEM(CleanupQuestsSystem)

}  // namespace game
