#include "engine/base/Log.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/QuestContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/SettingUp.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/GuideQuests.h"
#include "game/rules/quests/PassedQuests.h"
#include "game/rules/quests/QuestScripts.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

struct QuestScripts : testing::Test {
    Realm realm;
    Contexts& contexts = realm.contexts;
    QuestContext& quests = *contexts.quest;

    /// As when a game is loaded whose player has these behind him.
    void BeginWith(std::vector<std::string> completed) {
        contexts.gameMetaState->ReplaceQuestCompletedState(std::move(completed));
        BeginAgain();
    }
    void BeginAgain() {
        { const SettingUp settingUp(*contexts.appState); }
        realm.PlayFrames(1);
    }
    const std::vector<std::string>& Completed() {
        return contexts.gameMetaState->questCompletedState().CompletedQuests;
    }
    bool IsComplete(const std::string& id) { return CreateNewQuestsSystem::IsQuestComplete(contexts, id); }
    bool IsThere(const std::string& id) { return quests.GetEntityWithQuestId(id); }
    /// How many a new player can see.
    static int Goals() {
        return static_cast<int>(std::ranges::count_if(AllGoals(true), [](const Goal& goal) {
            return goal.what != Goal::Unlock && goal.when != Goal::WithNewGuideQuests;
        }));
    }
    State_States StateOf(const std::string& id) { return quests.GetEntityWithQuestId(id)->state().Value; }

    /// The quests that wait for the OK of their message.
    std::vector<std::string> Talking() {
        std::vector<std::string> talking;
        for (const QuestEntity* condition : Confirmations()) talking.push_back(condition->questIdRef().Value);
        return talking;
    }
    void Confirm() {
        for (QuestEntity* condition : Confirmations()) condition->isConditionFulfilled(true);
        realm.PlayFrames(6);
    }

private:
    std::vector<QuestEntity*> Confirmations() {
        std::vector<QuestEntity*> found;
        for (QuestEntity* condition :
             quests.GetGroup(QuestMatcher::AllOf(QuestMatcher::UiButtonPressedCondition, QuestMatcher::Listening))
                 ->GetEntities())
            if (condition->uiButtonPressedCondition().UiTag == "BTN_TUTORIALMESSAGE_OK") found.push_back(condition);
        return found;
    }
};

/// What a designer may have written wrong.
TEST_F(QuestScripts, NameOnlyWhatExists) {
    BeginWith({});
    std::vector<std::string> errors;
    const auto hook = engine::Log::Hook([&](const engine::Log::Entry& entry) {
        if (entry.level >= engine::LogLevel::Error) errors.push_back(entry.text);
    });
    int texts = 0;
    const auto expectText = [&](const QuestEntity& of, const std::function<std::string()>& text) {
        if (!text) return;
        ++texts;
        EXPECT_THAT(text(), testing::AllOf(testing::Not(""), testing::Not(testing::HasSubstr("{")))) << of.ToString();
    };
    const auto expectCell = [&](const QuestEntity& of, const std::string& tag, bool onlyOne) {
        const size_t count = contexts.game->GetEntitiesWithQuestTag(tag).size();
        EXPECT_TRUE(onlyOne ? count == 1 : count > 0) << of.ToString() << " speaks of " << tag;
    };
    for (QuestEntity* entity : quests.GetEntities()) {
        if (entity->hasShowMessageAction()) expectText(*entity, entity->showMessageAction().Message);
        if (entity->hasDescription()) expectText(*entity, entity->description().Short);
        if (entity->hasHighlightHexAction()) expectCell(*entity, entity->highlightHexAction().Tag, true);
        if (entity->hasTileTagSelectedCondition())
            expectCell(*entity, entity->tileTagSelectedCondition().TileTag, true);
        if (entity->hasTileIsPlayerOwnedCondition())
            expectCell(*entity, entity->tileIsPlayerOwnedCondition().TileTag, false);
        if (entity->hasTileHasLevelCondition()) expectCell(*entity, entity->tileHasLevelCondition().TileTag, true);
        if (entity->hasQuestCompleteCondition()) {
            EXPECT_TRUE(IsThere(entity->questCompleteCondition().QuestId)) << entity->ToString();
        }
        if (!entity->hasStepNext()) continue;
        for (const std::string& step : entity->stepNext().StepIds)
            EXPECT_TRUE(quests.GetEntityWithStepId(step)) << step;
    }
    EXPECT_GT(texts, 100);
    EXPECT_THAT(errors, testing::IsEmpty());
}

TEST_F(QuestScripts, BeginWhereThePlayerIs) {
    BeginWith({});
    EXPECT_EQ(quests.GetGroup(QuestMatcher::GuideQuest)->count(), Goals());
    EXPECT_TRUE(IsThere(game::QuestScripts::kTutorial));
    EXPECT_TRUE(quests.GetEntityWithStepId(game::QuestScripts::kLastGuidedStep));
    realm.PlayFrames(3);
    EXPECT_TRUE(IsComplete("UPINFO_0_10")) << "a new player has no news to read";

    PassedQuests::CompleteAllButGoals(contexts);
    BeginAgain();
    for (const QuestEntity* quest : quests.GetGroup(QuestMatcher::QuestId)->GetEntities())
        EXPECT_THAT(quest->questId().Value, testing::StartsWith("GQ_"));

    // Before there were quests, every game bore these marks.
    realm.Castle().ReplaceLevel(4);
    BeginWith({"NQ_END", "NQ_DISABLE_HUD", "UPINFO_0_10"});
    EXPECT_TRUE(IsComplete("CQ_4"));
    EXPECT_TRUE(IsThere("CQ_5"));
    EXPECT_TRUE(IsThere("EXPLAIN_WOODCUTTER"));
}

TEST_F(QuestScripts, CastleMessagesComeOneAtATime) {
    PassedQuests::CompleteAllButGoals(contexts);
    std::vector<std::string> known = Completed();
    std::erase_if(known, [](const std::string& id) { return id.starts_with("CQ_"); });
    realm.Castle().ReplaceLevel(5);
    for (int load = 0; load < 2; ++load) {
        BeginWith(known);
        realm.PlayFrames(6);
        for (const char* id : {"CQ_2", "CQ_3", "CQ_4", "CQ_5"}) {
            EXPECT_THAT(Talking(), testing::ElementsAre(id));
            Confirm();
            EXPECT_TRUE(IsComplete(id));
        }
    }
    BeginAgain();
    realm.PlayFrames(6);
    EXPECT_THAT(Talking(), testing::IsEmpty()) << "each is told once";
}

TEST_F(QuestScripts, GoalsBeginAgainInEveryRun) {
    realm.PlayFrames(6);
    EXPECT_EQ(StateOf("GQ_1FoodGather25"), State_States::Active);
    EXPECT_EQ(StateOf("GQ_2FoodGatherer"), State_States::Hidden);

    contexts.gameMetaState->ReplaceResets(1);
    contexts.gameMetaState->ReplacePrestige(5);
    CreateNewQuestsSystem::SetQuestComplete(contexts, "GQ_1FoodGather25");
    CreateNewQuestsSystem::ResetGuideQuests(contexts);
    EXPECT_EQ(quests.GetGroup(QuestMatcher::GuideQuest)->count(), 0);
    EXPECT_FALSE(IsComplete("GQ_1FoodGather25"));
    EXPECT_TRUE(IsComplete("NQ_END"));
    BeginAgain();
    realm.PlayFrames(6);
    EXPECT_EQ(StateOf("GQ_2FoodGatherer"), State_States::Active) << "nobody learns about land again";
    EXPECT_EQ(StateOf("GQ_UpgradeCastle4"), State_States::Hidden);

    contexts.gameMetaState->ReplacePrestige(20001);
    BeginAgain();
    EXPECT_EQ(quests.GetGroup(QuestMatcher::GuideQuest)->count(), 0);
}

TEST_F(QuestScripts, AnyForestWillDo) {
    PassedQuests::CompleteAllButGoals(contexts);
    CreateNewQuestsSystem::SetQuestComplete(contexts, "GQ_UpgradeCastle4");
    BeginAgain();
    realm.PlayFrames(6);
    ASSERT_EQ(StateOf("GQ_ClaimForest"), State_States::Active);
    realm.Shape({3, 0}, TerrainType::Forest).isPlayerOwned(true);
    realm.PlayFrames(2);
    EXPECT_EQ(StateOf("GQ_ClaimForest"), State_States::Finished);
}

TEST_F(QuestScripts, TheSecondHutMayStandAnywhere) {
    PassedQuests::CompleteAllButGoals(contexts);
    CreateNewQuestsSystem::SetQuestComplete(contexts, "GQ_2FoodGatherer");
    BeginAgain();
    realm.PlayFrames(6);
    for (const HexCoord place : {HexCoord{1, 0}, HexCoord{2, 0}}) {
        ASSERT_EQ(StateOf("GQ_2FoodGathererAuto"), State_States::Active);
        GameEntity& hut = realm.Shape(place, TerrainType::Grassland);
        contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Foodgatherer, place, 1, false);
        realm.PlayFrames(2);
        hut.isResourceCollectorTarget(true);
        realm.PlayFrames(3);
    }
    EXPECT_EQ(StateOf("GQ_2FoodGathererAuto"), State_States::Finished);
}

/// Its messages lock the map, and the player may have left the tile whose button they speak of.
TEST_F(QuestScripts, TheMapIsFreeWhileTheRemoveButtonIsAwaited) {
    Kingdom::Found(contexts, 25);
    PassedQuests::CompleteAllButGoals(contexts);
    std::vector<std::string> known = Completed();
    std::erase(known, "EXPLAIN_DELETE");
    BeginWith(known);
    const auto showButton = [&] {
        realm.PlayFrames(2);
        for (QuestEntity* condition :
             quests.GetGroup(QuestMatcher::AllOf(QuestMatcher::UiButtonClickableCondition, QuestMatcher::Listening))
                 ->GetEntities())
            condition->isConditionFulfilled(true);
        realm.PlayFrames(6);
    };
    const auto isLocked = [&] { return contexts.input->GetGroup(InputMatcher::GridInputWhiteList)->count() > 0; };
    showButton();
    ASSERT_THAT(Talking(), testing::ElementsAre("EXPLAIN_DELETE"));
    EXPECT_TRUE(isLocked());
    for (int i = 0; i < 4; ++i) Confirm();
    EXPECT_FALSE(isLocked());
    showButton();
    EXPECT_TRUE(isLocked());
}

TEST_F(QuestScripts, LeaveNothingBehindWhenAnotherGameIsLoaded) {
    BeginWith({});
    realm.PlayFrames(4);
    for (int i = 0; i < 2; ++i) Confirm();
    const auto isSavingForbidden = [&] {
        return contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->count() > 0;
    };
    ASSERT_TRUE(isSavingForbidden());
    ASSERT_GT(contexts.input->GetGroup(InputMatcher::GridInputWhiteList)->count(), 0);
    ASSERT_TRUE(quests.hasExclusiveLock());
    PassedQuests::CompleteAllButGoals(contexts);
    BeginAgain();
    EXPECT_FALSE(isSavingForbidden());
    EXPECT_EQ(contexts.input->GetGroup(InputMatcher::GridInputWhiteList)->count(), 0);
    EXPECT_FALSE(quests.hasExclusiveLock());
}

TEST_F(QuestScripts, GoOnWhereASaveSaysSo) {
    contexts.gameMetaState->SetQuestActiveStepState({"EXPLAIN_FOODSTORE.4", "EXPLAIN_FOODSTORE.X", "GONE.1"});
    BeginWith({"NQ_END"});
    const auto listens = [&](const char* step) { return quests.GetEntityWithStepId(step)->isListening(); };
    EXPECT_TRUE(listens("EXPLAIN_FOODSTORE.4"));
    EXPECT_TRUE(listens("EXPLAIN_FOODSTORE.X"));
    EXPECT_FALSE(listens("EXPLAIN_FOODSTORE.CHECK"));
    EXPECT_TRUE(listens("EXPLAIN_WOODCUTTER.CHECK"));
}

TEST_F(QuestScripts, TheNewsCanBeReadAgain) {
    BeginWith({"NQ_END", "UPINFO_0_10", "CQ_2"});
    ASSERT_FALSE(IsThere("UPINFO_0_10"));
    EXPECT_TRUE(CreateNewQuestsSystem::RestartVersionUpgradeInfoQuest(contexts));
    EXPECT_FALSE(CreateNewQuestsSystem::RestartVersionUpgradeInfoQuest(contexts));
    realm.PlayFrames(5);
    for (int i = 0; i < 10; ++i) {
        EXPECT_THAT(Talking(), testing::ElementsAre("UPINFO_0_10")) << i;
        Confirm();
    }
    EXPECT_FALSE(IsThere("UPINFO_0_10"));
    EXPECT_EQ(std::ranges::count(Completed(), "UPINFO_0_10"), 1);
}

TEST_F(QuestScripts, DevelopersCanEndThemAll) {
    BeginWith({});
    realm.PlayFrames(5);
    CreateNewQuestsSystem::EndQuests(contexts, true);
    realm.PlayFrames(6);
    EXPECT_TRUE(CreateNewQuestsSystem::IsTutorialComplete(contexts));
    EXPECT_TRUE(IsComplete("NQ_DISABLE_HUD")) << "it showed what it had hidden";
    EXPECT_EQ(quests.GetGroup(QuestMatcher::GuideQuest)->count(), Goals());
}

}  // namespace
}  // namespace game
