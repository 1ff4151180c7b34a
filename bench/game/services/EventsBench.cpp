// What an event of the game costs the main thread, with all that it tells of the game's state: while nobody listens,
// and while a file keeps it.
#include <benchmark/benchmark.h>

#include "engine/base/Workers.h"
#include "game/lib/AnalyticsServices.h"
#include "game/services/EventFile.h"
#include "tests/game/World.h"

namespace game {
namespace {

void AnEvent(benchmark::State& state, bool isKept) {
    World world;
    if (isKept) {
        const auto file = std::make_shared<EventFile>("/dev/null");
        Analytics::SetServices(
            {.event = [file](auto name, auto& parameters) { file->Write("analytics", name, parameters); }});
    }
    Analytics::SetDependencyStatus(Analytics::kAvailable);
    for (auto _ : state) world.contexts.gameMetaState->ReplaceMapCampaignState({30, 0});
    Analytics::SetDependencyStatus(Analytics::kUnavailable);
    Analytics::SetServices({});
    engine::Workers::End(std::chrono::seconds(10));
}
BENCHMARK_CAPTURE(AnEvent, Unheard, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(AnEvent, Kept, true)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
