#include "game/entities/ViewModelContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/screens/prestige/PrestigeTierViews.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiViewBehaviour.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

/// The reset screen over a kingdom that may move on.
class ResetView : public RealmFixture {
protected:
    void SetUp() override {
        RealmFixture::SetUp();
        Kingdom::Found(*contexts, 40);
        contexts->gameMetaState->ReplacePrestige(1e9);
        realm->Play(1);
        contexts->viewModel->ReplaceLastSeenTotalResourcesCollectedInRun(ResourceList(), 0);
        view = engine::Template::Instantiate("ResetGameUiView", canvas);
        view->Get<UiViewBehaviour>()->OnPreShow();
        view->SetActive(true);
        view->Get<UiViewBehaviour>()->OnPostShow();
    }
    /// Whether the player is to confirm the reset.
    bool IsAsked() const {
        const engine::SceneObject* question = engine::Scenes::Find("areYouSure");
        return question && question->IsActive();
    }
    int Resets() const { return contexts->gameEvents->GetGroup(GameEventsMatcher::ResetGameEvent)->count(); }

    engine::SceneObject* view = nullptr;
};

TEST_F(ResetView, TheSecondPressDecides) {
    contexts->gameMetaState->ReplaceMapCampaignNext(2);
    Play("wait 0.1\ntap reset\nwait 0.1\ntap cancel\nwait 0.1");
    EXPECT_EQ(contexts->gameMetaState->mapCampaignNext().Data, 0) << "the map of this run";

    contexts->gameMetaState->ReplaceMapCampaignNext(1);
    Play(
        "wait 0.1\ntap reset\nwait 0.1\ntap reset\nwait 0.3\ntap cancel\nwait 0.1\ntap reset\nwait 0.1\ntap "
        "reset\nwait 2");
    EXPECT_EQ(contexts->gameMetaState->mapCampaignNext().Data, 1);
    EXPECT_EQ(Resets(), 1);
}

TEST_F(ResetView, AMapThatHasClosedAgainIsNotTravelledTo) {
    contexts->gameMetaState->ReplaceMapCampaignNext(5);
    contexts->gameMetaState->ReplacePrestige(0);
    Play("wait 0.1\ntap reset\nwait 0.1");
    EXPECT_EQ(contexts->gameMetaState->mapCampaignNext().Data, 0);
    EXPECT_FALSE(IsAsked());
}

TEST_F(ResetView, TooLittleLandIsShownAsTheReason) {
    contexts->viewModel->prestigeGainedOnReset().LandCount = 5;
    Play("wait 0.3\ntap firstOk\nwait 0.5");
    EXPECT_FALSE(IsAsked());
    EXPECT_TRUE(ScrollViewExt::IsChildFullyVisible(
        *view->GetInChildren<engine::ScrollView>(),
        *view->GetInChildren<PrestigeLandTierView>()->Object().Get<engine::RectTransform>()));
}

TEST_F(ResetView, TheQuestionFitsIntoAnyWindow) {
    contexts->gameMetaState->ReplaceMapCampaignNext(1);
    const std::pair<int, int> sizes[] = {{720, 1280}, {1600, 900}, {480, 800}};
    for (const auto& [width, height] : sizes) {
        engine::Window::Main().Resize(width, height);
        for (int i = 0; i < 4; ++i) engine::RunFrame();
        EXPECT_THAT(engine::Misplaced(*view), testing::IsEmpty()) << width << "x" << height;
    }
}

}  // namespace
}  // namespace game
