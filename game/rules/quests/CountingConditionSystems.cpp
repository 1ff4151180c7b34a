/*
 * Fulfils conditions that ask for a number of buildings, governors or pieces of land. The base
 * wakes when something enters or leaves the counted group, and ConditionSystem then calls Holds
 * for the listening conditions. Holds does two things: it writes the count into the progress of
 * the quest and compares it with the wanted amount. The progress may therefore fall again, while a
 * condition that was fulfilled stays fulfilled.
 */
#include <algorithm>
#include <cmath>

#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/quests/ConditionSystem.h"

// Conditions that count what the player has. The count is the progress of their quest, and follows losses too.

namespace game {
namespace {

// The source is a parameter because buildings and land are counted in the game context, but
// governors in the meta state.
template <class Source>
class CountingConditionSystem : public ConditionSystem<Source> {
protected:
    // The collector and the group are made from the same matcher, so what wakes the system is what
    // it counts. No Clears is passed on, so the default Never applies and a count that drops later
    // does not take the fulfilment back.
    CountingConditionSystem(Contexts& contexts, const Matcher<QuestEntity>& kind, Context<Source>& context,
                            const Matcher<Source>& counted)
        : ConditionSystem<Source>(contexts, kind, context.CreateCollector(counted, GroupEvent::AddedOrRemoved)),
          counted_(context.GetGroup(counted)) {}

    /// Also what has gone changes the count.
    bool Filter(Source&) override { return this->listening_->count() > 0; }

    void ShowProgress(const QuestEntity& condition, int count, int amount) {
        QuestEntity* quest = this->contexts_.quest->GetEntityWithQuestId(condition.questIdRef().Value);
        // The condition may outlast its quest, and then there is nothing to show progress on.
        if (!quest) return;
        // Holds runs at each change in the group, often with the same result. Leaving early avoids
        // replacing the progress by an equal one.
        if (quest->hasProgress() && quest->progress().Value == count && quest->progress().MaxValue == amount) return;
        quest->ReplaceProgress(false, count, amount);
    }

    Group<Source>* const counted_;
};

// Reads building and level without asking for them, so the group passed in must require both
// components. With MinLevel 3, buildings of the wanted type at levels 2, 3 and 5 count as 2. An
// empty state leaves the flags out of the test.
template <class Wanted>
int CountBuildings(const Group<GameEntity>& buildings, const Wanted& wanted, CellStates state = {}) {
    return static_cast<int>(std::ranges::count_if(buildings.GetEntities(), [&](const GameEntity* cell) {
        return cell->building().Data == wanted.BuildingType && cell->level().Data >= wanted.MinLevel &&
               (state == CellStates{} || CellStateTools::HasAllCellStateFlags(*cell, state));
    }));
}

}  // namespace

/// Holds only while exactly that many are full.
class HasAmountBuildingsFullConditionSystem : public CountingConditionSystem<GameEntity> {
public:
    explicit HasAmountBuildingsFullConditionSystem(Contexts& contexts)
        : CountingConditionSystem(contexts, QuestMatcher::HasAmountBuildingsFullCondition, *contexts.game,
                                  GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned,
                                                     GameMatcher::Level, GameMatcher::CellState)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const HasAmountBuildingsFullCondition& wanted = condition.hasAmountBuildingsFullCondition();
        const int count = CountBuildings(*counted_, wanted, CellStates::OutputStorageFull);
        ShowProgress(condition, count, wanted.Amount);
        // Unlike the other conditions here this one wants the exact number: with 3 wanted, 4 full
        // buildings do not fulfil it.
        return count == wanted.Amount;
    }
};
SYSTEM(HasAmountBuildingsFullConditionSystem)

/// Counts those whose goods carts fetch.
class HasAmountBuildingsWithCollectionAutomationConditionSystem : public CountingConditionSystem<GameEntity> {
public:
    explicit HasAmountBuildingsWithCollectionAutomationConditionSystem(Contexts& contexts)
        : CountingConditionSystem(contexts, QuestMatcher::HasAmountBuildingsWithCollectionAutomationCondition,
                                  *contexts.game,
                                  GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned,
                                                     GameMatcher::ResourceCollectorTarget)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const auto& wanted = condition.hasAmountBuildingsWithCollectionAutomationCondition();
        // Compares the type alone. The group does not require a level, so CountBuildings, which
        // reads one, cannot be used on it.
        const auto isWanted = [&](const GameEntity* cell) { return cell->building().Data == wanted.BuildingType; };
        const auto count = static_cast<int>(std::ranges::count_if(counted_->GetEntities(), isWanted));
        ShowProgress(condition, count, wanted.Amount);
        return count >= wanted.Amount;
    }
};
SYSTEM(HasAmountBuildingsWithCollectionAutomationConditionSystem)

class HasAmountBuildingsWithLevelConditionSystem : public CountingConditionSystem<GameEntity> {
public:
    explicit HasAmountBuildingsWithLevelConditionSystem(Contexts& contexts)
        : CountingConditionSystem(
              contexts, QuestMatcher::HasAmountBuildingsWithLevelCondition, *contexts.game,
              GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned, GameMatcher::Level)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const HasAmountBuildingsWithLevelCondition& wanted = condition.hasAmountBuildingsWithLevelCondition();
        const int count = CountBuildings(*counted_, wanted);
        // Shown before the comparison, so that the player also sees progress while the amount is
        // not reached.
        ShowProgress(condition, count, wanted.Amount);
        return count >= wanted.Amount;
    }
};
SYSTEM(HasAmountBuildingsWithLevelConditionSystem)

class HasGovernorConditionSystem : public CountingConditionSystem<GameMetaStateEntity> {
public:
    // An entity counts as a governor if it has traits, a level and an item id. Those marked as
    // ephemeral are left out, and one that loses the mark joins the group and raises the count.
    explicit HasGovernorConditionSystem(Contexts& contexts)
        : CountingConditionSystem(contexts, QuestMatcher::HasGovernorCondition, *contexts.gameMetaState,
                                  GameMetaStateMatcher::AllOf(GameMetaStateMatcher::GovernorTraits,
                                                              GameMetaStateMatcher::Level, GameMetaStateMatcher::ItemId)
                                      .NoneOf(GameMetaStateMatcher::GovernorEphemeral)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const int wanted = condition.hasGovernorCondition().Amount;
        // The matcher has done the choosing, so the size of the group is the count.
        ShowProgress(condition, counted_->count(), wanted);
        return counted_->count() >= wanted;
    }
};
SYSTEM(HasGovernorConditionSystem)

class HasLandAmountConditionSystem : public CountingConditionSystem<GameEntity> {
public:
    // Land counts through its Building component: an owned cell without one is not in the group.
    explicit HasLandAmountConditionSystem(Contexts& contexts)
        : CountingConditionSystem(contexts, QuestMatcher::HasLandAmountCondition, *contexts.game,
                                  GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned)) {}

private:
    bool Holds(const QuestEntity& condition) override {
        const int wanted = condition.hasLandAmountCondition().Amount;
        ShowProgress(condition, counted_->count(), wanted);
        // More than the wanted amount is fine, and an amount of 0 holds as soon as the condition
        // listens.
        return counted_->count() >= wanted;
    }
};
SYSTEM(HasLandAmountConditionSystem)

}  // namespace game
