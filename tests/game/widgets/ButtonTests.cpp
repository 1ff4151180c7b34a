#include "engine/paint/Contrast.h"
#include "engine/time/Clock.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/widgets/ButtonBehaviours.h"
#include "game/widgets/MyButton.h"
#include "game/widgets/MyConfirmButton.h"
#include "game/widgets/MyToggle.h"
#include "game/widgets/TabStrokes.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using namespace engine;
using testing::ElementsAre;

class ButtonTests : public InterfaceFixture {
protected:
    ~ButtonTests() override { EXPECT_THAT(errors, ElementsAre()); }

    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
    /// How often it has been clicked.
    const int& Count(Event<>& event) {
        const auto count = std::make_shared<int>(0);
        listening.push_back(event.Subscribe([count] { ++*count; }));
        counts.push_back(count);
        return *count;
    }

    std::vector<Subscription> listening;
    std::vector<std::shared_ptr<int>> counts;
};

TEST_F(ButtonTests, ThePriceOfLevelsIsNotBroken) {
    SceneObject* test = Build("Test: LevelsRow w=696\n  Levels(2100, \"<sprite name=Science>888.88am\")\n");
    const auto* cost = Find<Label>(test, "Levels/cost");
    EXPECT_EQ(cost->Measure(Axis::Vertical, cost->Transform().Size().x).preferred,
              cost->Measure(Axis::Vertical, INFINITY).preferred);
}

TEST_F(ButtonTests, AllButtonsFeelAlike) {
    SceneObject* test = Build("Test: GoButton(\"Build\", plus)\n");
    auto* button = dynamic_cast<MyButton*>(test->Get<Button>());
    ASSERT_TRUE(button) << "the game's button stands in every template";
    const int& clicks = Count(button->Clicked());

    const auto click = [&](int pointer) {
        PointerEvent event;
        event.id = pointer;
        button->OnClick(event);
    };
    click(1);
    EXPECT_EQ(clicks, 0) << "the second finger";
    click(0);
    click(Pointer::kMouse);
    EXPECT_EQ(clicks, 1) << "twice in one frame";
    RunFrame();
    click(Pointer::kMouse);
    EXPECT_EQ(clicks, 2);

    const auto alphas = [&] {
        return std::pair(Find<Label>(test, "label")->Alpha(), Find<Picture>(test, "sign")->Tint().a);
    };
    EXPECT_EQ(alphas(), std::pair(1.0f, 1.0f));
    button->SetInteractable(false);
    EXPECT_LE(alphas().second, 0.5f) << "a button without words must show it too";
    const Color face = test->Get<Box>()->Looks().face, text = Find<Label>(test, "label")->Tint();
    EXPECT_GE(Contrast(Lerp(face, text, alphas().first), face), 4.5f) << "what it would do can still be read";
    button->SetInteractable(true);
    EXPECT_EQ(alphas(), std::pair(1.0f, 1.0f));

    button->Flash();
    Wait(0.05f);
    EXPECT_EQ(test->LocalScale(), (Vector3{1, 1, 1})) << "a flash does not squash";
    EXPECT_GT(test->Get<Box>()->Sink(), 0);
    Wait(0.3f);
    EXPECT_EQ(test->Get<Box>()->Sink(), 0);
    button->OnPointerDown({});
    Wait(0.05f);
    EXPECT_GT(test->LocalScale().x, 1);
    EXPECT_LT(test->LocalScale().y, 1);
    Wait(0.3f);
    EXPECT_EQ(test->LocalScale(), (Vector3{1, 1, 1}));
}

TEST_F(ButtonTests, AToggleMayShowItsSignOnlyWhileItIsOn) {
    SceneObject* test = Build(R"(
Test: Area + Toggle signWhenOn
  sign: Icon(plus)
)");
    auto* toggle = test->Get<Toggle>();
    EXPECT_FALSE(test->Find("sign")->IsActive());
    toggle->SetOnSilently(true);
    EXPECT_TRUE(test->Find("sign")->IsActive());
    PointerEvent second;
    second.id = 1;
    toggle->OnClick(second);
    EXPECT_TRUE(toggle->IsOn());
}

TEST_F(ButtonTests, StrokesOpenTheTabBesideTheOpenOne) {
    SceneObject* test = Build(R"(
Test: Column fill + ToggleGroup
  tabs: Tabs
    Tab("Food") on
    Tab("Wood")
    Tab("Science")
  list: List h=400
)");
    std::vector<Handle<Toggle>> tabs;
    for (int i = 0; i < 3; ++i) tabs.emplace_back(test->Find("tabs")->Child(i)->Get<Toggle>());
    test->Find("list")->Add<TabStrokes>(tabs);
    const auto strokeTo = [&](bool left) {
        Play(left ? "drag 500 300 100 300 0.1" : "drag 100 300 500 300 0.1");
        return std::ranges::find_if(tabs, &Toggle::IsOn) - tabs.begin();
    };
    std::vector<ptrdiff_t> open;
    for (const bool left : {true, true, true, false, false, false}) open.push_back(strokeTo(left));
    EXPECT_THAT(open, ElementsAre(1, 2, 2, 1, 0, 0));
}

TEST_F(ButtonTests, AConfirmButtonAsksFirst) {
    SceneObject* test = Build("Test: ConfirmButton(\"Max\", \"Sure?\")\n");
    auto* button = test->Get<MyConfirmButton>();
    const SceneObject* question = test->Find("confirm");
    const int& confirmed = Count(static_cast<Button*>(button)->Clicked());
    const auto click = [&] {
        RunFrame();
        button->OnClick({});
    };

    click();
    EXPECT_EQ(confirmed, 0);
    Wait(1);
    click();
    EXPECT_EQ(confirmed, 1);
    EXPECT_FALSE(question->IsActive());

    // The question of the first click is answered; its time must not end the next one early.
    Wait(0.5f);
    click();
    Wait(1.9f);
    EXPECT_TRUE(question->IsActive());
    Wait(0.4f);
    EXPECT_FALSE(question->IsActive());
    click();
    EXPECT_EQ(confirmed, 1) << "too late: it asks anew";
    EXPECT_EQ(question->Get<CanvasGroup>()->Alpha(), 1);

    // Switched off, the question stays until the button is back.
    test->SetActive(false);
    Wait(3);
    EXPECT_TRUE(question->IsActiveSelf());
    test->SetActive(true);
    EXPECT_FALSE(question->IsActiveSelf());

    button->DisableConfirmation = true;
    click();
    EXPECT_EQ(confirmed, 2);
}

TEST_F(ButtonTests, AQuickSecondTapDoesNotConfirmAtTheEdgeOfTheQuestion) {
    SceneObject* test = Build("Test: Area\n  buy: ConfirmButton(\"Buy\", \"Sure?\") at=center w=300 h=100\n");
    const int& confirmed = Count(Find<Button>(test, "buy")->Clicked());
    Play("hold 360 686 0.12\nwait 0.05\nhold 360 686 0.12");
    EXPECT_EQ(confirmed, 0);
    Play("wait 0.2\nhold 360 686 0.12");
    EXPECT_EQ(confirmed, 1);
}

TEST_F(ButtonTests, LongAndShortPressesDiffer) {
    SceneObject* test = Build(R"(
Test: Area
  button: GoButton("Hold") + ButtonLongPress
)");
    auto* presses = Find<ButtonLongPress>(test, "button");
    const int &shortOnes = Count(presses->onClick), &longOnes = Count(presses->onLongPress);
    const auto press = [&](float seconds, bool drags = false) {
        PointerEvent event;
        presses->OnPointerDown(event);
        Clock::Main().Advance(seconds);
        event.isDragging = drags;
        presses->OnPointerUp(event);
        return std::pair(shortOnes, longOnes);
    };
    EXPECT_EQ(press(0.29f), std::pair(1, 0));
    EXPECT_EQ(press(0.31f), std::pair(1, 0)) << "nothing in the tutorial";
    Contexts::sharedInstance().gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    EXPECT_EQ(press(0.31f), std::pair(1, 1));
    EXPECT_EQ(press(0.1f, true), std::pair(1, 1));
    Find<Button>(test, "button")->SetInteractable(false);
    EXPECT_EQ(press(0.1f), std::pair(1, 1));
    Contexts::SetSharedInstance(nullptr);
}

TEST_F(ButtonTests, AHeldButtonRepeats) {
    SceneObject* test = Build(R"(
Test: Area
  button: GoButton("More") + ButtonRepeat
)");
    const int& clicks = Count(Find<Button>(test, "button")->Clicked());
    Play("hold Test/button 1.38");
    EXPECT_EQ(clicks, 5) << "after 1 second and then about every tenth, and once for the release";
    Wait(2);
    EXPECT_EQ(clicks, 5);
}

TEST_F(ButtonTests, AGroupOfTogglesStartsWithOne) {
    SceneObject* test = Build(R"(
Test: Area
  tabs: Tabs + InitToggleGroup(1)
    a: Tab("A")
    b: Tab("B")
    c: Tab("C")
  open: GoButton("Open")
  forward: Area + ForwardClickToToggle
    button: GoButton("Flip")
    toggle: Switch
)");
    SceneObject* tabs = test->Find("tabs");
    const auto on = [&] {
        std::string names;
        for (int i = 0; i < tabs->ChildCount(); ++i)
            if (tabs->Child(i)->Get<Toggle>()->IsOn()) names += tabs->Child(i)->Name();
        return names;
    };
    EXPECT_EQ(on(), "b");
    Find<Toggle>(tabs, "c")->SetOn(true);
    EXPECT_EQ(on(), "c");
    tabs->SetActive(false);
    tabs->SetActive(true);
    EXPECT_EQ(on(), "c");
    tabs->SetActive(false);
    Find<Toggle>(tabs, "c")->SetOn(false);
    tabs->SetActive(true);
    EXPECT_EQ(on(), "b");

    Find<Button>(test, "forward/button")->OnSubmit();
    EXPECT_TRUE(Find<Toggle>(test, "forward/toggle")->IsOn());
}

}  // namespace
}  // namespace game
