#include <benchmark/benchmark.h>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "tests/SilentGraphics.h"

namespace engine {
namespace {

constexpr int kRows = 50, kColumns = 40;  // 2,000 cells

/// All cells are in view: seen from far above.
std::vector<SceneObject*> PutMap() {
    Window::Main().Open({"Benchmark", 720, 1280, true});
    constexpr std::array kMeshes{"Forest", "Farm", "Castle", "Winery", "Mountain", "Water", "Stockpile", "TradingPost"};
    std::vector<SceneObject*> cells;
    for (int i = 0; i < kRows * kColumns; ++i) {
        SceneObject* cell = SceneObject::Create("cell");
        cell->SetLocalPosition({static_cast<float>(i % kColumns - kColumns / 2) * 1.732f, 0,
                                static_cast<float>(i / kColumns - kRows / 2) * 1.5f});
        cell->Add<MeshRenderer>(MeshLibrary::Find(kMeshes[static_cast<size_t>(i) % kMeshes.size()]));
        cells.push_back(cell);
    }
    SceneObject* camera = SceneObject::Create("camera");
    camera->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 90));
    camera->SetLocalPosition({0, 180, 0});
    camera->Add<Camera>();
    Renderer::Look();
    Renderer::Draw();
    return cells;
}

/// The baseline: the least that a frame must do, one matrix a cell copied for the graphics card.
void BM_CopyingMatrices(benchmark::State& state) {
    const std::vector<SceneObject*> cells = PutMap();
    std::vector<Matrix4> matrices(cells.size());
    for (auto _ : state) {
        for (size_t i = 0; i < cells.size(); ++i) matrices[i] = cells[i]->LocalToWorld();
        benchmark::ClobberMemory();
    }
    Scenes::UnloadAll();
}
BENCHMARK(BM_CopyingMatrices);

/// Our own work for a frame of the map; with an argument of 1 every cell moves in every frame.
void BM_DrawingTheMap(benchmark::State& state) {
    const std::vector<SceneObject*> cells = PutMap();
    const SilentGraphics silent;
    int frames = 0;
    for (auto _ : state) {
        if (state.range(0))
            for (SceneObject* cell : cells)
                cell->SetLocalPosition(cell->LocalPosition() + Vector3{0, frames % 2 ? 0.01f : -0.01f, 0});
        Renderer::Look();
        Renderer::Draw();
        ++frames;
    }
    state.counters["draw calls"] = static_cast<double>(silent.DrawCalls()) / frames;
    Scenes::UnloadAll();
}
BENCHMARK(BM_DrawingTheMap)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
