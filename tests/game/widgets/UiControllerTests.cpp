#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/InputContext.h"
#include "game/entities/QuestContext.h"
#include "game/rules/land/TerrainTools.h"
#include "game/widgets/UiController.h"
#include "game/widgets/UiScreenActiveConditionSystem.h"
#include "game/widgets/ViewInterfaces.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Content.h"

namespace game {
namespace {

using testing::ElementsAre;

std::vector<std::string> told;  // what the views have heard

class ProbeView final : public UiViewBehaviour, public ShowsCell, public TutorialHighlight {
public:
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Tell("before show");
    }
    void OnPostShow() override { Tell("after show"); }
    void OnPreHide() override {
        Tell("before hide");
        if (fails) throw std::runtime_error("cannot close");
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        Tell("after hide");
    }
    void OnGameInitializing() override { Tell("initialised"); }
    void SetData(GameEntity&) override { Tell("has a cell"); }
    bool IsHighLightingSomething() const override { return highlights; }
    bool IsBeingRead() const override { return false; }

    bool fails = false, highlights = false;

private:
    void Tell(const std::string& what) const {
        told.push_back(Object().Name() + " " + what + (Object().IsActive() ? "" : " (off)"));
    }
};
const engine::Registered<ProbeView, UiViewBehaviour> kProbeView{"ProbeView"};

class UiControllerTests : public engine::InterfaceFixture {
protected:
    const GameContent content;
    void SetUp() override {
        InterfaceFixture::SetUp();
        Contexts::SetSharedInstance(contexts);
        contexts->gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
        std::string views = "Test: Area + UiController\n  MainScreen: Area\n    SettingsButton: Area\n";
        for (const char* name :
             {"SettingsView", "UpgradeView", "EmptyLandView", "FastForwardResultView", "ReallyClaimLandView",
              "AdBoostView", "GuideQuestOverviewUiView", "AskForNotificationPermissionView", "TechTreeView",
              "GovernorInventoryView", "GovernorSubSelectorView", "AddToTradeRouteView"}) {
            views += "  " + std::string(name) + ": Area + ProbeView\n";
        }
        views += R"(
  DailyRewardView: Area + ProbeView hideSettingsButton
    head: Area
      close: CloseButton
  open: GoButton("Open") at=top + UiCall(ShowDailyRewardView)
)";
        told.clear();
        ui = Build(views)->Get<UiController>();
    }

    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) engine::RunFrame();
    }
    /// A map with one cell.
    GameEntity& MakeCell() {
        const auto shape = TerrainTools::CreateStorage(1);
        TerrainTools::EntityGrid cells(shape);
        GameEntity& cell = TerrainTools::CreateCellEntity(*contexts->game, {0, 0}, Grid2<TerrainType>(shape), cells);
        contexts->game->SetTerrainEntityGrid(cells);
        return cell;
    }
    std::string Current() const { return ui->CurrentView() ? ui->CurrentView()->Object().Name() : "none"; }

    std::shared_ptr<Contexts> contexts = std::make_shared<Contexts>();
    engine::Handle<UiController> ui;
};

TEST_F(UiControllerTests, ViewsAreToldInOrder) {
    EXPECT_EQ(told.front(), "UpgradeView initialised (off)") << "in the order of registration";
    EXPECT_EQ(told.size(), 13u);
    told.clear();
    ui->ShowView(ui->UpgradeView);
    ui->ShowView(ui->UpgradeView);
    ui->ShowTechTreeView();
    EXPECT_THAT(told, ElementsAre("UpgradeView before show (off)", "UpgradeView after show", "UpgradeView before hide",
                                  "UpgradeView after hide (off)", "UpgradeView before show (off)",
                                  "UpgradeView after show", "UpgradeView before hide", "UpgradeView after hide (off)",
                                  "TechTreeView before show (off)", "TechTreeView after show"));
    EXPECT_THAT(errors, ElementsAre());
    ui->HideView(ui->UpgradeView, nullptr, true);
    EXPECT_THAT(errors, ElementsAre("Tried to hide inactive view"));
    EXPECT_EQ(Current(), "TechTreeView");
    ui->ShowDmView();
    EXPECT_EQ(Current(), "TechTreeView") << "a view that is not there takes nobody's place";
}

TEST_F(UiControllerTests, ViewsComeBackWhenTheyBelongTogether) {
    MakeCell();
    struct Case {
        std::vector<UiController::Screen*> shown;
        std::string afterClosing;
        bool isCellSelected = true;
    };
    UiController& u = *ui;
    const Case cases[] = {
        {{&u.UpgradeView, &u.SettingsView}, "UpgradeView"},
        {{&u.UpgradeView, &u.SettingsView}, "UpgradeView", false},  // the panel lives without its cell
        {{&u.TechTreeView, &u.SettingsView}, "TechTreeView"},
        {{&u.TechTreeView, &u.FastForwardResultView, &u.SettingsView}, "TechTreeView"},
        {{&u.TechTreeView, &u.SettingsView, &u.FastForwardResultView}, "TechTreeView"},
        {{&u.SettingsView, &u.SettingsView}, "none"},
        {{&u.SettingsView, &u.AdBoostView}, "none"},
        {{&u.TechTreeView, &u.AdBoostView}, "TechTreeView"},
        {{&u.AdBoostView, &u.GuideQuestOverviewUiView}, "none"},
        {{&u.TechTreeView, &u.GuideQuestOverviewUiView}, "TechTreeView"},
        {{&u.UpgradeView, &u.TechTreeView}, "UpgradeView"},
        {{&u.UpgradeView, &u.TechTreeView}, "none", false},
        {{&u.AdBoostView, &u.TechTreeView}, "none"},
        {{&u.GovernorInventoryView, &u.GovernorSubSelectorView}, "GovernorInventoryView"},
        {{&u.TechTreeView, &u.GovernorSubSelectorView}, "none"},
        {{&u.UpgradeView, &u.DailyRewardView}, "none"},
    };
    for (const Case& one : cases) {
        if (contexts->input->hasSelectedGridCell()) contexts->input->RemoveSelectedGridCell();
        if (one.isCellSelected) contexts->input->SetSelectedGridCell({0, 0});
        std::string way;
        for (UiController::Screen* view : one.shown) {
            ui->ShowView(*view);
            way += std::string(view->Name()) + ", ";
        }
        ui->CurrentView()->Hide();
        EXPECT_EQ(Current(), one.afterClosing) << way;
        ui->HideCurrent();
        EXPECT_EQ(Current(), "none") << way << "a view comes back once";
    }
}

TEST_F(UiControllerTests, TheUpgradePanelMayWait) {
    ui->ShowUpgradeView(0.5f);
    Wait(0.4f);
    EXPECT_EQ(Current(), "none");
    Wait(0.2f);
    EXPECT_EQ(Current(), "UpgradeView");
    ui->HideCurrent();

    const std::pair<const char*, std::function<void()>> cancelling[] = {
        {"another view", [&] { ui->ShowTechTreeView(); }},
        {"a refused view", [&] { ui->ShowGovernorSubselectorViewOverGovernorView(); }},
        {"a view that has closed", [&] { ui->ShowView(ui->TechTreeView, true), Wait(0.5f), ui->HideCurrent(); }},
    };
    for (const auto& [what, cancel] : cancelling) {
        ui->ShowUpgradeView(0.5f);
        Wait(0.2f);
        cancel();
        Wait(0.6f);
        EXPECT_NE(Current(), "UpgradeView") << what;
        ui->HideCurrent();
    }

    // The panel is there already: nothing happens to it, and the later one is cancelled.
    ui->ShowUpgradeView(0);
    told.clear();
    ui->ShowUpgradeView(0);
    EXPECT_THAT(told, ElementsAre());
}

TEST_F(UiControllerTests, TheTutorialForbidsSomeViews) {
    contexts->gameMetaState->RemoveQuestCompletedState();
    ui->ShowUpgradeView(0.5f);
    ui->ShowResetGameView();
    ui->ShowStash();
    ui->ShowResourceProductionListFood();
    Wait(0.6f);
    EXPECT_EQ(Current(), "UpgradeView") << "they do not even cancel what waits";
    Play("key Back");
    EXPECT_EQ(Current(), "UpgradeView");

    contexts->gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    auto* probe = ui->UpgradeView->Object().Get<ProbeView>();
    probe->highlights = true;
    Play("key Back");
    EXPECT_EQ(Current(), "UpgradeView");
    probe->highlights = false;
    Play("key Back");
    EXPECT_EQ(Current(), "none");
}

/// Looks as the main controller does: at the start of the frame in which the back key went down.
class WhoTakesTheBackKey final : public engine::Component {
public:
    std::vector<bool> leavesTheGame;
    void OnFrame() override {
        if (engine::Input::WasPressed(engine::Key::Back))
            leavesTheGame.push_back(UiController::Instance()->NoEscapeKeyHandlers());
    }
};

TEST_F(UiControllerTests, OnePressClosesAViewOrLeavesTheGame) {
    auto* main = canvas->Add<WhoTakesTheBackKey>();  // younger than the controller, and yet earlier in the frame
    ui->ShowTechTreeView();
    const engine::Handle page = engine::Template::Instantiate("PagePopup");
    Play("wait 0.1\nkey Back");
    EXPECT_FALSE(page);
    EXPECT_EQ(Current(), "TechTreeView") << "what stands over it closes first";
    Play("key Back");
    EXPECT_EQ(Current(), "none");
    Play("key Back");
    engine::Template::Instantiate("PagePopup");
    Play("wait 0.1\nkey Back");
    EXPECT_THAT(main->leavesTheGame, ElementsAre(false, false, true, false));
}

TEST_F(UiControllerTests, ATileIsLetGoWithItsPanel) {
    MakeCell();
    contexts->input->SetSelectedGridCell({0, 0});
    ui->ShowView(ui->UpgradeView);
    ui->ShowTechTreeView();
    Play("key Back");
    EXPECT_EQ(Current(), "UpgradeView");
    EXPECT_TRUE(contexts->input->hasSelectedGridCell());
    Play("key Back");
    EXPECT_FALSE(contexts->input->hasSelectedGridCell()) << "or the next tap on it would open nothing";

    contexts->input->SetSelectedGridCell({0, 0});
    ui->ShowAddToTradeRouteView();
    Play("key Back");
    EXPECT_FALSE(contexts->input->hasSelectedGridCell()) << "or the map would stay dark around its village";

    contexts->input->SetSelectedGridCell({0, 0});
    ui->ShowSettingsView();
    Play("key Back");
    EXPECT_TRUE(contexts->input->hasSelectedGridCell()) << "the tutorial may be about to open its panel";
    ui->ShowTechTreeView();
    Play("key Back");
    EXPECT_FALSE(contexts->input->hasSelectedGridCell()) << "nothing else would tell that it is selected";
}

TEST_F(UiControllerTests, CloseButtonsCloseAndTheSettingsButtonMakesRoom) {
    Play("tap Test/open");
    EXPECT_FALSE(ui->SettingsButton->IsActive());
    Wait(0.1f);
    Play("tap DailyRewardView/head/close");
    EXPECT_EQ(Current(), "none");
    EXPECT_TRUE(ui->SettingsButton->IsActive());

    ui->ShowTechTreeView();
    contexts->gameEvents->CreateEntity()->AddGameLoadedEvent(nullptr);
    EXPECT_EQ(Current(), "none");
}

TEST_F(UiControllerTests, AViewThatCannotCloseKeepsNobodyAway) {
    ui->ShowTechTreeView();
    ui->TechTreeView->Object().Get<ProbeView>()->fails = true;
    ui->ShowUpgradeView(0);
    EXPECT_EQ(Current(), "UpgradeView");
    EXPECT_EQ(errors.size(), 1u);
}

TEST_F(UiControllerTests, AllViewsAreWarmedUpOnce) {
    told.clear();
    ui->StartRoutine(ui->ShowAllOnce());
    EXPECT_TRUE(ui->IsPrewarming());
    Wait(1);
    EXPECT_FALSE(ui->IsPrewarming());
    EXPECT_EQ(std::ranges::count_if(told, [](const std::string& one) { return one.ends_with("after show"); }), 13);
}

/// While somebody edits a template, the view that is open is made anew from it.
TEST_F(UiControllerTests, ViewsAreShownByNameAndFollowTheirTemplates) {
    EXPECT_TRUE(ui->ShowByName("TechTreeView"));
    EXPECT_EQ(Current(), "TechTreeView");
    EXPECT_FALSE(ui->ShowByName("NoSuchView"));

    ui->Object().DestroyNow();
    ui = Build("Test: Area + UiController\n  views: Area\n")->Get<UiController>();
    EXPECT_TRUE(ui->ShowByName("CrashUiView"));
    const engine::Handle<UiViewBehaviour> before = ui->CurrentView();
    engine::Template::Changed().Raise();
    EXPECT_FALSE(before);
    EXPECT_EQ(Current(), "CrashUiView");
    EXPECT_TRUE(ui->ShowByName("Card")) << "a piece can be looked at too";
    EXPECT_EQ(Current(), "none");
    EXPECT_THAT(errors, ElementsAre());
}

TEST_F(UiControllerTests, QuestsHearWhichViewIsShown) {
    UiScreenActiveConditionSystem system(*contexts);
    system.Initialize();
    QuestEntity* condition = contexts->quest->CreateEntity();
    condition->AddUiScreenActiveCondition(UiScreenActiveCondition_Screen::Claim);
    condition->isListening(true);
    GameEntity& cell = MakeCell();
    ui->ShowReallyClaimLandView(cell);
    EXPECT_TRUE(condition->isConditionFulfilled());
    told.clear();
    ui->ShowReallyClaimLandView(cell);
    EXPECT_THAT(told, ElementsAre("ReallyClaimLandView has a cell")) << "it stays, with the new cell";
    ui->HideCurrent();
    EXPECT_TRUE(condition->isConditionFulfilled());
    ui->ShowTechTreeView();
    EXPECT_FALSE(condition->isConditionFulfilled());
    system.TearDown();
    ui->ShowReallyClaimLandView(cell);
    EXPECT_FALSE(condition->isConditionFulfilled());
}

}  // namespace
}  // namespace game
