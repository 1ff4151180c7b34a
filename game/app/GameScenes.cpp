#include "game/app/GameScenes.h"

#include "engine/scene/Scenes.h"
#include "engine/ui/Template.h"

void game::GameScenes::Register() {
    for (const char* scene : {"Loader", "Scene3D", "Start", "PrivacyPolicy"}) {
        engine::Scenes::Register(scene,
                                 [scene](engine::SceneObject& root) { engine::Template::Instantiate(scene, &root); });
    }
}
