/*
 * Measures what a thousand running tweens cost in a frame, and what it costs to start and end
 * them. All the benchmarks move the same kind of object through its getter and setter. The tweens
 * live in a list that the whole program shares, so a benchmark that leaves some running has to
 * kill them before the next one starts.
 */
#include <benchmark/benchmark.h>

#include "engine/tween/Tween.h"

namespace engine {
namespace {

constexpr int kCount = 1000;
constexpr float kFrame = 1 / 60.0f;

struct Thing : Tracked {
    Vector3 position, target{1, 2, 3};
    Vector3 Position() const { return position; }
    void SetPosition(Vector3 to) { position = to; }
};

/// The baseline: the same movement, written out for one kind of object.
void BM_BareLoop(benchmark::State& state) {
    std::vector<Thing> things(kCount);
    float time = 0;
    for (auto _ : state) {
        time += kFrame / 1e6f;
        const float left = 1 - time;
        // Starts fast and ends slowly: at half the time, 1 - 0.5 * 0.5 is already 0.75 of the way.
        for (Thing& thing : things) thing.SetPosition(thing.target * (1 - left * left));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BM_BareLoop);

void BM_RunningTweens(benchmark::State& state) {
    std::vector<Thing> things(kCount);
    // At 60 steps to a unit of time this lasts for some 60 million steps, so no tween ends while
    // the steps are measured.
    for (Thing& thing : things) Tween::To(&thing, &Thing::Position, &Thing::SetPosition, thing.target, 1e6f);
    for (auto _ : state) Tween::Step(kFrame);
    Tween::KillAll();
}
BENCHMARK(BM_RunningTweens);

void BM_StartingAndEndingTweens(benchmark::State& state) {
    std::vector<Thing> things(kCount);
    for (auto _ : state) {
        for (Thing& thing : things) Tween::To(&thing, &Thing::Position, &Thing::SetPosition, thing.target, kFrame);
        // Two steps are twice the length of a tween, so the next pass doesn't pile new tweens on
        // unfinished ones.
        Tween::Step(kFrame);
        Tween::Step(kFrame);
    }
}
BENCHMARK(BM_StartingAndEndingTweens);

}  // namespace
}  // namespace engine
