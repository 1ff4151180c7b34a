#include <map>
#include <set>

#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/SettingUp.h"
#include "game/screens/quests/TutorialUiTarget.h"
#include "game/widgets/UiController.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using engine::SceneObject;

/// The player's goals on the screen, in a game that has just begun behind the tutorial.
class GoalLists : public RealmFixture {
protected:
    void SetUp() override {
        RealmFixture::SetUp();
        realm->PlayFrames(6);
    }
    void Play(float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 30); ++i) {
            realm->PlayFrames(1);
            engine::RunFrame(1.0 / 30);
        }
    }
    /// Of the rows that are seen.
    static std::vector<std::string> Texts(const SceneObject& list) {
        std::vector<std::string> texts;
        for (int i = 0; i < list.ChildCount(); ++i)
            if (list.Child(i)->IsActive()) texts.push_back(Below(*list.Child(i), "text")->Get<engine::Label>()->Text());
        return texts;
    }
    /// What the open goals say, in the order of their ids.
    std::vector<std::string> OpenGoals() const {
        std::map<std::string, std::string> byId;
        for (const QuestEntity* goal : contexts->quest->GetGroup(QuestMatcher::GuideQuest)->GetEntities())
            if (goal->state().Value != State_States::Hidden) byId[goal->questId().Value] = goal->description().Short();
        std::vector<std::string> texts;
        for (const auto& [id, text] : byId) texts.push_back(text);
        return texts;
    }
};

TEST_F(GoalLists, ShowGoalsUntilTheirRewardIsCollected) {
    const SceneObject* screen = engine::Template::Instantiate("Interface");
    Play(1.5f);
    const SceneObject& list = *Below(*screen, "goals");
    const SceneObject &badge = *list.Find("badge"), &arrow = *list.Find("arrow");
    const std::vector<std::string> open = OpenGoals();
    ASSERT_GE(open.size(), 3u);
    EXPECT_EQ(Texts(*list.Find("rows")), std::vector(open.begin(), open.begin() + 3));
    const auto castle =
        static_cast<int>(std::ranges::find(open, "Upgrade Castle to <nobr>lvl 2</nobr>") - open.begin());
    EXPECT_FALSE(badge.IsActive());
    EXPECT_FALSE(arrow.IsActive());

    realm->Castle().ReplaceLevel(2);
    Play(0.5f);
    EXPECT_TRUE(badge.IsActive());
    EXPECT_TRUE(arrow.IsActive());
    list.Get<engine::Button>()->OnSubmit();
    Play(0.5f);
    EXPECT_FALSE(arrow.IsActive());
    const UiViewBehaviour* view = UiController::Instance()->CurrentView();
    ASSERT_EQ(view, UiController::Instance()->GuideQuestOverviewUiView.Get());

    const SceneObject& goals = *Below(view->Object(), "goal")->Parent();
    ASSERT_EQ(Texts(goals), open);
    const auto collect = [&](int row) { return Below(*goals.Child(row), "collect")->Get<engine::Button>(); };
    for (int row = 0; row < std::ssize(open); ++row) EXPECT_EQ(collect(row)->IsInteractable(), row == castle);
    const double before = realm->Stock()[ResourceType::Fruit];
    for (int i = 0; i < 2; ++i) collect(castle)->OnSubmit();
    Play(0.5f);
    EXPECT_EQ(realm->Stock()[ResourceType::Fruit], before + 100);
    EXPECT_THAT(Texts(goals), testing::Contains("Claim another grassland")) << "makes way for the next";
    EXPECT_FALSE(badge.IsActive());

    const auto all = realm->contexts.quest->GetGroup(QuestMatcher::GuideQuest)->GetEntities();
    for (QuestEntity* goal : {all[5], all[6], all[7], all[8]}) goal->ReplaceState(State_States::Finished);
    for (int i = 0; i < 20; ++i) engine::RunFrame();
    EXPECT_EQ(Below(badge, "label")->Get<engine::Label>()->Text(), "4") << "also those that have no row";
}

/// A button that no template has would let a player wait for ever.
TEST_F(GoalLists, EveryButtonThatQuestsNameExists) {
    std::set<std::string> tags{"BTN_RESPRODFIRSTENTRY"};
    for (const char* name : {"Interface", "Tutorial"}) {
        engine::Template::Instantiate(name)->ForEachInChildren<TutorialUiTarget>(
            [&](const TutorialUiTarget& target) { tags.insert(target.UiTag()); }, true);
    }
    contexts->gameMetaState->ReplaceQuestCompletedState({});
    { const SettingUp settingUp(*contexts->appState); }
    realm->PlayFrames(1);
    const auto expect = [&](const std::string& tag) {
        EXPECT_TRUE(tags.contains(tag) || ParseEnum<BuildingType>(tag)) << tag;
    };
    for (const QuestEntity* entity : contexts->quest->GetEntities()) {
        if (entity->hasUiButtonPressedCondition()) expect(entity->uiButtonPressedCondition().UiTag);
        if (entity->hasUiButtonClickableCondition()) expect(entity->uiButtonClickableCondition().Tag);
        if (entity->hasHighlightUiAction()) expect(entity->highlightUiAction().Tag);
        if (entity->hasHideUiAction()) expect(entity->hideUiAction().Tag);
    }
}

}  // namespace
}  // namespace game
