#include "engine/paint/Atlas.h"
#include "engine/render/Camera.h"
#include "engine/ui/Animator.h"
#include "engine/ui/Box.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

class CanvasTest : public InterfaceFixture {
protected:
    static std::string NameAt(Vector2 pixel) {
        const CanvasPart* part = Interface::Hit(pixel);
        return part ? part->Object().Name() : "";
    }
    /// The colour of the last box that covers the middle of the screen.
    static uint32_t TopColor() {
        uint32_t color = 0;
        const auto vertices = Interface::Batch(Canvas::Space::Screen).Vertices();
        for (size_t i = 0; i < vertices.size(); i += 4)
            if (vertices[i].halfSize.x > 0) color = vertices[i].color;
        return color;
    }
};

TEST_F(CanvasTest, ItsUnitsFitTheScreenAsTheMatchSays) {
    auto* screen = canvas->Get<Canvas>();
    screen->SetReferenceSize({720, 1280});
    const struct {
        int width, height;
        float match, scale;
    } kCases[] = {
        {720, 1280, 0, 1}, {1440, 1280, 0, 2}, {1440, 1280, 1, 1}, {1440, 640, 0.5f, 1}, {360, 640, 0.3f, 0.5f}};
    for (const auto& one : kCases) {
        Window::Main().Resize(one.width, one.height);
        screen->SetMatch(one.match);
        RunFrame();
        EXPECT_FLOAT_EQ(screen->Scale(), one.scale) << one.width << " x " << one.height;
        EXPECT_FLOAT_EQ(screen->Transform().Width(), static_cast<float>(one.width) / one.scale);
        const auto corners = screen->Transform().WorldCorners();
        EXPECT_NEAR(corners[0].x, 0, 0.01);
        EXPECT_NEAR(corners[2].y, static_cast<float>(one.height), 0.01);
    }
}

TEST_F(CanvasTest, TextsTakeTheColoursOfTheirBoxAlsoWhileThingsComeAndGo) {
    SceneObject* test = Build(R"(
Test: Area w=200 h=200 + Box(go)
  other: Area w=10 h=10 off
  text: Label(Text)
)");
    const auto textColor = [] { return Interface::Batch(Canvas::Space::Screen).Vertices().back().color; };
    const uint32_t before = textColor();
    test->Find("other")->SetActive(true);
    test->Get<Box>()->SetVariant("disabled");
    RunFrame();
    EXPECT_NE(textColor(), before);
}

TEST_F(CanvasTest, TextsFadeWithTheirOutlinesAndShadows) {
    SceneObject* test = Build("Test: Label(Text) outline=6 shadow\n");
    test->Get<Label>()->SetAlpha(0);
    RunFrame();
    for (const PaintVertex& vertex : Interface::Batch(Canvas::Space::Screen).Vertices()) EXPECT_EQ(vertex.color, 0u);
}

/// Also one that is enabled before the canvas around it.
TEST_F(CanvasTest, OneInsideAnotherIsScaledWithIt) {
    Window::Main().Resize(360, 640);
    Template::Read("test.ui", R"(
Test: Area + Canvas
  inner: Area + Canvas order=5
)");
    const SceneObject* test = Template::Instantiate("Test");
    RunFrame();
    EXPECT_NEAR(test->Find("inner")->Get<RectTransform>()->WorldCorners()[2].x, 360, 0.01);
}

TEST_F(CanvasTest, AnOwnSortingOrderLiftsAPartOverItsNeighbours) {
    SceneObject* test = Build(R"(
Test: Area
  lifted: Area w=100 h=100 + Box(card) + Canvas order=5
  later: Area w=200 h=200 + Box(go)
)");
    EXPECT_EQ(NameAt({360, 640}), "lifted");
    EXPECT_EQ(NameAt({300, 640}), "later");
    test->Find("lifted")->Get<Canvas>()->SetSortingOrder({});
    RunFrame();
    EXPECT_EQ(NameAt({360, 640}), "later");
}

/// It is asked as soon as it is there, before its next update.
TEST_F(CanvasTest, OneThatWasOffHoldsNothingThatHasGone) {
    SceneObject* menu = Build("Test: Area + Canvas order=5\n  row: Area w=100 h=100 + Box(go)\n");
    EXPECT_EQ(NameAt({360, 640}), "row");
    menu->Find("row")->Destroy();
    menu->SetActive(false);
    RunFrame();
    menu->SetActive(true);
    EXPECT_EQ(NameAt({360, 640}), "");
}

TEST_F(CanvasTest, NothingIsLeftOfWhatWentFromACanvasInsideIt) {
    SceneObject* inner = Build("Test: Area + Canvas\n  row: Area w=100 h=100 + Box(go)\n");
    EXPECT_EQ(NameAt({360, 640}), "row");
    inner->Find("row")->Destroy();
    RunFrame();
    EXPECT_EQ(NameAt({360, 640}), "");
}

TEST_F(CanvasTest, GroupsMultiplyUnlessOneIgnoresItsParents) {
    SceneObject* test = Build(R"(
Test: Area + CanvasGroup alpha=0.5 interactable=off
  group: Area + CanvasGroup alpha=0.5
    box: Area w=100 h=100 + Box(paper) touch=off + Button
)");
    const auto alpha = [] { return TopColor() >> 24; };
    EXPECT_EQ(alpha(), 64u);
    auto* group = Find<CanvasGroup>(test, "group");
    auto* button = Find<Button>(test, "group/box");
    EXPECT_FALSE(button->IsInteractable());
    group->SetIgnoresParents(true);
    RunFrame();
    EXPECT_EQ(alpha(), 128u);
    EXPECT_TRUE(button->IsInteractable());
    group->SetAlpha(0);
    RunFrame();
    EXPECT_EQ(Interface::Batch(Canvas::Space::Screen).Vertices().size(), 0u);
}

/// Together they do not fit into the atlas.
TEST_F(CanvasTest, PicturesAreSharpAgainOnceACrowdHasGone) {
    std::string crowd = "Test: Area\n  one: Icon(crowd0, 400)\n  crowd: Area\n";
    for (int i = 0; i < 60; ++i) {
        const std::string name = "crowd" + std::to_string(i);
        Interface::Atlas().AddPicture(name, {400, 400, std::vector<uint32_t>(400 * 400, ~0u)});
        crowd += "    Icon(" + name + ", 400)\n";
    }
    const auto detail = [] {
        const auto vertices = Interface::Batch(Canvas::Space::Screen).Vertices();
        return std::abs(vertices[2].texture.x - vertices[0].texture.x);
    };
    SceneObject* test = Build(crowd);
    EXPECT_LT(detail(), 390);
    test->Find("crowd")->SetActive(false);
    RunFrame();
    RunFrame();
    EXPECT_NEAR(detail(), 400, 2);
}

TEST_F(CanvasTest, ACanvasInTheWorldIsDrawnAndTouchedWhereItStands) {
    SceneObject* eye = SceneObject::Create("Camera");
    eye->SetPosition({0, 0, -10});
    eye->Add<Camera>();
    Template::Read("test.ui", R"(
Test: Object position=1,0,0
  sign: Area w=100 h=100 scale=0.01 + Canvas(world) + Box(price) + Button
)");
    SceneObject* test = Template::Instantiate("Test");
    RunFrame();
    const Vector3 pixel = Camera::Main()->WorldToScreen({1, 0, 0});
    EXPECT_EQ(NameAt({pixel.x, pixel.y}), "sign");
    const auto place = EventSystem::Main().ScreenPlaceOf(*test->Find("sign"));
    EXPECT_NEAR(place->x, pixel.x, 0.01);
    EXPECT_EQ(NameAt({360, 640}), "");

    const auto before = Interface::Batch(Canvas::Space::World).Vertices()[0].position;
    test->SetPosition({0, 2, 0});
    RunFrame();
    const auto after = Interface::Batch(Canvas::Space::World).Vertices()[0].position;
    EXPECT_NEAR(after.x - before.x, -1, 0.001);
    EXPECT_NEAR(after.y - before.y, 2, 0.001);
}

TEST_F(CanvasTest, ASafeAreaLeavesOutWhatIsCovered) {
    SceneObject* test = Build("Test: Area + SafeArea\n");
    Interface::SetScreen({720, 1280}, {0, 60, 0, 40});
    RunFrame();
    EXPECT_EQ(test->Get<RectTransform>()->Size(), (Vector2{720, 1180}));
    EXPECT_EQ(test->Get<RectTransform>()->WorldCorners()[0].y, 40);
    Interface::SetScreen({720, 1280});
}

TEST_F(CanvasTest, AnAnimatorMovesAroundTheObjectsPlace) {
    SceneObject* test = Build(R"(
animation Hop:
  y: 0=0 0.1=30 0.2=0
  scale: 0=1 0.1=2 0.2=1
Test: Area w=10 h=10 + Animator
)");
    auto* animator = test->Get<Animator>();
    auto* rect = test->Get<RectTransform>();
    animator->SetTrigger("Hop");
    for (int i = 0; i < 6; ++i) RunFrame();
    EXPECT_NEAR(rect->AnchoredPosition().y, 30, 0.1);
    EXPECT_NEAR(test->LocalScale().x, 2, 0.01);
    rect->SetAnchoredPosition({5, 5});  // what moves the object meanwhile counts
    for (int i = 0; i < 12; ++i) RunFrame();
    EXPECT_EQ(rect->AnchoredPosition(), (Vector2{5, 5}));
    EXPECT_NEAR(test->LocalScale().x, 1, 1e-5);

    animator->SetTrigger("Hop");
    animator->ResetTrigger("Hop");
    RunFrame();
    EXPECT_FALSE(animator->IsPlaying("Hop"));
    animator->SetBool("Hop", true);
    for (int i = 0; i < 40; ++i) RunFrame();
    EXPECT_TRUE(animator->IsPlaying("Hop"));
    animator->SetBool("Hop", false);
    EXPECT_EQ(rect->AnchoredPosition(), (Vector2{5, 5}));
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace engine
