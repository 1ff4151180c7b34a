// Loading the balance data, with its checksum and all that is found from it, beside a plain parse of the same file.
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>

#include "engine/storage/Resources.h"
#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"

namespace game {
namespace {

void BalanceDataBaseline(benchmark::State& state) {
    for (auto _ : state) {
        const std::string text = engine::Resources::Text("content/BalanceData25.json").value();
        rapidjson::Document document;
        document.Parse(text.data(), text.size());
        benchmark::DoNotOptimize(document.MemberCount());
    }
}
BENCHMARK(BalanceDataBaseline)->Unit(benchmark::kMicrosecond);

void BalanceDataLoaded(benchmark::State& state) {
    for (auto _ : state) {
        if (!GameData::LoadSpecificBalanceDataVersion(ContentVersionManager::LATEST_CONTENT_VERSION))
            state.SkipWithError("no balance data");
    }
}
BENCHMARK(BalanceDataLoaded)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
