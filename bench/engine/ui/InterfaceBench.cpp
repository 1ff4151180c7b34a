#include <benchmark/benchmark.h>

#include "engine/scene/Scenes.h"
#include "engine/ui/Box.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Label.h"
#include "engine/ui/Template.h"

namespace engine {
namespace {

/// A crowded screen: 100 buttons with a text each, and 200 further texts.
class Screen {
public:
    Screen() {
        canvas_ = SceneObject::Create("Canvas");
        canvas_->Add<RectTransform>();
        canvas_->Add<Canvas>();
        Template::Read("bench.ui",
                       "BenchPair: Column w=60 h=60\n  GoButton(\"Go\") h=40\n  amount: Label(\"48.6K\") size=12\n");
        SceneObject* grid = Template::Instantiate("BenchPair", canvas_);
        for (int i = 0; i < 99; ++i) Template::Copy(*grid);
        for (int i = 0; i < 100; ++i) Template::Instantiate("Caption", canvas_);
        canvas_->ForEachInChildren<Label>([&](Label& label) { labels.push_back(&label); });
        for (int i = 0; i < 3; ++i) Interface::Update();
    }
    ~Screen() { canvas_->DestroyNow(); }

    std::vector<Label*> labels;

private:
    SceneObject* canvas_;
};

/// The baseline: what it takes to copy everything that is painted once.
void CopyVertices(benchmark::State& state) {
    const Screen screen;
    const auto vertices = Interface::Batch(Canvas::Space::Screen).Vertices();
    std::vector<PaintVertex> copy(vertices.size());
    for (auto _ : state) {
        std::ranges::copy(vertices, copy.begin());
        benchmark::DoNotOptimize(copy.data());
    }
    state.counters["vertices"] = static_cast<double>(vertices.size());
}
BENCHMARK(CopyVertices)->Unit(benchmark::kMicrosecond);

void UnchangedFrame(benchmark::State& state) {
    const Screen screen;
    for (auto _ : state) Interface::Update();
}
BENCHMARK(UnchangedFrame)->Unit(benchmark::kMicrosecond);

/// So many of the 300 texts show another number in each frame.
void ChangingTexts(benchmark::State& state) {
    const Screen screen;
    int number = 0;
    for (auto _ : state) {
        for (int i = 0; i < state.range(0); ++i)
            screen.labels[static_cast<size_t>(i)]->SetText(std::to_string(++number % 1000));
        Interface::Update();
    }
}
BENCHMARK(ChangingTexts)->Arg(1)->Arg(300)->Unit(benchmark::kMicrosecond);

/// Nothing but a fade of everything: all is joined anew, and nothing painted.
void FadingFrame(benchmark::State& state) {
    const Screen screen;
    auto* group = screen.labels[0]->Object().Parent()->Parent()->Parent()->Add<CanvasGroup>();
    Interface::Update();
    float alpha = 0;
    for (auto _ : state) {
        group->SetAlpha(0.5f + (alpha = alpha > 0.4f ? 0 : alpha + 0.01f));
        Interface::Update();
    }
}
BENCHMARK(FadingFrame)->Unit(benchmark::kMicrosecond);

/// One object comes and goes, so the canvas goes through its whole tree.
void SwitchingAnObject(benchmark::State& state) {
    const Screen screen;
    SceneObject& object = screen.labels[0]->Object();
    for (auto _ : state) {
        object.SetActive(!object.IsActive());
        Interface::Update();
    }
}
BENCHMARK(SwitchingAnObject)->Unit(benchmark::kMicrosecond);

/// 300 signs on the map, each a canvas of its own; one of them moves.
void SignsOnTheMap(benchmark::State& state) {
    Template::Read("bench.ui", "BenchSign: Area w=60 h=40 scale=0.01 + Canvas(world) + Box(level)\n  Label(\"41\")\n");
    SceneObject* map = SceneObject::Create("Map");
    for (int i = 0; i < 300; ++i) Template::Instantiate("BenchSign", map);
    Interface::Update();
    float x = 0;
    for (auto _ : state) {
        if (state.range(0) > 0) map->Child(0)->SetPosition({x += 0.001f, 0, 0});
        Interface::Update();
    }
    map->DestroyNow();
}
BENCHMARK(SignsOnTheMap)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void CopyARow(benchmark::State& state) {
    const Screen screen;
    SceneObject& row = *screen.labels[1]->Object().Parent();
    for (auto _ : state) {
        Template::Copy(row)->Destroy();
        Scenes::DestroyDoomed();
    }
}
BENCHMARK(CopyARow)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
