// The largest map of the campaign with all its land discovered, as the player sees it, beside a frame with nothing in
// it.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Template.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"
#include "tests/game/World.h"

namespace game {
namespace {

constexpr int kLargestMap = 5;

/// A world with its views.
struct SeenWorld {
    SeenWorld() {
        engine::Window::Main().Open({"Benchmark", 720, 1280, true});
        engine::Template::Instantiate("Land");
        camera = engine::Template::Instantiate("CameraRig")->Find("Pivot");
        world = std::make_unique<World>(kLargestMap);
        for (GameEntity* cell : world->contexts.game->GetGroup(GameMatcher::Hidden)->GetEntities())
            cell->isHidden(false);
        for (int i = 0; i < FullSize(120); ++i) PlayFrame();
    }
    ~SeenWorld() {
        world.reset();
        engine::Scenes::UnloadAll();
    }
    void PlayFrame() const {
        world->PlayFrames(1);
        engine::RunFrame();
    }
    engine::SceneObject* camera = nullptr;
    std::unique_ptr<World> world;
};

void BareFrame(benchmark::State& state) {
    engine::Window::Main().Open({"Benchmark", 720, 1280, true});
    for (auto _ : state) engine::RunFrame();
    engine::Scenes::UnloadAll();
}
BENCHMARK(BareFrame)->Unit(benchmark::kMicrosecond);

void FrameOfTheMap(benchmark::State& state) {
    const SeenWorld seen;
    for (auto _ : state) seen.PlayFrame();
}
BENCHMARK(FrameOfTheMap)->Unit(benchmark::kMicrosecond);

/// From end to end, a tile in ten frames.
void FrameOfTheMapInAPan(benchmark::State& state) {
    const SeenWorld seen;
    float x = 0, way = 0.17f;
    for (auto _ : state) {
        if (std::abs(x + way) > 30) way = -way;
        seen.camera->SetLocalPosition({x += way, 0, 0});
        seen.PlayFrame();
    }
}
BENCHMARK(FrameOfTheMapInAPan)->Unit(benchmark::kMicrosecond);

/// All signs of a kingdom of 300 tiles that are in view from the greatest height, in a frame in which little changes.
/// Beside it stands the frame without a camera, which shows none.
void SignsOfAKingdom(benchmark::State& state) {
    const SeenWorld seen;
    Kingdom::Found(seen.world->contexts, FullSize(300));
    engine::SceneObject& camera = engine::Camera::Main()->Object();
    camera.SetPosition(camera.Position() * (20.0f / 14));
    for (int i = 0; i < FullSize(300); ++i) seen.PlayFrame();
    camera.SetActive(state.range(0) != 0);
    const auto prepare = [] { engine::Renderer::Prepares().Raise(); };
    for (auto _ : state) prepare();
}
BENCHMARK(SignsOfAKingdom)->ArgName("seen")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

/// A frame of a kingdom of 300 tiles behind a list, or with nothing over it.
void FrameBehind(benchmark::State& state, const char* name) {
    const SeenWorld seen;
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &seen.world->contexts});
    Kingdom::Found(seen.world->contexts, FullSize(300));
    Kingdom::GiveBelongings(seen.world->contexts);
    engine::Template::Read("bench.ui", "Bench: Area + Canvas + UiController\n  views: Area");
    auto* ui = engine::Template::Instantiate<UiController>("Bench");
    for (int i = 0; i < FullSize(300); ++i) seen.PlayFrame();
    if (*name && !ui->ShowByName(name)) state.SkipWithError("no such view");
    if (auto* overview = dynamic_cast<HasCategories*>(ui->CurrentView()))
        overview->ActivateCategory(ResourceType::Food);
    for (int i = 0; i < FullSize(60); ++i) seen.PlayFrame();
    for (auto _ : state) seen.PlayFrame();
    engine::Scenes::UnloadAll();
    Contexts::SetSharedInstance(nullptr);
}
BENCHMARK_CAPTURE(FrameBehind, Nothing, "")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameBehind, Governors, "GovernorInventoryView")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameBehind, Research, "TechTreeView")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameBehind, Buildings, "GlobalBuildListView")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameBehind, Production, "ResourceProductionListView")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FrameBehind, Stash, "ShopAndStashView")->Unit(benchmark::kMicrosecond);

void ViewsOfANewWorld(benchmark::State& state) {
    const SeenWorld seen;
    GameContext& game = *seen.world->contexts.game;
    for (auto _ : state) {
        game.ReplaceTerrainData(game.terrainData().Data, game.terrainData().Radius);
        seen.PlayFrame();
    }
}
BENCHMARK(ViewsOfANewWorld)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
