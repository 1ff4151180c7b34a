#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/QuestContext.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestIdComparer.h"

namespace game {

bool QuestIdComparer::operator()(const QuestEntity* first, const QuestEntity* second) const {
    if (!first->hasQuestId() || !second->hasQuestId()) return !first->hasQuestId() && second->hasQuestId();
    return first->questId().Value < second->questId().Value;
}

/// All goals that are available become active at once.
class ActivateNextGuideQuestSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit ActivateNextGuideQuestSystem(Contexts& contexts)
        : ReactiveSystem(contexts.quest->CreateCollector(
              QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::State), GroupEvent::AddedOrRemoved)),
          goals_(contexts.quest->GetGroup(
              QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::State, QuestMatcher::QuestId)
                  .NoneOf(QuestMatcher::Complete))) {}

private:
    bool Filter(QuestEntity& goal) override { return goal.isEnabled(); }

    void React(std::span<QuestEntity* const>) override {
        for (QuestEntity* goal : goals_->GetEntities())
            if (goal->state().Value == State_States::Available) goal->ReplaceState(State_States::Active);
    }

    Group<QuestEntity>* const goals_;
};
SYSTEM(ActivateNextGuideQuestSystem)

/// Pays the rewards that the player asked for into the castle.
class CollectQuestRewardsSystem : public ReactiveSystem<QuestEntity> {
public:
    explicit CollectQuestRewardsSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.quest->CreateCollector(QuestMatcher::AllOf(QuestMatcher::QuestId, QuestMatcher::State))),
          contexts_(contexts) {}

private:
    bool Filter(QuestEntity& quest) override {
        return quest.isEnabled() && quest.hasState() && quest.state().Value == State_States::Collect;
    }

    void React(std::span<QuestEntity* const> quests) override {
        for (QuestEntity* quest : quests) {
            if (quest->hasReward()) Pay(quest->reward().Resources);
            quest->ReplaceState(State_States::Collected);
            // Now, or whoever leaves in this frame is paid again.
            CreateNewQuestsSystem::SetQuestComplete(contexts_, quest->questId().Value);
            ContextsExt::NotePlayersAct(contexts_);
        }
    }

    void Pay(const ResourceList& reward) {
        for (int type = 0; type < static_cast<int>(ResourceType::Count); ++type) {
            const double amount = reward.GetResource(static_cast<ResourceType>(type));
            if (amount > 0)
                EconomyUtils::TryStoreInCastle(contexts_, amount, static_cast<ResourceType>(type), HexCoord{0, 0});
        }
    }

    Contexts& contexts_;
};
SYSTEM(CollectQuestRewardsSystem)

}  // namespace game
