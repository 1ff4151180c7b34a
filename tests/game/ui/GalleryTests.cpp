#include <cstdlib>
#include <filesystem>

#include "engine/render/Renderer.h"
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
    Build(R"(
Test: Screen("Controls", build)
  List
    Row gap=12
      TileSheetPicture(Forest_Hunter)
      TileSheetPicture(Grassland_Bakery)
      TileSheetPicture(Water)
      TileSheetPicture(Mountain_VolcanoOutpost)
      Text("A <sprite name=Forest_Hunter> hunter")
    Row gap=12 even
      GoButton("Build", plus)
      GoButton("Build", plus) interactable=off
      NextButton("Max") interactable=off
      InfoButton("Rest", up) interactable=off
    Row gap=12 even
      ConfirmButton("Buy all levels", sign=up)
      asks: ConfirmButton("Buy all levels")
TileSheetPicture(name): Picture($name) w=112 h=134
)");
    Wait(0.2f);
    Save("controls");
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace game
