#include <algorithm>

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/quests/ConditionSystem.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"

// Conditions about the player and about other quests.

namespace game {

class BuildingTypeUnlockedConditionSystem : public ConditionSystem<GameMetaStateEntity> {
public:
    explicit BuildingTypeUnlockedConditionSystem(Contexts& contexts)
        : ConditionSystem(contexts, QuestMatcher::BuildingTypeUnlockedCondition,
                          contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::ContentLockState)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (!meta.hasContentLockState()) return false;
        const ContentLock* lock =
            meta.contentLockState().LockState.Find(condition.buildingTypeUnlockedCondition().Type);
        return lock && *lock == ContentLock::Unlocked;
    }
};
SYSTEM(BuildingTypeUnlockedConditionSystem)

class PlayerIsGainingPrestigeConditionSystem : public ConditionSystem<ViewModelEntity> {
public:
    explicit PlayerIsGainingPrestigeConditionSystem(Contexts& contexts)
        : ConditionSystem(contexts, QuestMatcher::PlayerIsGainingPrestigeCondition,
                          contexts.viewModel->CreateCollector(ViewModelMatcher::PrestigeGainedOnReset),
                          Clears::Always) {}

private:
    bool Holds(const QuestEntity&) override {
        constexpr double kWorthAReset = 10;
        ViewModelContext& viewModel = *contexts_.viewModel;
        return viewModel.hasPrestigeGainedOnReset() && viewModel.prestigeGainedOnReset().Total >= kWorthAReset;
    }
};
SYSTEM(PlayerIsGainingPrestigeConditionSystem)

class QuestCompleteConditionSystem : public ConditionSystem<GameMetaStateEntity> {
public:
    explicit QuestCompleteConditionSystem(Contexts& contexts)
        : ConditionSystem(contexts, QuestMatcher::QuestCompleteCondition,
                          contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::QuestCompletedState),
                          Clears::AtFirst) {}

private:
    bool Holds(const QuestEntity& condition) override {
        return CreateNewQuestsSystem::IsQuestComplete(contexts_, condition.questCompleteCondition().QuestId);
    }
};
SYSTEM(QuestCompleteConditionSystem)

class QuestHasStateConditionSystem : public ConditionSystem<QuestEntity> {
public:
    explicit QuestHasStateConditionSystem(Contexts& contexts)
        : ConditionSystem(
              contexts, QuestMatcher::QuestHasStateCondition,
              contexts.quest->CreateCollector(QuestMatcher::AllOf(QuestMatcher::State, QuestMatcher::QuestId))) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const QuestHasStateCondition& wanted = condition.questHasStateCondition();
        const QuestEntity* quest = contexts_.quest->GetEntityWithQuestId(wanted.QuestId);
        return quest && quest->hasState() && quest->state().Value == wanted.State;
    }
};
SYSTEM(QuestHasStateConditionSystem)

class ResourceAmountReachedConditionSystem : public ConditionSystem<ViewModelEntity> {
public:
    explicit ResourceAmountReachedConditionSystem(Contexts& contexts)
        : ConditionSystem(contexts, QuestMatcher::ResourceAmountReachedCondition,
                          contexts.viewModel->CreateCollector(ViewModelMatcher::TotalAvailableResources),
                          Clears::Always) {}

private:
    bool Holds(const QuestEntity& condition) override {
        ViewModelContext& viewModel = *contexts_.viewModel;
        return viewModel.hasTotalAvailableResources() &&
               EconomyUtils::CanPayCostWithRes(condition.resourceAmountReachedCondition().Min,
                                               viewModel.totalAvailableResources().NormalizedAmount);
    }
};
SYSTEM(ResourceAmountReachedConditionSystem)

/// Holds until another cell is selected, also when the selection ends.
class TileTagSelectedConditionSystem : public ConditionSystem<InputEntity> {
public:
    explicit TileTagSelectedConditionSystem(Contexts& contexts)
        : ConditionSystem(contexts, QuestMatcher::TileTagSelectedCondition,
                          contexts.input->CreateCollector(InputMatcher::SelectedGridCell), Clears::Always) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        return cell && cell->hasQuestTag() && cell->questTag().Value == condition.tileTagSelectedCondition().TileTag;
    }
};
SYSTEM(TileTagSelectedConditionSystem)

}  // namespace game
