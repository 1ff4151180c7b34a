/*
 * Measures text on its way to the screen: shaping single words, laying out a line with markup, and
 * joining painted labels into one batch. The layout benchmarks differ in what changes between two
 * passes: nothing, the box, or the text. Comparing them shows how much of the work a layout can
 * keep.
 */
#include <benchmark/benchmark.h>
#include <hb.h>

#include "engine/paint/Atlas.h"
#include "engine/paint/PaintBatch.h"
#include "engine/paint/Painter.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

constexpr std::string_view kText =
    "<style=attn_green>+312/s</style> in <b>forty</b> carts, and <sprite name=Food> 48.6K of <size=-2>61.0K</size> "
    "wait";
constexpr TextStyle kStyle{.size = 26};

void BM_ShapeKnownWord(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Fonts::Shape(FontFace::Bold, "Woodcutter"));
}
BENCHMARK(BM_ShapeKnownWord);

/// The baseline: what the same word costs when it is shaped every time.
void BM_ShapeNewWord(benchmark::State& state) {
    // Even its largest value, added to a billion, gives a number of ten digits, so the length
    // never changes.
    uint32_t number = 0;
    for (auto _ : state) {
        // All different, but as long as the word above.
        benchmark::DoNotOptimize(Fonts::Shape(FontFace::Bold, std::to_string(1'000'000'000 + number++)));
    }
}
BENCHMARK(BM_ShapeNewWord);

// Sets the same text and asks for the same box in every pass, as a label does that nobody has
// touched.
void BM_UnchangedText(benchmark::State& state) {
    TextLayout layout;
    for (auto _ : state) {
        layout.Set(kText, kStyle);
        benchmark::DoNotOptimize(layout.Fit({300, 100}));
    }
}
BENCHMARK(BM_UnchangedText);

void BM_TextInAnotherBox(benchmark::State& state) {
    TextLayout layout;
    layout.Set(kText, kStyle);
    float width = 300;
    // Switches between 301 and 300, since 601 - 300 is 301 and 601 - 301 is 300. No box is the
    // same as the one just before it.
    for (auto _ : state) benchmark::DoNotOptimize(layout.Fit({width = 601 - width, 100}));
}
BENCHMARK(BM_TextInAnotherBox);

void BM_AnotherText(benchmark::State& state) {
    TextLayout layout;
    // They differ in the last full stop only, so almost the same line is laid out, but the text is
    // never equal to the one before.
    const std::string texts[2] = {std::string(kText), std::string(kText) + "."};
    size_t turn = 0;
    for (auto _ : state) {
        layout.Set(texts[++turn % 2], kStyle);
        benchmark::DoNotOptimize(layout.Fit({300, 100}));
    }
}
BENCHMARK(BM_AnotherText);

/// 300 labels as they stand on the map: a pill with a number.
struct Labels {
    // This makes 300 empty lists, not a list with one element: a number doesn't turn into a vector
    // by itself.
    std::vector<std::vector<PaintVertex>> lists{300};
    Atlas atlas;
    Labels() {
        for (size_t i = 0; i < lists.size(); ++i) {
            // Each label is painted into a list of its own, while all share one atlas.
            Painter painter(lists[i], atlas, 1);
            TextLayout layout;
            layout.Set(std::to_string(i), {.size = 22, .align = TextAlign::Center});
            layout.Fit({50, 30});
            painter.Box({0, 0, 50, 30}, {.top = Color::Hex(0x3A2A2D), .radius = 15, .rimWidth = 2});
            painter.Text(layout, {0, 0});
        }
    }
};

// The labels are painted once, before the loop. What is measured is only placing their vertices
// and putting them in one list.
void BM_JoinLabels(benchmark::State& state) {
    const Labels labels;
    PaintBatch batch;
    const Rect clip{0, 0, 720, 1280};
    for (auto _ : state) {
        batch.Clear();
        for (size_t i = 0; i < labels.lists.size(); ++i) {
            // Label 299, the last, has its origin at 299, 1196, so all origins lie inside the
            // clip.
            batch.Add(labels.lists[i], {.origin = {static_cast<float>(i), static_cast<float>(i * 4), 0}}, clip);
        }
        benchmark::DoNotOptimize(batch.Vertices().data());
    }
}
BENCHMARK(BM_JoinLabels);

/// The baseline: the same vertices, only copied.
void BM_CopyLabels(benchmark::State& state) {
    const Labels labels;
    std::vector<PaintVertex> all;
    for (auto _ : state) {
        // Keeps the memory, so from the second pass on nothing is allocated. The result is the
        // copying alone.
        all.clear();
        for (const auto& list : labels.lists) all.insert(all.end(), list.begin(), list.end());
        benchmark::DoNotOptimize(all.data());
    }
}
BENCHMARK(BM_CopyLabels);

}  // namespace
}  // namespace engine
