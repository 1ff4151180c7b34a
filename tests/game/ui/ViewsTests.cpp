#include <cstdlib>
#include <filesystem>

#include "engine/render/Renderer.h"
#include "engine/storage/Files.h"
#include "game/app/GameController.h"
#include "game/ui/UiViewBehaviour.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/engine/ui/Misplaced.h"

namespace game {
namespace {

using namespace engine;

struct Size {
    int width, height;
};
constexpr Size kSizes[] = {{720, 1280}, {1280, 720}, {540, 1200}};

/// Views as their templates show them, in windows of all shapes.
class Views : public InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        Template::Read("test.ui", Files::Read("tests/game/ui/panels.ui").value());
        interface = Template::Instantiate("Window");
    }
    /// With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
    void ExpectSound(const std::string& name) {
        const char* folder = std::getenv("WAINWRIGHT_PICTURES");
        SceneObject* view = Template::Instantiate(name, interface);
        view->SetActive(true);
        for (const auto& [width, height] : kSizes) {
            Window::Main().Resize(width, height);
            for (int i = 0; i < 4; ++i) RunFrame();
            EXPECT_THAT(Misplaced(*view), testing::ElementsAre()) << name << " at " << width << "x" << height;
            const std::string file = name + "-" + std::to_string(width) + ".png";
            if (folder) SavePng(Renderer::TakePicture(), std::filesystem::path(folder) / file);
        }
        view->Destroy();
    }

    SceneObject* interface = nullptr;
};

TEST_F(Views, KeepTheirButtonsInTheWindowAndTheirTextsInTheirBoxes) {
    SceneObject::Create("Game")->Add<GameController>();
    for (const std::string& name : Template::Names()) {
        if (name == "Loader" || name == "Scene3D" || name == "Interface") continue;  // no views
        SceneObject* built = Template::Instantiate(name, canvas);
        const bool isView = built->Get<UiViewBehaviour>();
        built->DestroyNow();
        if (isView) ExpectSound(name);
    }
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace game
