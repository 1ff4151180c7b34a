#include "engine/ui/Entrance.h"
#include "engine/ui/SheetPlace.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

class EntranceTests : public InterfaceFixture {
protected:
    ~EntranceTests() override { EXPECT_THAT(errors, testing::ElementsAre()); }
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
    /// The upper edge of what is seen, in pixels.
    static float Top() {
        float top = 0;
        for (const PaintVertex& vertex : Interface::Batch(Canvas::Space::Screen).Vertices())
            top = std::max(top, vertex.position.y);
        return std::round(top);
    }
};

TEST_F(EntranceTests, ASheetRisesAndItsPictureSinks) {
    SceneObject* test = Build(R"(
Test: Area
  sheet: Column dock=bottom off + Box(line) + Entrance(rise)
    a: Button h=200
    b: Area h=100 off
)");
    SceneObject* sheet = test->Find("sheet");
    sheet->SetActive(true);
    sheet->Get<Entrance>()->Come();
    sheet->Find("b")->SetActive(true);  // filled after it has begun to come
    RunFrame();
    EXPECT_LT(Top(), 60);
    Wait(0.3f);
    EXPECT_NEAR(Top(), 300, 1);

    sheet->Get<Entrance>()->Leave();
    sheet->SetActive(false);
    RunFrame();
    EXPECT_GT(Top(), 250) << "its picture stays behind";
    EXPECT_FALSE(Interface::Hit({360, 100})) << "which cannot be touched";
    Wait(0.1f);
    EXPECT_GT(Top(), 0);
    EXPECT_LT(Top(), 300);
    Wait(0.1f);
    EXPECT_EQ(Top(), 0);
    EXPECT_EQ(test->ChildCount(), 1);

    // Switched off on its way, it is in its place the next time.
    sheet->SetActive(true);
    sheet->Get<Entrance>()->Come();
    Wait(0.1f);
    sheet->SetActive(false);
    sheet->SetActive(true);
    RunFrame();
    EXPECT_NEAR(Top(), 300, 1);
}

TEST_F(EntranceTests, ASheetStandsAtTheSideOfAWideWindow) {
    SceneObject* test = Build("Test: Area\n  sheet: Column dock=bottom + Box(line) + SheetPlace\n    Area h=200\n");
    const auto place = [&] {
        const auto corners = Find<RectTransform>(test, "sheet")->WorldCorners();
        return std::array{std::round(corners[0].x), std::round(corners[2].x), std::round(corners[2].y)};
    };
    EXPECT_EQ(place(), (std::array{0.0f, 720.0f, 200.0f}));
    canvas->Get<Canvas>()->SetMatch(1);
    canvas->Get<Canvas>()->SetReferenceSize({1280, 720});
    Window::Main().Resize(1280, 720);
    Wait(0.1f);
    EXPECT_EQ(place(), (std::array{824.0f, 1280.0f, 720.0f}));
    SheetPlace::SetSide(SheetPlace::Side::Left);
    Wait(0.1f);
    EXPECT_EQ(place(), (std::array{0.0f, 456.0f, 720.0f}));
    SheetPlace::SetSide(SheetPlace::Side::Right);
    Window::Main().Resize(720, 720);
    Wait(0.1f);
    EXPECT_EQ(place(), (std::array{0.0f, 720.0f, 200.0f}));
}

TEST_F(EntranceTests, TheFootOfAPopupStandsInThePopup) {
    const SceneObject* test = Build("Test: PopupView(\"Daily\")\n  text: Text(\"Come back\")\n  foot: Foot\n");
    const SceneObject* popup = test->Find("popup");
    EXPECT_EQ(test->Find("foot"), nullptr);
    EXPECT_TRUE(popup->Find("foot"));
    EXPECT_TRUE(popup->Find("body/content/text"));
}

}  // namespace
}  // namespace engine
