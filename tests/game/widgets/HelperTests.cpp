#include "engine/device/OpenLink.h"
#include "engine/render/Camera.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Picture.h"
#include "game/widgets/DisableOtherIfOneToggleActive.h"
#include "game/widgets/FloatingTextMessageController.h"
#include "game/widgets/RectExt.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/SpeedupLaserEffect.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using namespace engine;
using testing::ElementsAre;

class HelperTests : public InterfaceFixture {
protected:
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
    /// Which objects directly below are active.
    static std::vector<bool> ActiveBelow(const SceneObject* object) {
        std::vector<bool> active;
        for (int i = 0; i < object->ChildCount(); ++i) active.push_back(object->Child(i)->IsActiveSelf());
        return active;
    }
    ~HelperTests() override { EXPECT_THAT(errors, ElementsAre()); }
};

TEST_F(HelperTests, TextsFloatOverTheWorldAndReturn) {
    SceneObject* eye = SceneObject::Create("Eye");
    eye->Add<Camera>();
    SceneObject* test = Build(R"(
Test: Area fill + FloatingTextMessageController
  text: Label at=center w=400 h=60
)");
    auto* texts = test->Get<FloatingTextMessageController>();
    const float up = std::tan(eye->Get<Camera>()->FieldOfView() / 2 * std::numbers::pi_v<float> / 180);
    const Vector3 place = texts->GetPos({0, up, 2});  // half of the way from the middle to the upper edge
    EXPECT_NEAR(place.x, 0, 0.01f);
    EXPECT_NEAR(place.y, 320, 0.01f);
    EXPECT_NEAR(place.z, 2, 0.01f);

    for (int i = 0; i < 10; ++i) texts->ShowMessage({0, up, 2}, {1, 0, 0, 1}, "+5");
    texts->ShowStationaryMessage({}, {}, "Storage Full");
    const auto floating = [&] { return std::ranges::count(ActiveBelow(test), true); };
    EXPECT_EQ(floating(), 11);
    Wait(0.7f);
    auto* label = test->Child(1)->Get<Label>();
    EXPECT_EQ(label->Text(), "+5");
    EXPECT_GT(label->Transform().AnchoredPosition().y, 340);
    EXPECT_LT(label->Alpha(), 1);
    Wait(0.4f);
    EXPECT_EQ(floating(), 0);

    // A text that is used again starts anew, and the pool does not grow.
    const int copies = test->ChildCount();
    texts->ShowMessage({}, {}, "+6");
    Wait(0.45f);
    EXPECT_EQ(floating(), 1);
    EXPECT_EQ(test->ChildCount(), copies);
    test->SetActive(false);
    texts->ShowMessage({}, {}, "unseen");
    EXPECT_EQ(floating(), 1);
}

TEST_F(HelperTests, SparksFlyFromTheInterfaceIntoTheWorld) {
    SceneObject* eye = SceneObject::Create("Eye");
    eye->Add<Camera>();
    eye->SetPosition({0, 10, 0});
    SceneObject* test = Build(R"(
Test: Object + SpeedupLaserEffect
  sparks: Object scale=2 + Particles
)");
    RunFrame();
    ASSERT_EQ(test->ChildCount(), 4);
    auto* effect = test->Get<SpeedupLaserEffect>();
    const auto flying = [&] {
        int count = 0;
        for (int i = 0; i < 4; ++i) count += test->Child(i)->Get<Particles>()->IsPlaying();
        return count;
    };
    effect->LaserStartPoint = canvas->Get<RectTransform>();
    for (const int expected : {1, 2, 3, 4, 4}) {
        effect->Go({1, 0, 2});
        EXPECT_EQ(flying(), expected);
    }
    Wait(0.5f);
    EXPECT_EQ(flying(), 0);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR((test->Child(i)->Position() - Vector3{1, 0, 1.45f}).Length(), 0, 1e-4f);
}

TEST_F(HelperTests, AScrollViewCentresAnItem) {
    std::string rows = "Test: Column w=400 h=500\n  list: List\n";
    for (int i = 0; i < 20; ++i) rows += "    row" + std::to_string(i) + ": Area h=100\n";
    SceneObject* test = Build(rows);
    auto* view = Find<ScrollView>(test, "list");
    auto* row = Find<RectTransform>(test, "list/content/row10");
    EXPECT_EQ(ScrollViewExt::CountCornersVisibleFrom(*row, view->Transform()), 0);

    ScrollViewExt::CenterOnItem(*view, *row, 0.25f);
    Wait(0.3f);
    const auto middle = ScrollViewExt::GetWidgetWorldPoint(*row),
               wanted = ScrollViewExt::GetWidgetWorldPoint(view->Transform());
    EXPECT_NEAR(middle.y, wanted.y, 0.1f);
    EXPECT_TRUE(ScrollViewExt::IsChildFullyVisible(*view, *row));
    EXPECT_FALSE(ScrollViewExt::IsChildFullyVisible(*view, view->Transform()))
        << "the upper and right edges are outside";

    row->Object().SetLocalScale({0.9f, 0.9f, 1});  // it was just pressed
    ScrollViewExt::ShowUpperEnd(*view, *row, 0);
    row->Object().SetLocalScale({1, 1, 1});
    EXPECT_NEAR(row->WorldCorners()[2].y, view->Transform().WorldCorners()[2].y, 0.1f);

    ScrollViewExt::CenterOnItem(*view, *Find<RectTransform>(test, "list/content/row19"), 0);
    EXPECT_NEAR(view->VerticalPosition(), 0, 0.001f);

    // Nothing to scroll: equal or smaller content stays where it is.
    for (int i = 2; i < 20; ++i) test->Find("list/content/row" + std::to_string(i))->Destroy();
    RunFrame();
    ScrollViewExt::CenterOnItem(*view, *Find<RectTransform>(test, "list/content/row1"), 0);
    EXPECT_EQ(view->VerticalPosition(), 1);
}

TEST_F(HelperTests, ASectionUnfoldsWithItsToggle) {
    SceneObject* test = Build(R"(
Test: Column w=400 align=top + ExpandOnToggle(0.4)
  toggle: SwitchRow("More")
  section: Column h=0 + Mask
    content: Column + CanvasGroup
      a: Area h=100
      b: Area h=60
)");
    auto* toggle = Find<Toggle>(test, "toggle");
    auto* section = Find<RectTransform>(test, "section");
    EXPECT_EQ(section->Height(), 0);
    toggle->SetOn(true);
    Wait(0.25f);
    EXPECT_GT(section->Height(), 20);
    EXPECT_LT(section->Height(), 155);
    Wait(0.3f);
    EXPECT_EQ(section->Height(), 160);
    Find<RectTransform>(test, "section/content/a")->Object().SetActive(false);
    RunFrame();
    EXPECT_EQ(section->Height(), 60) << "once open, the content decides";

    toggle->SetOn(false);
    Wait(0.1f);
    EXPECT_TRUE(test->Find("section/content")->IsActive());
    toggle->SetOn(true);  // before it has closed
    Wait(0.6f);
    EXPECT_EQ(section->Height(), 60);
    toggle->SetOn(false);
    Wait(0.25f);
    EXPECT_FALSE(test->Find("section/content")->IsActive());
    EXPECT_EQ(section->Height(), 0);
}

TEST_F(HelperTests, OneToggleHidesThePanelsOfTheOthers) {
    SceneObject* test = Build(R"(
Test: Column + DisableOtherIfOneToggleActive(1)
  a: Area
    toggle: Switch
  b: Area
    toggle: Switch
  c: Area
    toggle: Switch
)");
    auto* row = test->Get<DisableOtherIfOneToggleActive>();
    std::vector<Toggle*> toggles;
    for (int i = 0; i < 3; ++i) row->Add(*toggles.emplace_back(test->Child(i)->Child(0)->Get<Toggle>()));
    toggles[1]->SetOn(true);
    EXPECT_THAT(ActiveBelow(test), ElementsAre(false, true, false));
    toggles[0]->Object().Destroy();
    toggles[1]->SetOn(false);
    EXPECT_THAT(ActiveBelow(test), ElementsAre(false, true, true)) << "a destroyed toggle is no longer known";
}

TEST_F(HelperTests, PicturesAndObjectsTakeTurns) {
    SceneObject* test = Build(R"(
Test: Area
  three: Area + CycleThroughSceneObjects(2)
    a: Area
    b: Area
    c: Area
  none: Area + CycleThroughSceneObjects
  book: Picture + ImageAnimator("Food, , Wood", every=0.5, after=1)
  any: Picture + RandomImage("Food,Wood")
  empty: Picture + RandomImage
  flash: Text("New") + FlashOnEnable
  tidy: Area + DisableOnEnable("a, b") + ActivateOnStart(b)
    a: Area
    b: Area
)");
    EXPECT_THAT(ActiveBelow(test->Find("tidy")), ElementsAre(false, true));
    const SceneObject* three = test->Find("three");
    EXPECT_THAT(ActiveBelow(three), ElementsAre(false, true, false));
    Wait(2);
    EXPECT_THAT(ActiveBelow(three), ElementsAre(false, false, true));
    Wait(2);
    EXPECT_THAT(ActiveBelow(three), ElementsAre(true, false, false));

    EXPECT_THAT(Find<Picture>(test, "any")->Sprite(), testing::AnyOf("Food", "Wood"));
    auto* book = Find<Picture>(test, "book");
    book->Object().SetActive(false);
    book->Object().SetActive(true);
    EXPECT_FALSE(book->IsEnabled());
    std::vector<std::string> shown;
    Wait(1.1f);
    for (int i = 0; i < 3; ++i) {
        Wait(0.5f);
        shown.push_back(book->IsEnabled() ? book->Sprite() : "hidden");
    }
    EXPECT_THAT(shown, testing::UnorderedElementsAre("Food", "hidden", "Wood"));
    auto* flash = Find<Label>(test, "flash");
    EXPECT_EQ(flash->Object().LocalScale(), (Vector3{1, 1, 1}));
    for (const bool isActive : {false, true, false, true}) {  // again before it has ended
        flash->Object().SetActive(isActive);
        Wait(0.05f);
    }
    Wait(1);
    EXPECT_FALSE(flash->OwnColor());
}

TEST(OpenLinkTests, OnlyWebAndMailAddressesAreFollowed) {
    for (const char* address :
         {"https://example.org/a?b=c#d", "HTTP://example.org", "mailto:a@example.org?subject=Hi%20there"})
        EXPECT_TRUE(IsSafeLink(address)) << address;
    for (const char* address :
         {"", "https://", "file:///etc/passwd", "javascript:alert(1)", "-x https://example.org",
          "https://example.org/\nx", "https://example.org/a b", "ftp://example.org", " https://example.org"})
        EXPECT_FALSE(IsSafeLink(address)) << address;
}

TEST_F(HelperTests, AnchorsAndPivotsFollowTheirNames) {
    SceneObject* test = Build("Test: Area\n  a: Area at=center w=100 h=50\n");
    auto* rect = Find<RectTransform>(test, "a");
    RectExt::SetAnchor(*rect, AnchorPresets::HorStretchTop, 3, -4);
    EXPECT_EQ(rect->AnchorMin(), (Vector2{0, 1}));
    EXPECT_EQ(rect->AnchorMax(), (Vector2{1, 1}));
    EXPECT_EQ(rect->AnchoredPosition(), (Vector2{3, -4}));
    RectExt::SetAnchor(*rect, AnchorPresets::BottomStretch);
    EXPECT_EQ(rect->AnchorMin(), (Vector2{0, 1}));
    RectExt::SetPivot(*rect, PivotPresets::MiddleRight);
    EXPECT_EQ(rect->Pivot(), (Vector2{1, 0.5f}));
    EXPECT_EQ(RectExt::FindTopmostCanvas(*rect), canvas->Get<RectTransform>());
}

}  // namespace
}  // namespace game
