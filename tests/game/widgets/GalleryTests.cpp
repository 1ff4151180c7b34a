#include <cstdlib>
#include <filesystem>

#include "engine/render/Renderer.h"
#include "engine/ui/Selectable.h"
#include "game/widgets/ButtonBehaviours.h"
#include "game/widgets/ProgressBarWithPreview.h"
#include "game/widgets/StatOldNewElement.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using namespace engine;

class ControlsGallery : public InterfaceFixture {
protected:
    /// With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
    static void Save(const std::string& name) {
        const char* folder = std::getenv("WAINWRIGHT_PICTURES");
        if (folder) SavePng(Renderer::TakePicture(), std::filesystem::path(folder) / (name + ".png"));
    }
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
};

TEST_F(ControlsGallery, ButtonsAndBars) {
    SceneObject* test = Build(R"(
Test: Screen("Controls", build)
  List
    Row gap=12
      Picture(Forest_Hunter) w=112 h=134
      Picture(Mountain_VolcanoOutpost) w=112 h=134
      Picture(Water) w=112 h=134
      Text("A hunter <sprite name=Forest_Hunter> in the forest")
    Row gap=12 even
      GoButton("Build", plus)
      GoButton("Build", plus) interactable=off
      InfoButton("Rest", up) interactable=off
      happy: HappyButton("Free", chest)
    Row gap=12 even
      ConfirmButton("Buy all levels", sign=up)
      asks: ConfirmButton("Buy all levels", "Really all?")
    Card
      gains: PreviewBar
      gained: PreviewBar
      loses: PreviewBar
      StatOldNewElement
)");
    std::vector<ProgressBarWithPreview*> bars;
    test->GetInChildren<HappyButton>()->SetHappy(true);
    test->ForEachInChildren<ProgressBarWithPreview>([&](auto& bar) { bars.push_back(&bar); });
    bars[1]->SetData(0.4f);
    bars[2]->SetDataAnimatePreview(0.8f, 0.8f);
    Wait(2);
    bars[0]->SetData(0.6f);
    bars[1]->SetData(0.7f);
    bars[2]->SetData(0.3f);
    test->GetInChildren<StatOldNewElement>()->SetData(12, 15, "Carts", true);
    test->ForEachInChildren<Button>([&](Button& one) {
        if (one.Object().Name() == "asks") one.OnSubmit();
    });
    Wait(0.6f);
    Save("controls");
    EXPECT_THAT(errors, testing::ElementsAre());
}

/// A sheet rises while the one before sinks; a pop-up darkens the map.
TEST_F(ControlsGallery, ViewsComeAndGo) {
    SceneObject* test = Build(R"(
Test: Area + UiController
  UpgradeView: TileSheet("Bakery", Grassland_Bakery, food, "Level 21") + UiViewBehaviour
    Card
      Heading("12.4/s")
      Bar(0.6)
    Row gap=12 even
      GoButton("x1")
      NextButton("x10")
      NextButton("Max")
  DestroyBuildingView: Sheet("Destroy?", bin, bandits) + UiViewBehaviour
    Text("Remove the building, or the land with it?")
    DangerButton("Building")
    DangerButton("Land And Building")
  DailyRewardView: PopupView("Daily rewards", chest) + UiViewBehaviour
    Text("Come back each day.")
    Foot
      MainButton("Collect")
)");
    auto* ui = test->Get<UiController>();
    int step = 0;
    const auto show = [&](UiViewBehaviour* view) {
        if (view) ui->ShowView(view);
        if (!view) ui->HideCurrent();
        Wait(0.1f);
        Save("view" + std::to_string(step++));
        Wait(0.3f);
        Save("view" + std::to_string(step++));
    };
    for (UiViewBehaviour* view : {ui->UpgradeView.Get(), ui->DestroyBuildingView.Get(), ui->DailyRewardView.Get()}) {
        show(view);
    }
    show(nullptr);
    Window::Main().Resize(1280, 720);
    show(ui->UpgradeView);
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace game
