#include "engine/Application.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Template.h"
#include "game/ui/UiController.h"

namespace {

/// The scenes are templates; the game begins with the first one.
void Start() {
    for (const char* scene : {"Loader", "Scene3D"}) {
        engine::Scenes::Register(scene,
                                 [scene](engine::SceneObject& root) { engine::Template::Instantiate(scene, &root); });
    }
    engine::Scenes::Load(0);
}

bool Show(std::string_view view) {
    game::UiController* ui = game::UiController::Instance();
    return ui && ui->ShowByName(view);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return engine::Application::Run(argumentCount, arguments,
                                    {
                                        .name = "wainwright",
                                        .title = "Wainwright",
                                        .about = "Wainwright: an idle economy on a map of hexagons.",
                                        .start = Start,
                                        .show = Show,
                                    });
}
