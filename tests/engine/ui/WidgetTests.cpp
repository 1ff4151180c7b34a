#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/Pages.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/TextInput.h"
#include "engine/ui/Toggle.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

using testing::ElementsAre;

/// Real input, led through the window's own queue to widgets on a canvas.
class WidgetTest : public InterfaceFixture {
protected:
    std::vector<std::string> told;
    std::vector<Subscription> subscriptions;

    template <class Event>
    void Note(Event& event, const std::string& name) {
        subscriptions.push_back(event.Subscribe([this, name](auto&&...) { told.push_back(name); }));
    }
};

TEST_F(WidgetTest, AButtonTellsPressesAndClicksApart) {
    SceneObject* test = Build("Test: Area\n  go: GoButton(\"Go\") at=center w=300\n");
    auto* button = Find<Button>(test, "go");
    Note(button->Clicked(), "click");
    Note(button->Submitted(), "submit");
    Note(button->pressed, "down");
    Note(button->released, "up");
    Note(button->left, "exit");

    Play("tap Test/go");
    EXPECT_THAT(told, ElementsAre("down", "up", "click", "exit"));
    told.clear();
    Play("drag 360 640 360 300 0.2");  // released elsewhere
    EXPECT_THAT(told, ElementsAre("down", "exit", "up"));
    told.clear();
    EventSystem::Submit(button->Object());
    EXPECT_THAT(told, ElementsAre("submit", "click"));

    told.clear();
    button->SetInteractable(false);
    EXPECT_EQ(button->CurrentState(), Selectable::State::Disabled);
    EXPECT_EQ(button->Object().Get<Box>()->Variant(), "disabled");
    Play("tap Test/go");
    EXPECT_THAT(told, ElementsAre("down", "up", "exit"));
}

TEST_F(WidgetTest, TouchesReachTheTopmostAndGoThroughWhereAGroupSaysSo) {
    SceneObject* test = Build(R"(
Test: Area
  below: GoButton("Below") at=center w=300
  veil: Area + Box(veil) + CanvasGroup
    above: GoButton("Above") at=center w=100
)");
    Note(Find<Button>(test, "below")->Clicked(), "below");
    Note(Find<Button>(test, "veil/above")->Clicked(), "above");
    auto* veil = Find<CanvasGroup>(test, "veil");

    Play("tap 360 640\ntap 250 640");
    EXPECT_THAT(told, ElementsAre("above"));
    veil->SetInteractable(false);
    Play("tap 360 640");
    EXPECT_THAT(told, ElementsAre("above"));
    veil->SetBlocksTouches(false);
    Play("tap 360 640");
    EXPECT_THAT(told, ElementsAre("above", "below"));

    EXPECT_TRUE(EventSystem::IsOverInterface({360, 640}));
    test->SetActive(false);
    RunFrame();
    EXPECT_FALSE(EventSystem::IsOverInterface({360, 640}));  // the map has it
}

TEST_F(WidgetTest, AQuickSecondTapIsNotMeantForWhatTheFirstHasBroughtOrLaidBare) {
    SceneObject* test = Build(R"(
Test: Area
  panel: Area at=center w=400 h=300 + Box(card)
  below: GoButton("Below") at=center w=300
  buy: GoButton("Buy") at=center w=300
  sure: GoButton("Sure?") at=center w=300 off
)");
    SceneObject *buy = test->Find("buy"), *sure = test->Find("sure");
    for (const char* name : {"below", "buy", "sure"}) Note(Find<Button>(test, name)->Clicked(), name);
    Play("tap 360 640\ntap 360 640");
    EXPECT_THAT(told, ElementsAre("buy", "buy")) << "it was there before";

    const Subscription asks = buy->Get<Button>()->Clicked().Subscribe([&] { sure->SetActive(true); });
    for (const char* between : {"wait 0.15\ntap 360 640\nwait 0.15\ntap 360 640\nwait 0.3", "wait 0.3"}) {
        sure->SetActive(false);
        told.clear();
        Play(std::string("wait 0.5\ntap 360 640\n") + between + "\ntap 360 640");
        EXPECT_THAT(told, ElementsAre("buy", "sure")) << between;
    }
    sure->SetActive(false);
    told.clear();
    Play("wait 0.5\ntap 508 640\ntap 512 640\ntap 508 640");
    EXPECT_THAT(told, ElementsAre("buy")) << "the second one has missed";

    sure->SetActive(false);
    told.clear();
    Play("wait 0.5");
    for (const double frame : {0.02, 0.4}) {
        InputScript tap("tap 360 640");
        tap.Step(0);
        RunFrame(frame);
        tap.Step(1);
        RunFrame();
    }
    EXPECT_THAT(told, ElementsAre("buy")) << "during a long frame he has seen nothing";

    const Subscription closes = sure->Get<Button>()->Clicked().Subscribe([&] {
        buy->SetActive(false);
        sure->SetActive(false);
    });
    told.clear();
    Play("wait 0.5\ntap 360 640\nwait 0.1\ntap 360 640");
    EXPECT_THAT(told, ElementsAre("sure"));
    buy->SetActive(true);
    Play("wait 0.5\ntap 360 640\ntap 300 640");
    EXPECT_THAT(told, ElementsAre("sure", "buy", "sure")) << "he has aimed at it";
}

TEST_F(WidgetTest, TogglesTellOnlyRealChangesAndAGroupKeepsOneOn) {
    SceneObject* test = Build(R"(
Test: Column + ToggleGroup
  a: SwitchRow("A")
  b: SwitchRow("B")
)");
    auto *a = Find<Toggle>(test, "a"), *b = Find<Toggle>(test, "b");
    Note(a->Changed(), "a");
    Note(b->Changed(), "b");
    a->SetOn(true);
    a->SetOn(true);
    EXPECT_THAT(told, ElementsAre("a"));
    Play("tap Test/b");
    EXPECT_THAT(told, ElementsAre("a", "a", "b"));
    Play("tap Test/b");  // the last one stays on
    EXPECT_TRUE(b->IsOn());

    told.clear();
    test->Get<ToggleGroup>()->SwitchAllOff();
    EXPECT_FALSE(test->Get<ToggleGroup>()->IsAnyOn());
    EXPECT_THAT(told, ElementsAre("b"));
}

TEST_F(WidgetTest, AToggleThatComesBackYieldsToTheNewerChoice) {
    SceneObject* test = Build(R"(
Test: Tabs
  a: Tab("A") on
  b: Tab("B")
)");
    auto *a = Find<Toggle>(test, "a"), *b = Find<Toggle>(test, "b");
    a->Object().SetActive(false);
    b->SetOn(true);
    a->Object().SetActive(true);
    EXPECT_TRUE(b->IsOn());
    EXPECT_FALSE(a->IsOn());
}

TEST_F(WidgetTest, HiddenTabsFollowTheirPages) {
    SceneObject* test = Build(R"(
Test: Column
  tabs: Tabs
    a: Tab("A") on
    b: Tab("B")
  pages: Pages
    Area
    Area
)");
    auto* pages = Find<Pages>(test, "pages");
    test->Find("tabs")->SetActive(false);
    pages->Show(1);
    test->Find("tabs")->SetActive(true);
    EXPECT_TRUE(Find<Toggle>(test, "tabs/b")->IsOn());
    EXPECT_FALSE(Find<Toggle>(test, "tabs/a")->IsOn());
    Play("tap Test/tabs/a");
    EXPECT_EQ(pages->Open(), 0);
}

/// A row of cards that scrolls sideways stands in a list that scrolls up and down.
TEST_F(WidgetTest, ADragMovesTheListThatScrollsItsWay) {
    SceneObject* test = Build(R"(
Wide: GoButton("Card") w=300 h=150
Test: Area w=400 h=500
  list: List fill
    cards: HorizontalList h=150
      Wide
      Wide
      Wide
    Area h=900
)");
    auto *list = Find<ScrollView>(test, "list"), *cards = Find<ScrollView>(test, "list/content/cards");
    Play("drag 360 450 360 400 0.2\nwait 1");
    EXPECT_LT(list->VerticalPosition(), 1);
    EXPECT_EQ(cards->NormalizedPosition().x, 0);
    list->SetVerticalPosition(1);
    Play("drag 360 450 300 450 0.2\nwait 1");
    EXPECT_EQ(list->VerticalPosition(), 1);
    EXPECT_GT(cards->NormalizedPosition().x, 0);
    Play("drag 360 700 360 650 0.2\nwait 1");
    EXPECT_LT(list->VerticalPosition(), 1) << "where nothing stands, too";
}

TEST_F(WidgetTest, AListScrollsByDraggingAndByItsPosition) {
    std::string rows = "Test: Column w=400 h=500\n  list: List\n";
    for (int i = 0; i < 20; ++i) rows += "    row" + std::to_string(i) + ": GoButton(\"Row\")\n";
    SceneObject* test = Build(rows);
    auto* view = Find<ScrollView>(test, "list");
    view->SetSwitchesOff(true);
    RunFrame();
    EXPECT_EQ(view->VerticalPosition(), 1);
    SceneObject *first = test->Find("list/content/row0"), *last = test->Find("list/content/row19");
    EXPECT_TRUE(first->IsActive());
    EXPECT_FALSE(last->IsActive());
    Note(first->Get<Button>()->Clicked(), "click");

    Play("drag 360 450 360 850 0.2\nwait 1");  // beyond the end, from where it returns
    EXPECT_NEAR(view->VerticalPosition(), 1, 0.001);
    EXPECT_THAT(told, ElementsAre());  // a drag that begins on a button clicks nothing
    Play("drag 360 850 360 450 0.5");
    EXPECT_LT(view->VerticalPosition(), 0.9);

    view->SetVerticalPosition(0);
    Play("wait 0.1");
    EXPECT_FALSE(first->IsActive());
    EXPECT_TRUE(last->IsActive());
    EXPECT_NEAR(view->VerticalPosition(), 0, 0.001);

    first->SetActive(false);
    view->SetVerticalPosition(1);
    Play("wait 0.1");
    EXPECT_FALSE(first->IsActive()) << "it was hidden while nobody saw it";
    EXPECT_TRUE(test->Find("list/content/row1")->IsActive());
}

TEST_F(WidgetTest, ASliderFollowsTheFinger) {
    SceneObject* test = Build("Test: Area\n  slide: SlideBar at=center w=448 range=0,10 whole\n");
    auto* slider = Find<Slider>(test, "slide");
    Note(slider->Changed(), "changed");
    Play("drag 360 640 560 640 0.2");
    EXPECT_EQ(slider->Value(), 10);
    slider->SetValue(10);
    EXPECT_EQ(told.size(), 6u);  // 5 to 10, each once
}

TEST_F(WidgetTest, EnterClicksWhatWasTouchedLastWhileItCanBeTouched) {
    SceneObject* test = Build(R"(
Test: Area
  go: GoButton("Go") at=center w=300
  question: Area off + Box(veil)
)");
    auto* go = Find<Button>(test, "go");
    Note(go->Clicked(), "click");
    Play("tap Test/go\nkey Enter");
    EXPECT_THAT(told, ElementsAre("click", "click"));
    const Subscription asking = go->Clicked().Subscribe([go] { go->ShowAnew(); });
    for (const double frame : {0.02, 0.4}) {
        told.clear();
        Play("wait 0.5");
        for (const auto& [order, length] : {std::pair{"tap 360 640", 0.02}, {"key Enter", frame}}) {
            InputScript script(order);
            script.Step(0);
            RunFrame(length);
            script.Step(1);
            RunFrame();
        }
        EXPECT_THAT(told, ElementsAre("click")) << "nobody has read yet what it asks now, in frames of " << frame;
    }
    test->Find("question")->SetActive(true);
    Play("wait 0.5\nkey Enter");
    EXPECT_EQ(told.size(), 1u);
}

TEST_F(WidgetTest, ATextIsWrittenAsItIsTyped) {
    SceneObject* test = Build("Test: Area\n  name: Field(\"Mira\") at=center w=400 limit=12\n");
    auto* input = Find<TextInput>(test, "name");
    Note(input->Submitted(), "done");
    Play("tap 550 640\ntype <b>é\nkey Left\nkey Left\nkey Backspace\nkey Enter\ntype lost");
    EXPECT_EQ(input->Text(), "Mira<>é");
    EXPECT_EQ(Find<Label>(test, "name/window/text")->Text(), "Mira<>é");
    EXPECT_THAT(told, ElementsAre("done"));
    Play("tap 550 640\ntype éclair");
    EXPECT_EQ(input->Text(), "Mira<>ééclai") << "as much as there is room for";

    input->SetLimit(0);
    const auto letters = [&] {
        return input->Transform().FindCanvas()->PictureOf(Find<Label>(test, "name/window/text")->Transform()).size();
    };
    const size_t few = letters();
    Play("type " + std::string(200, 'm'));
    EXPECT_GT(letters(), few) << "a long text is seen, too";
    for (int i = 0; i < 50; ++i) Play("key Backspace");
    EXPECT_GT(letters(), few) << "also while its end is deleted";
}

TEST_F(WidgetTest, ADropDownOffersItsOptions) {
    SceneObject* test = Build("Test: Area\n  choose: Choose at=center w=400\n");
    auto* choose = Find<DropDown>(test, "choose");
    choose->SetOptions({"Food", "Wood", "Science"});
    Note(choose->Changed(), "changed");
    Play("tap Test/choose");
    EXPECT_TRUE(choose->IsOpen());
    RectTransform* second = test->Find("choose/list")->Child(2)->Get<RectTransform>();
    const Vector3 place = second->WorldCorners()[0] + Vector3{30, 30, 0};
    Play("tap " + std::to_string(place.x) + " " + std::to_string(1280 - place.y));
    EXPECT_EQ(choose->Value(), 1);
    EXPECT_FALSE(choose->IsOpen());
    Play("tap Test/choose\ntap 20 20");
    EXPECT_FALSE(choose->IsOpen());
    EXPECT_THAT(told, ElementsAre("changed"));

    choose->Transform().SetAnchoredPosition({0, -560});  // at the lower end of the window
    Play("tap Test/choose");
    EXPECT_GE(test->Find("choose/list")->Get<RectTransform>()->WorldCorners()[0].y, 0);
}

}  // namespace
}  // namespace engine
