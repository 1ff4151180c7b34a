/*
 * Measures a frame of the engine with 10,000 components that only count, and with 1,000 routines
 * that only wait. The objects live in scenes that outlast a benchmark, so each one that makes some
 * unloads all scenes at its end. Otherwise the next would run their frames too.
 */
#include <benchmark/benchmark.h>

#include "engine/Frame.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

class Counter : public Component {
public:
    void OnFrame() override { ++count; }
    int count = 0;
};

/// The baseline: the same calls without an engine.
void BareVirtualCalls(benchmark::State& state) {
    // Each component has its own allocation and is called through its base class.
    std::vector<std::unique_ptr<Component>> components;
    for (int i = 0; i < 10'000; ++i) components.push_back(std::make_unique<Counter>());
    for (auto _ : state) {
        for (const auto& component : components) component->OnFrame();
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BareVirtualCalls);

void FrameOfObjects(benchmark::State& state) {
    for (int i = 0; i < 10'000; ++i) SceneObject::Create("object")->Add<Counter>();
    // One frame ahead of the measurement takes the work that only new objects cause.
    RunFrame();
    for (auto _ : state) RunFrame();
    Scenes::UnloadAll();
}
BENCHMARK(FrameOfObjects);

// Never ends by itself, so the number of routines stays the same in every frame.
Routine Wait(int frames) {
    for (;;) co_await Frames(frames);
}

/// The argument is how many frames each routine waits.
void FrameOfRoutines(benchmark::State& state) {
    Component* owner = SceneObject::Create("owner")->Add<Component>();
    for (int i = 0; i < 1'000; ++i) owner->StartRoutine(Wait(static_cast<int>(state.range(0))));
    for (auto _ : state) RunFrame();
    Scenes::UnloadAll();
}
// With 1 every routine resumes in each frame. With a billion none does while it is measured, which
// leaves the price of the waiting itself.
BENCHMARK(FrameOfRoutines)->Arg(1)->Arg(1'000'000'000);

}  // namespace
}  // namespace engine
