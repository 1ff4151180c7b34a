#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/QuestContext.h"
#include "game/lib/Localisation.h"
#include "game/rules/quests/QuestExtension.h"
#include "game/screens/quests/TutorialHighlightController.h"
#include "game/screens/quests/TutorialUiHider.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/screens/Below.h"

namespace game {
namespace {

using engine::SceneObject;
using Place = ShowMessageAction_Locations;

/// The tutorial's own part of the interface over a few buttons.
class TutorialViews : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        Contexts::SetSharedInstance(contexts);
        test = Build(R"(
Test: Area + UiController
  MainScreen: Area fill
    SettingsButton: Area at=topright w=80 h=80 + Box(hud) + Button
  SettingsView: Area fill off + UiViewBehaviour
  DailyRewardView: Area fill off + UiViewBehaviour
  UpgradeView: Area at=bottom w=720 h=300 off + UiViewBehaviour
  EmptyLandView: Area at=bottom w=720 h=300 off + UiViewBehaviour + SheetPlace
  low: Area at=bottom w=600 h=100 y=20 + Box(go) + Button + TutorialUiTarget(LOW)
    inner: Area at=right w=200 h=100 + Box(next) + Button + TutorialUiTarget(INNER)
  high: Area at=top w=600 h=100 y=-140 + Box(go) + Button + TutorialUiTarget(HIGH)
)");
        tutorial = engine::Template::Instantiate<TutorialHighlightController>("Tutorial");
        message = tutorial->Object().Get<TutorialMessage>();
        const auto hear = [this](const char* path, const char* name) {
            auto* button = Find<engine::Button>(test, path);
            button->Keep(button->Clicked().Subscribe([this, name] { clicked.emplace_back(name); }));
        };
        hear("MainScreen/SettingsButton", "SettingsButton");
        for (const char* name : {"low", "low/inner", "high"}) hear(name, name);
        engine::RunFrame();
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        EXPECT_THAT(errors, testing::IsEmpty());
    }

    /// Which buttons work.
    std::vector<std::string> TapAll() {
        clicked.clear();
        Play("tap MainScreen/SettingsButton\ntap 200 1210\ntap Test/low/inner\ntap Test/high\n");
        return clicked;
    }
    QuestEntity& WaitFor(const std::string& tag) {
        QuestEntity* condition = contexts->quest->CreateEntity();
        condition->AddUiButtonPressedCondition(tag);
        condition->isListening(true);
        return *condition;
    }
    bool IsShown(const char* panel) const { return tutorial->Object().Find(panel)->IsActive(); }

    const std::shared_ptr<Contexts> contexts = std::make_shared<Contexts>();
    SceneObject* test = nullptr;
    TutorialHighlightController* tutorial = nullptr;
    TutorialMessage* message = nullptr;
    std::vector<std::string> clicked;
};

TEST_F(TutorialViews, OnlyTheTargetAndTheSettingsTakeTouches) {
    using testing::ElementsAre;
    EXPECT_THAT(TapAll(), ElementsAre("SettingsButton", "low", "low/inner", "high"));
    tutorial->HighlightUi("HIGH", true, false);
    EXPECT_TRUE(tutorial->IsHighLightingSomething());
    EXPECT_THAT(TapAll(), ElementsAre("SettingsButton", "high"));
    tutorial->HighlightUi("LOW", true, false);
    EXPECT_THAT(TapAll(), ElementsAre("SettingsButton", "low", "low")) << "a button on the target is a part of it";
    tutorial->HighlightUi("INNER", true, false);
    EXPECT_THAT(TapAll(), ElementsAre("SettingsButton", "low", "low/inner")) << "the button around it works on";
    tutorial->HighlightUi("LATER", true, false);
    EXPECT_THAT(TapAll(), ElementsAre("SettingsButton"));
    tutorial->StopHighlight();
    EXPECT_EQ(TapAll().size(), 4u);
}

TEST_F(TutorialViews, NothingIsFreeBetweenTheFirstSteps) {
    const auto quest = QuestExtension::CreateQuest(*contexts->quest, "NQQ_1");
    quest.CreateStep("12_X", true).CreateNext("13");
    contexts->quest->SetExclusiveLock("NQQ_1");
    EXPECT_THAT(TapAll(), testing::ElementsAre("SettingsButton"));
    contexts->quest->GetEntityWithStepId("NQQ_1.12_X")->isListening(false);
    contexts->quest->GetEntityWithStepId("NQQ_1.13")->isListening(true);
    EXPECT_EQ(TapAll().size(), 4u);
}

TEST_F(TutorialViews, FollowsATargetThatIsBuiltAnew) {
    tutorial->HighlightUi("HIGH", true, false);
    engine::RunFrame();
    EXPECT_TRUE(IsShown("arrow"));
    test->Find("high")->DestroyNow();
    engine::RunFrame();
    EXPECT_FALSE(IsShown("arrow"));
    Find<TutorialUiTarget>(test, "low")->SetUiTag("HIGH");
    engine::RunFrame();
    EXPECT_TRUE(IsShown("arrow"));
    EXPECT_TRUE(IsShown("frame"));
}

/// The buttons of the main screen make way for panels, which also open by themselves.
TEST_F(TutorialViews, ClosesAPanelThatKeepsTheTargetAway) {
    UiController* ui = UiController::Instance();
    const auto wait = [] {
        for (int i = 0; i < 150; ++i) engine::RunFrame();
    };
    for (const char* tag : {"LATER", "LOW"}) {
        tutorial->HighlightUi(tag, true, false);
        ui->ShowSettingsView();
        wait();
        EXPECT_EQ(ui->CurrentView(), ui->SettingsView.Get());
        ui->ShowDailyRewardView();
        wait();
        EXPECT_EQ(ui->CurrentView(), ui->DailyRewardView.Get()) << "it opens by itself, and the player closes it";
    }
    tutorial->HighlightUi("LATER", true, false);
    ui->ShowUpgradeView(0);
    wait();
    EXPECT_EQ(ui->CurrentView(), nullptr);
}

TEST_F(TutorialViews, ClosesAPanelThatCoversTheTarget) {
    UiController* ui = UiController::Instance();
    const auto openWhilePointingAt = [&](const char* tag) {
        tutorial->HighlightUi(tag, true, false);
        ui->ShowUpgradeView(0);
        for (int i = 0; i < 3; ++i) engine::RunFrame();
        return ui->CurrentView() != nullptr;
    };
    EXPECT_TRUE(openWhilePointingAt("HIGH"));
    EXPECT_FALSE(openWhilePointingAt("LOW"));
    EXPECT_THAT(TapAll(), testing::ElementsAre("SettingsButton", "low", "low"));
}

TEST_F(TutorialViews, PressesAreHeardAndLostButtonsToo) {
    QuestEntity& low = WaitFor("LOW");
    QuestEntity& high = WaitFor("HIGH");
    Play("tap Test/high\n");
    EXPECT_TRUE(high.isConditionFulfilled());
    EXPECT_FALSE(low.isConditionFulfilled());

    // A new element comes before the old one of the same name goes.
    auto* successor = Find<TutorialUiTarget>(test, "high");
    successor->SetUiTag("LOW");
    test->Find("low")->SetActive(false);
    EXPECT_FALSE(low.isConditionFailed());
    EXPECT_EQ(TutorialUiTarget::Find("LOW"), successor);
    test->Find("high")->SetActive(false);
    EXPECT_TRUE(low.isConditionFailed());
    EXPECT_EQ(TutorialUiTarget::Find("LOW"), nullptr);
}

TEST_F(TutorialViews, MessagesMakeRoomForTheTarget) {
    message->SetData([] { return "Press it"; }, Place::Lower);
    EXPECT_TRUE(IsShown("lower"));
    tutorial->HighlightUi("LOW", true, false);
    engine::RunFrame();
    EXPECT_TRUE(IsShown("upper"));
    EXPECT_FALSE(IsShown("lower"));
    tutorial->HighlightUi("HIGH", true, false);
    engine::RunFrame();
    EXPECT_TRUE(IsShown("lower"));
    engine::Window::Main().Resize(1920, 400);  // neither place is quite free
    for (int i = 0; i < 2; ++i) engine::RunFrame();
    message->SetData([] { return "Press it"; }, Place::Upper);
    engine::RunFrame();
    EXPECT_TRUE(IsShown("lower"));

    message->SetData([] { return "Well done"; }, Place::Fullscreen, 0.5f);
    EXPECT_FALSE(IsShown("lower"));
    EXPECT_FALSE(message->IsFullscreen());
    for (int i = 0; i < 40; ++i) engine::RunFrame();
    EXPECT_TRUE(message->IsFullscreen());
    QuestEntity& ok = WaitFor("BTN_TUTORIALMESSAGE_OK");
    Play("tap Tutorial/fullscreen/Column/ok\n");
    EXPECT_TRUE(ok.isConditionFulfilled());
    contexts->gameEvents->CreateEntity()->AddGameLoadedEvent(nullptr);
    EXPECT_FALSE(message->IsFullscreen());
}

TEST_F(TutorialViews, MessagesStandBesideThePanelOfAWideWindow) {
    engine::Window::Main().Resize(1600, 900);
    UiController::Instance()->ShowEmptyLandView();
    message->SetData([] { return "Press it"; }, Place::Lower);
    for (int i = 0; i < 3; ++i) engine::RunFrame();
    const auto note = Find<engine::RectTransform>(&tutorial->Object(), "lower/Column")->WorldCorners();
    const auto panel = Find<engine::RectTransform>(test, "EmptyLandView")->WorldCorners();
    EXPECT_GT(note[0].x, 0);
    EXPECT_LT(note[2].x, panel[0].x);
}

TEST_F(TutorialViews, MessagesFollowTheLanguage) {
    std::string words = "Press it";
    message->SetData([&] { return words; }, Place::Lower);
    words = "Drück ihn";
    Localisation::Main().onLanguageChanged.Raise();
    EXPECT_EQ(Below(*tutorial->Object().Find("lower"), "text")->Get<engine::Label>()->Text(), words);
}

TEST_F(TutorialViews, HidesWhatAppearsLaterToo) {
    TutorialUiHiderController* hiders = TutorialUiHiderController::Instance();
    hiders->Hide("PLACE");
    SceneObject* const place = Build("Test: Area + TutorialUiTarget(PLACE) + TutorialUiHider\n");
    EXPECT_FALSE(place->IsActive());
    hiders->Unhide("PLACE");
    EXPECT_TRUE(place->IsActive());
    hiders->Hide("PLACE");
    EXPECT_FALSE(place->IsActive());
    hiders->Clear();
    EXPECT_TRUE(place->IsActive());
}

}  // namespace
}  // namespace game
