#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "tests/Allocations.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

class LayoutTest : public InterfaceFixture {
protected:
    /// "x y width height" from the upper left corner of the screen, in whole units.
    static std::string PlaceOf(SceneObject* object, std::string_view path) {
        const auto corners = Find<RectTransform>(object, path)->WorldCorners();
        const auto whole = [](float value) { return std::to_string(static_cast<int>(std::lround(value))); };
        return whole(corners[1].x) + " " + whole(1280 - corners[1].y) + " " + whole(corners[2].x - corners[1].x) + " " +
               whole(corners[1].y - corners[0].y);
    }
};

TEST_F(LayoutTest, AnObjectStandsWhereItsAttributesSay) {
    const struct {
        const char* attributes;
        const char* place;
    } kCases[] = {
        {"", "0 0 720 1280"},
        {"w=100 h=50", "310 615 100 50"},
        {"h=50", "0 615 720 50"},
        {"fill=10,20,30,40", "10 20 680 1220"},
        {"dock=top h=112", "0 0 720 112"},
        {"dock=right w=100 margin=10", "610 10 100 1260"},
        {"at=topright w=100 h=50", "620 0 100 50"},
        {"at=bottomleft w=100 h=50 margin=12,24", "12 1206 100 50"},
        {"at=center w=100 h=50 x=5 y=10", "315 605 100 50"},
        {"anchors=0,0,0.5,1", "0 0 360 1280"},
    };
    std::string text = "Test: Area\n";
    int number = 0;
    for (const auto& one : kCases) text += "  a" + std::to_string(number++) + ": Area " + one.attributes + "\n";
    SceneObject* test = Build(text);
    number = 0;
    for (const auto& one : kCases)
        EXPECT_EQ(PlaceOf(test, "a" + std::to_string(number++)), one.place) << one.attributes;
}

TEST_F(LayoutTest, GroupsShareTheirRoom) {
    SceneObject* test = Build(R"(
Test: Column w=600 h=600 pad=10 gap=10
  plain: Row gap=10 h=100
    a: Area w=100 h=40
    b: Area grow=1 h=40
    c: Area w=50 h=60
    badge: Area at=topright w=20 h=20
  even: Row gap=20 even stretch h=50
    a: Area w=1
    b: Area w=200
  squeezed: Row gap=0 h=50
    a: Area w=400 h=10 min=300,10
    b: Area w=400 h=10 min=100,10
  aligned: Row align=center h=50
    a: Area w=80 h=10
  grid: Grid columns=3 cell=0,40 gap=10
    a: Area
    b: Area
    c: Area
    d: Area
)");
    EXPECT_EQ(PlaceOf(test, "plain"), "70 350 580 100");
    EXPECT_EQ(PlaceOf(test, "plain/a"), "70 380 100 40");
    EXPECT_EQ(PlaceOf(test, "plain/b"), "180 380 410 40");
    EXPECT_EQ(PlaceOf(test, "plain/c"), "600 370 50 60");
    EXPECT_EQ(PlaceOf(test, "plain/badge"), "630 350 20 20");
    EXPECT_EQ(PlaceOf(test, "even/a"), "70 460 280 50");
    EXPECT_EQ(PlaceOf(test, "even/b"), "370 460 280 50");
    EXPECT_EQ(PlaceOf(test, "squeezed/a"), "70 540 345 10");
    EXPECT_EQ(PlaceOf(test, "squeezed/b"), "415 540 235 10");
    EXPECT_EQ(PlaceOf(test, "aligned/a"), "320 600 80 10");
    EXPECT_EQ(PlaceOf(test, "grid/c"), "463 640 187 40");
    EXPECT_EQ(PlaceOf(test, "grid/d"), "70 690 187 40");
}

TEST_F(LayoutTest, ATextDecidesTheHeightOfWhatHoldsIt) {
    SceneObject* test = Build(R"(
Test: Column at=top w=300 pad=20
  text: Label("one")
  below: Area h=10
)");
    auto* rect = test->Get<RectTransform>();
    const float oneLine = rect->Height();
    auto* text = Find<Label>(test, "text");
    text->SetText("a text that is much too long to fit on one single line of this small column");
    RunFrame();
    EXPECT_GT(rect->Height(), oneLine + 2 * text->Style().size);
    EXPECT_FLOAT_EQ(rect->Height(), 50 + Find<RectTransform>(test, "text")->Height());

    text->Object().SetActive(false);
    Layout::RebuildNow(*rect);
    EXPECT_EQ(rect->Height(), 50);
}

TEST_F(LayoutTest, ATextGetsItsLinesWhenARowOfFixedHeightBecomesNarrower) {
    SceneObject* test = Build(R"(
Test: Column at=top w=600
  Row h=100
    text: Label("a text that fits on one line of a wide row") grow=1
)");
    auto* text = Find<Label>(test, "Row/text");
    test->Get<RectTransform>()->SetWidth(200);
    RunFrame();
    EXPECT_GE(text->Transform().Height(), text->TextSize().y);
}

TEST_F(LayoutTest, ARectangleFollowsItsParentFromItsAnchors) {
    SceneObject* parent = Build("Test: Area w=200 h=100\n  child: Area at=topright w=20 h=10 margin=5\n");
    auto* child = Find<RectTransform>(parent, "child");
    parent->Get<RectTransform>()->SetSize({300, 200});
    EXPECT_EQ(child->AnchoredPosition(), (Vector2{-5, -5}));
    EXPECT_EQ(child->Object().LocalPosition(), (Vector3{145, 95, 0}));

    // What moves the object itself moves the rectangle too.
    child->Object().SetLocalPosition({100, 50, 0});
    parent->Get<RectTransform>()->SetSize({200, 100});
    EXPECT_EQ(child->Object().LocalPosition(), (Vector3{50, 0, 0}));

    // A new parent leaves it where it is in the world, or at its distance from the anchors.
    SceneObject* other = Build("Test: Area w=400 h=400 at=bottomleft\n");
    const Vector3 place = child->Object().Position();
    child->Object().SetParent(other);
    EXPECT_EQ(child->Object().Position(), place);
    const Vector2 anchored = child->AnchoredPosition();
    child->Object().SetParent(parent, SceneObject::Keep::LocalPlacement);
    EXPECT_EQ(child->AnchoredPosition(), anchored);
}

/// However much they hold: the body scrolls, and header and main action stay where one can reach them.
TEST_F(LayoutTest, SheetsAndPopupsStayInsideTheWindow) {
    std::string views = "Card9: Column\n";
    for (int i = 0; i < 9; ++i) views += "  Card h=150\n";
    views += R"(
FullSheet: Sheet("Farm", Food)
  Card9
  Foot
    action: MainButton("Collect")
FullPopup: PopupView("Daily", chest)
  Tabs
    Tab("All")
  list: List
    Card9
  Foot
    action: MainButton("Collect")
)";
    Template::Read("test.ui", views);
    struct Case {
        const char* view;
        int width, height;
    };
    for (const auto& [name, width, height] :
         {Case{"FullSheet", 720, 1280}, Case{"FullSheet", 1280, 720}, Case{"FullSheet", 540, 1200},
          Case{"FullPopup", 720, 1280}, Case{"FullPopup", 1280, 720}, Case{"FullPopup", 540, 1200}}) {
        Window::Main().Resize(width, height);
        SceneObject* view = Template::Instantiate(name, canvas);
        for (int i = 0; i < 3; ++i) RunFrame();
        const Rect window{0, 0, static_cast<float>(width), static_cast<float>(height)};
        for (const char* part : {"close", "action"}) {
            const RectTransform* rect = nullptr;
            view->ForEachInChildren<RectTransform>([&](RectTransform& one) {
                if (one.Object().Name() == part) rect = &one;
            });
            ASSERT_NE(rect, nullptr);
            const auto corners = rect->WorldCorners();
            const std::string where = std::string(name) + "/" + part + " at " + std::to_string(width);
            EXPECT_TRUE(window.Contains({corners[0].x, corners[0].y}) && window.Contains({corners[2].x, corners[2].y}))
                << where << ": " << corners[0].x << " " << corners[0].y << " " << corners[2].x << " " << corners[2].y;
            EXPECT_GT(corners[2].y - corners[0].y, 50) << where;
        }
        view->Destroy();
    }
}

TEST_F(LayoutTest, AnUnchangedInterfaceCostsNothing) {
    SceneObject* test = Build(R"(
Test: Screen("Settings", production)
  List
    Card
      SwitchRow("Scientific numbers")
      Bar(0.5)
    GoButton("Build")
)");
    for (int i = 0; i < 30; ++i) RunFrame();
    const int arranged = Layout::ArrangedCount(), painted = Interface::PaintedCount();
    EXPECT_LE(CountAllocations([] {
                  for (int i = 0; i < 10; ++i) Interface::Update();
              }),
              0);
    EXPECT_EQ(Layout::ArrangedCount(), arranged);
    EXPECT_EQ(Interface::PaintedCount(), painted);

    // One text changes: it alone is painted.
    test->GetInChildren<Label>()->SetColor(Color{});
    Interface::Update();
    EXPECT_EQ(Interface::PaintedCount(), painted + 1);
}

}  // namespace
}  // namespace engine
