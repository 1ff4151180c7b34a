// What the interface costs while a kingdom works, beside the same frame without it.
#include <benchmark/benchmark.h>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Template.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"
#include "tests/game/World.h"

namespace game {
namespace {

/// One frame of the interface after each frame of the game; only the interface is counted.
void FrameOver(benchmark::State& state, const char* shown) {
    engine::Window::Main().Open({"Benchmark", 720, 1280, true});
    auto world = std::make_unique<World>();
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &world->contexts});
    Kingdom::Found(world->contexts, 60);
    world->Play(40, 0.1f);
    for (const GameEntity* cell : world->contexts.game->GetGroup(GameMatcher::ResourceConverter)->GetEntities())
        world->contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
    engine::Template::Instantiate("CameraRig");
    engine::SceneObject* canvas = engine::SceneObject::Create("Canvas");
    canvas->Add<engine::RectTransform>();
    canvas->Add<engine::Canvas>();
    if (*shown) {
        engine::SceneObject* view = engine::Template::Instantiate(shown, canvas);
        view->SetActive(true);
        if (auto* overview = view->Get<HasCategories>()) overview->ActivateCategory(ResourceType::Food);
        if (auto* screen = view->Get<UiViewBehaviour>()) screen->OnPreShow();
    }
    for (int i = 0; i < 60; ++i) engine::RunFrame();
    for (auto _ : state) {
        state.PauseTiming();
        world->PlayFrames(1);
        state.ResumeTiming();
        engine::RunFrame();
    }
    engine::Scenes::UnloadAll();
    Contexts::SetSharedInstance(nullptr);
}
BENCHMARK_CAPTURE(FrameOver, Nothing, "")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameOver, MainScreen, "MainScreen")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameOver, ProductionOverview, "ResourceProductionListView")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameOver, BuildingPanel, "UpgradeView")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
