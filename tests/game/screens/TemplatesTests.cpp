#include "engine/scene/Scenes.h"
#include "game/app/GameController.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using Templates = engine::InterfaceFixture;

/// A field that finds nothing, an unknown class, attribute or picture is an error that names the template.
TEST_F(Templates, AllAreWhole) {
    engine::Template::Read("test.ui", "");  // what tests before this one have left
    engine::SceneObject::Create("Game")->Add<GameController>();
    for (const std::string& name : engine::Template::Names()) {
        const bool isScene = name == "Loader" || name == "Scene3D" || name == "Start";
        canvas->SetActive(!isScene);  // scenes are built, but do not begin
        engine::SceneObject* built = engine::Template::Instantiate(name, canvas);
        if (isScene) built->Destroy();
        canvas->SetActive(true);
    }
    engine::RunFrame();
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace game
