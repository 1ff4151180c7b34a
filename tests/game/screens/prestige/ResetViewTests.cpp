#include "engine/ui/Label.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/screens/prestige/PrestigeTierViews.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiViewBehaviour.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/Below.h"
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
    void ExpectInPlace() const {
        for (const auto& [width, height] : {std::pair{720, 1280}, {1600, 900}, {480, 800}}) {
            engine::Window::Main().Resize(width, height);
            for (int i = 0; i < 4; ++i) engine::RunFrame();
            EXPECT_THAT(engine::Misplaced(*view), testing::IsEmpty()) << width << "x" << height;
        }
    }
    int Resets() const { return contexts->gameEvents->GetGroup(GameEventsMatcher::ResetGameEvent)->count(); }

    engine::SceneObject* view = nullptr;
};

TEST_F(ResetView, TheSecondPressDecides) {
    contexts->gameMetaState->ReplaceMapCampaignNext(2);
    Play("wait 0.1\ntap reset\nwait 0.1\ntap cancel\nwait 0.1");
    EXPECT_EQ(contexts->gameMetaState->mapCampaignNext().Data, 0) << "the map of this run";

    contexts->gameMetaState->ReplaceMapCampaignNext(1);
    Play("wait 0.5\ntap reset\nwait 0.1\ntap reset\nwait 2");
    EXPECT_EQ(Resets(), 0) << "nobody reads so quickly";
    Play("tap reset\nwait 0.3\ntap cancel\nwait 0.1\ntap reset\nwait 0.5\ntap reset\nwait 2");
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

TEST_F(ResetView, TheMapOfAQuestionThatWasClosedIsChosenNoLonger) {
    contexts->gameMetaState->ReplaceMapCampaignNext(1);
    ASSERT_TRUE(IsAsked());
    view->Get<UiViewBehaviour>()->OnPostHide();
    view->Get<UiViewBehaviour>()->OnPreShow();
    EXPECT_FALSE(IsAsked());
    EXPECT_EQ(contexts->gameMetaState->mapCampaignNext().Data, contexts->game->mapVersion().MapId);
}

TEST_F(ResetView, TheSumIsRightAtOnceAndFitsHoweverLargeItIs) {
    contexts->gameMetaState->ReplaceTotalResourcesCollectedInRun(
        {{ResourceType::Food, 1e90}, {ResourceType::Wood, 1e90}, {ResourceType::Science, 1e90}});
    view->Get<UiViewBehaviour>()->OnPreShow();
    const double gain = BalanceTools::ComputePrestigeGainedOnReset(*contexts).Total;
    EXPECT_THAT(Below(*view, "gain")->Get<engine::Label>()->Text(),
                testing::StartsWith("+" + NumberExt::ToIdleNum(gain)));

    PrestigeGainedOnReset& shown = contexts->viewModel->prestigeGainedOnReset();
    shown.Total *= 80;
    shown.LandCount *= 80;
    contexts->viewModel->ReplacePrestigeGainedOnReset(shown);
    ExpectInPlace();

    NumberExt::SetScientificNotation(false);
    contexts->gameMetaState->ReplaceTotalResourcesCollectedInRun({{ResourceType::Food, 1.8e38}});
    view->Get<UiViewBehaviour>()->OnPreShow();
    view->Get<UiViewBehaviour>()->OnPreShow();  // the counters begin where he saw them last
    ExpectInPlace();
}

TEST_F(ResetView, TheQuestionFitsIntoAnyWindow) {
    contexts->gameMetaState->ReplaceMapCampaignNext(1);
    ExpectInPlace();
}

}  // namespace
}  // namespace game
