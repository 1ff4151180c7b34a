#include "game/widgets/PanelCamDistanceFader.h"
#include "game/widgets/ProgressBarWithPreview.h"
#include "game/widgets/SceneObjectLender.h"
#include "game/widgets/SegmentedSliderWithPreview.h"
#include "game/widgets/SizeFitters.h"
#include "game/widgets/StatOldNewElement.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using namespace engine;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

class BarTests : public InterfaceFixture {
protected:
    ~BarTests() override { EXPECT_THAT(errors, ElementsAre()); }
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
};

TEST_F(BarTests, ABarShowsWhereItGoesAndThenGrows) {
    SceneObject* test = Build("Test: PreviewBar w=400\n");
    auto* bar = test->Get<ProgressBarWithPreview>();
    const auto* basic = Find<ScrollBar>(test, "basic");
    const auto* preview = Find<ScrollBar>(test, "preview");

    bar->SetData(0.5f);
    Wait(0.2f);
    EXPECT_EQ(preview->Size(), 0.5f);
    EXPECT_EQ(basic->Size(), 0);
    bar->SetData(0.6f);  // does not begin the wait anew
    Wait(0.3f);
    EXPECT_GT(basic->Size(), 0);
    Wait(1.5f);
    EXPECT_NEAR(basic->Size(), 0.6f, 1e-5f);

    bar->SetData(0.3f);
    Wait(0.1f);
    EXPECT_EQ(preview->Size(), 0.3f);
    EXPECT_LT(basic->Size(), 0.6f);
    EXPECT_GT(basic->Size(), 0.3f);
    bar->SetDataAnimatePreview(0.2f, 0.9f);
    Wait(1);
    EXPECT_EQ(basic->Size(), 0.2f);
    EXPECT_EQ(preview->Size(), 0.9f);
    bar->Reset();
    EXPECT_EQ(basic->Size() + preview->Size(), 0);
}

TEST_F(BarTests, AValueFillsOneSegmentAfterAnother) {
    std::string text = "Test: Area + SegmentedSliderWithPreview\n  segments: Column\n";
    for (int i = 0; i < 4; ++i) {
        text +=
            "    Column + SegmentedSliderWithPreviewSegment\n"
            "      main: SlideBar\n      preview: SlideBar\n      icon: Icon(land)\n";
    }
    SceneObject* test = Build(text);
    auto* slider = test->Get<SegmentedSliderWithPreview>();
    SceneObject* segments = test->Find("segments");
    const auto values = [&](const char* part) {
        std::vector<float> all;
        for (int i = 0; i < 4; ++i) all.push_back(Find<Slider>(segments->Child(i), part)->Value());
        return all;
    };
    const auto are = [](const std::vector<float>& wanted) { return Pointwise(FloatNear(1e-4f), wanted); };

    slider->SetProgress(0.6f, false);
    EXPECT_THAT(values("main"), are({1, 1, 0.4f, 0}));
    segments->Child(1)->SetActive(false);
    slider->SetProgress(0.5f, false);
    EXPECT_THAT(values("main"), are({1, 1, 0.5f, 0})) << "three segments share the value";

    slider->SetProgress(1, true);
    Wait(1);
    EXPECT_THAT(values("preview"), are({1, 1, 1, 1}));
    EXPECT_GT(values("main")[2], 0.9f);
    EXPECT_LT(values("main")[3], 0.9f);
}

TEST_F(BarTests, SizesAreCappedAndCopied) {
    SceneObject* test = Build(R"(
Test: Area
  capped: Row at=left + SizeFitterMaxHorz
    wide: Area w=700 h=20
  group: Column w=720
    stretched: Row + SizeFitterMaxHorz
      wide: Area w=700 h=20
  high: Row at=bottom + GetPreferredHeightFromChild
    inner: Area
      source: Area w=10 h=123
)");
    const auto width = [&] { return Find<RectTransform>(test, "capped")->Width(); };
    Wait(0.1f);
    for (int i = 0; i < 5; ++i, RunFrame()) {
        EXPECT_EQ(width(), 576) << "0.8 of 720";
        EXPECT_EQ(Find<RectTransform>(test, "group/stretched")->Width(), 576);
    }
    EXPECT_EQ(Find<RectTransform>(test, "high")->Height(), 123);

    canvas->Get<Canvas>()->SetMatch(1);
    Window::Main().Resize(1000, 1280);
    Wait(0.1f);
    EXPECT_EQ(width(), 700);
    Find<LayoutElement>(test, "capped/wide")->SetPreferredWidth(900);
    Wait(0.1f);
    EXPECT_EQ(width(), 800);
    Find<LayoutElement>(test, "high/inner/source")->Object().Get<RectTransform>()->SetHeight(50);
    Wait(0.1f);
    EXPECT_EQ(Find<RectTransform>(test, "high")->Height(), 50);
}

TEST_F(BarTests, FittersShareTheWidthOfTheWidest) {
    SceneObject* test = Build(R"(
Test: Area w=600 h=200 + SharedSizeFitterGroup most=300
  first: Row at=top + SharedSizeFitter
    inner: Area w=100 h=20
  second: Row at=bottom + SharedSizeFitter
    inner: Area w=150 h=20
)");
    const auto widths = [&] {
        Wait(0.1f);
        return std::vector{Find<RectTransform>(test, "first")->Width(), Find<RectTransform>(test, "second")->Width()};
    };
    const auto need = [&](const char* part, float width) { Find<LayoutElement>(test, part)->SetPreferredWidth(width); };
    EXPECT_THAT(widths(), ElementsAre(150, 150));
    need("first/inner", 200);
    EXPECT_THAT(widths(), ElementsAre(200, 200));
    need("first/inner", 50);
    EXPECT_THAT(widths(), ElementsAre(200, 200));
    test->Get<RectTransform>()->SetWidth(500);
    EXPECT_THAT(widths(), ElementsAre(150, 150)) << "measured anew";
    need("second/inner", 400);
    EXPECT_THAT(widths(), ElementsAre(300, 300));
}

TEST_F(BarTests, APanelFadesWithTheDistanceOfTheCamera) {
    SceneObject* pivot = SceneObject::Create("Pivot");
    pivot->Add<CameraPivot>();
    SceneObject* test = Build("Test: Object + CanvasGroup + PanelCamDistanceFader(10, 20)\n");
    for (const auto& [distance, alpha] : {std::pair(8.0f, 1.0f), {15, 0.5f}, {25, 0}, {12, 0.8f}}) {
        pivot->SetPosition(test->Position() + Vector3{distance, 0, 0});
        RunFrame();
        EXPECT_NEAR(test->Get<CanvasGroup>()->Alpha(), alpha, 1e-4f) << distance;
    }
}

TEST_F(BarTests, AViewBorrowsObjectsWhileItIsOpen) {
    SceneObject* test = Build(R"(
Test: Area
  home: Area
    a: Area
    b: Area
    c: Area
  view: Area off
    shelf: Area
      d: Area
)");
    SceneObject *home = test->Find("home"), *shelf = test->Find("view/shelf"), *view = test->Find("view");
    auto* lender = view->Add<SceneObjectLender>();
    lender->originalParent = home;
    lender->targetParent = shelf;
    lender->lendedObjects = {home->Child(0), home->Child(2)};
    const auto names = [](const SceneObject* parent) {
        std::string all;
        for (int i = 0; i < parent->ChildCount(); ++i)
            all += parent->Child(i)->Name() + (parent->Child(i)->IsActive() ? "" : "-");
        return all;
    };
    view->SetActive(true);
    EXPECT_EQ(names(home) + " " + names(shelf), "b acd");
    view->SetActive(false);
    EXPECT_EQ(names(home) + " " + names(shelf), "acb d-");
}

TEST_F(BarTests, ARowShowsAnOldAndANewValue) {
    SceneObject* test = Build("Test: Area\n  row: StatOldNewElement\n");
    auto* row = Find<StatOldNewElement>(test, "row");
    const auto texts = [&] {
        return Find<Label>(test, "row/old")->Text() + " " + Find<Label>(test, "row/new")->Text();
    };
    row->SetData(1200, 12345, "Carts", true);
    EXPECT_EQ(texts(), "1200 12345");
    row->SetData(1200, 12345, "Output", false);
    EXPECT_EQ(texts(), "1.20e3 1.23e4");
}

}  // namespace
}  // namespace game
