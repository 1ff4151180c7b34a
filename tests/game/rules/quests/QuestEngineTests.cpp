#include "game/entities/QuestContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestExtension.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using QuestExtension::CondHelper;
using QuestExtension::CreateQuest;
using QuestExtension::StepHelper;

struct QuestEngine : testing::Test {
    Realm realm;
    Contexts& contexts = realm.contexts;
    QuestContext& quests = *contexts.quest;

    bool IsThere(const std::string& id) const { return quests.GetEntityWithQuestId(id) != nullptr; }
    bool IsComplete(const std::string& id) { return CreateNewQuestsSystem::IsQuestComplete(contexts, id); }
    bool Listens(const std::string& stepId) const { return quests.GetEntityWithStepId(stepId)->isListening(); }
    QuestEntity& Condition(const std::string& id) const { return *quests.GetEntityWithConditionId(id); }
    /// Presses a button, as its target in the interface does.
    void Press(const std::string& stepId, const std::string& tag) {
        Condition(stepId + ".BUTTONPRESSED<" + tag + ">").isConditionFulfilled(true);
    }
};

TEST_F(QuestEngine, GoesOneStepAFrameAndIsSeenForAFrameWhenComplete) {
    CreateQuest(quests, "Q").CreateStep("1", true).CreateNext("2").CreateNext("3").ActionQuestComplete();
    realm.PlayFrames(2);
    EXPECT_TRUE(Listens("Q.2"));
    EXPECT_FALSE(Listens("Q.1"));
    realm.PlayFrames(1);
    EXPECT_TRUE(Listens("Q.3"));
    realm.PlayFrames(1);
    ASSERT_TRUE(IsThere("Q"));
    EXPECT_TRUE(quests.GetEntityWithQuestId("Q")->complete().Seen);
    EXPECT_TRUE(IsComplete("Q"));
    realm.PlayFrames(1);
    EXPECT_FALSE(IsThere("Q"));
    EXPECT_TRUE(quests.GetEntitiesWithQuestIdRef("Q").empty());
}

TEST_F(QuestEngine, OneConditionIsEnoughAndJoinedOnesHoldTogether) {
    CreateQuest(quests, "Or")
        .CreateStep("1", true)
        .EnterCondsBegin()
        .UiButtonPressed("A")
        .UiButtonPressed("B")
        .EnterCondsEnd()
        .CreateNext("2")
        .EnterCondsBegin()
        .And()
        .UiButtonPressed("A")
        .TileIsPlayerOwned("HERE")
        .AndEnd()
        .EnterCondsEnd()
        .ActionQuestComplete();
    realm.PlayFrames(1);
    Press("Or.1", "B");
    realm.PlayFrames(2);
    ASSERT_TRUE(Listens("Or.2"));

    const auto nodes = quests.GetGroup(QuestMatcher::AndCondition)->GetEntities();
    const auto node = std::ranges::find(nodes, "Or", [](const QuestEntity* one) { return one->questIdRef().Value; });
    Press((*node)->conditionId().Value, "A");
    realm.PlayFrames(3);
    EXPECT_FALSE(IsComplete("Or")) << "the land is still missing";
    realm.Castle().ReplaceQuestTag("HERE");
    realm.PlayFrames(3);
    EXPECT_TRUE(IsComplete("Or"));
}

TEST_F(QuestEngine, WhatMustHoldAtOnceHasNoSecondChance) {
    for (const char* id : {"Late", "InTime"}) {
        const bool isInTime = id == std::string("InTime");
        CreateQuest(quests, id)
            .CreateStep("1", true)
            .EnterCondsBegin()
            .And(true)
            .TileIsPlayerOwned(isInTime ? "HERE" : "THERE")
            .AndEnd()
            .EnterCondsEnd()
            .ActionQuestComplete();
    }
    realm.Castle().ReplaceQuestTag("HERE");
    realm.PlayFrames(1);
    realm.Castle().ReplaceQuestTag("THERE");
    realm.PlayFrames(3);
    EXPECT_TRUE(IsComplete("InTime"));
    EXPECT_FALSE(IsComplete("Late"));
}

TEST_F(QuestEngine, ExclusiveQuestsRunOneAfterTheOther) {
    for (const char* id : {"First", "Second"}) {
        CreateQuest(quests, id)
            .CreateStep("1", true)
            .ExclusiveUntilQuestComplete()
            .ActionPopupMessage([] { return std::string("Hello"); })
            .ActionQuestComplete();
    }
    realm.PlayFrames(10);
    ASSERT_TRUE(quests.hasExclusiveLock());
    const std::string owner = quests.exclusiveLock().Owner, other = owner == "First" ? "Second" : "First";
    EXPECT_TRUE(Listens(other + ".X"));
    Press(owner + ".X_X", "BTN_TUTORIALMESSAGE_OK");
    realm.PlayFrames(5);
    EXPECT_FALSE(IsThere(owner));
    EXPECT_EQ(quests.exclusiveLock().Owner, other);
}

TEST_F(QuestEngine, BeginsAnewWhenAButtonHasGoneThatNobodyPressed) {
    int built = 0;
    std::function<void()> build = [&] {
        ++built;
        CreateQuest(quests, "Q", build)
            .CreateStep("1", true)
            .EnterCondsBegin()
            .UiButtonPressed("A")
            .UiButtonPressed("B")
            .EnterCondsEnd()
            .CreateNext("2")
            .EnterCondsBegin()
            .UiButtonPressed("C")
            .EnterCondsEnd();
    };
    build();
    realm.PlayFrames(1);
    for (const char* button : {"A", "B"})
        Condition(std::string("Q.1.BUTTONPRESSED<") + button + ">").isConditionFailed(true);
    realm.PlayFrames(2);
    EXPECT_EQ(built, 2) << "both went in one frame";

    // The press itself let the button disappear.
    Condition("Q.1.BUTTONPRESSED<A>").isConditionFailed(true);
    Press("Q.1", "A");
    realm.PlayFrames(2);
    EXPECT_EQ(built, 2);
    EXPECT_TRUE(Listens("Q.2"));
}

TEST_F(QuestEngine, CodeOfAQuestTakesOneStepAFrameAndMayEndItsQuest) {
    int steps = 0;
    const auto code = [](int& count, QuestEntity* ends) -> engine::Routine {
        for (; count < 3; ++count) co_await engine::NextFrame();
        if (ends) ends->AddComplete(false);
    };
    const auto quest = CreateQuest(quests, "Q");
    quest.CreateStep("1", true).ActionCustomCode(code(steps, quest.Quest));
    realm.PlayFrames(3);
    EXPECT_EQ(steps, 1);
    realm.PlayFrames(4);
    EXPECT_EQ(steps, 3);
    EXPECT_TRUE(IsComplete("Q"));
}

TEST_F(QuestEngine, StepsForbidAndAllow) {
    GameEntity& castle = realm.Castle();
    castle.ReplaceQuestTag("HERE");
    realm.Cell({1, 0}).ReplaceQuestTag("THERE");
    CreateQuest(quests, "Q")
        .CreateStep("1", true)
        .ActionForbidBuildOnHex("HERE", true)
        .ActionRestrictCellInput({{"HERE", "THERE"}})
        .ActionSupressSaveGame("Q")
        .CreateNext("2")
        .EnterCondsBegin()
        .UiButtonPressed("GO")
        .EnterCondsEnd()
        .ActionForbidBuildOnHex("HERE", false)
        .ActionRestrictCellInput({})
        .ActionAllowSaveGame("Q");
    auto* const allowed = contexts.input->GetGroup(InputMatcher::GridInputWhiteList);
    const auto isSavingSuppressed = [&] {
        return std::ranges::any_of(contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities(),
                                   [](const AppStateEntity* one) { return one->saveSuppressed().Reason == "Q"; });
    };
    realm.PlayFrames(3);
    EXPECT_THAT(contexts.input->restrictBuildInput().Restrictions,
                testing::ElementsAre(GridEntityExt::GetCellPosition(castle)));
    EXPECT_EQ(allowed->count(), 2);
    EXPECT_TRUE(isSavingSuppressed());
    Press("Q.2", "GO");
    realm.PlayFrames(2);
    EXPECT_FALSE(contexts.input->hasRestrictBuildInput());
    EXPECT_EQ(allowed->count(), 0);
    EXPECT_FALSE(isSavingSuppressed());
}

TEST_F(QuestEngine, GoalsAppearTogetherAndPayOnce) {
    const auto never = [](CondHelper conditions) { return conditions.UiButtonPressed("GOAL"); };
    const auto text = [] { return std::string("Goal"); };
    const auto create = [&](const char* id, const std::vector<std::string>& before) {
        QuestExtension::CreateGuideQuest(contexts, id, before, text, {}, "Food", never,
                                         ResourceList{{ResourceType::Wood, 70}});
    };
    create("T_1", {""});
    create("T_2", {"T_1"});
    create("T_3", {"T_1", ""});
    const auto state = [&](const char* id) { return quests.GetEntityWithQuestId(id)->state().Value; };
    realm.PlayFrames(4);
    EXPECT_EQ(state("T_1"), State_States::Active);
    EXPECT_EQ(state("T_2"), State_States::Hidden);
    Press("T_1.1_X_X", "GOAL");
    realm.PlayFrames(1);
    ASSERT_EQ(state("T_1"), State_States::Finished);

    const double before = realm.Stock()[ResourceType::Wood];
    quests.GetEntityWithQuestId("T_1")->ReplaceState(State_States::Collect);
    realm.PlayFrames(1);
    EXPECT_TRUE(CreateNewQuestsSystem::IsQuestComplete(contexts, "T_1")) << "whoever leaves now is paid once, too";
    realm.PlayFrames(5);
    EXPECT_EQ(realm.Stock()[ResourceType::Wood], before + 70);
    EXPECT_FALSE(IsThere("T_1"));
    EXPECT_EQ(state("T_2"), State_States::Active);
    EXPECT_EQ(state("T_3"), State_States::Active);
    create("T_1", {});
    EXPECT_FALSE(IsThere("T_1")) << "it is behind the player";
}

TEST_F(QuestEngine, ALoadedGameWithoutAListOfQuestsGetsOne) {
    contexts.gameMetaState->RemoveQuestCompletedState();
    contexts.gameEvents->CreateEntity()->AddGameLoadedEvent(nullptr);
    EXPECT_TRUE(contexts.gameMetaState->hasQuestCompletedState());
}

}  // namespace
}  // namespace game
