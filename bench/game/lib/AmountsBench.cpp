#include <array>
#include <benchmark/benchmark.h>

#include "bench/game/lib/Allocations.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceList.h"

namespace game {
namespace {

constexpr int kKinds = static_cast<int>(ResourceType::Count);

ResourceList Flow(int kinds) {
    ResourceList flow;
    for (int kind = 0; kind < kinds; ++kind)
        flow.AddResource(static_cast<ResourceType>(kind * kKinds / kinds), kind + 0.5);
    return flow;
}

/// Adds a flow to a stock, takes it off again and reads one amount, as each building does each step.
void ResourceLists(benchmark::State& state) {
    ResourceList stock = Flow(kKinds);
    const ResourceList flow = Flow(static_cast<int>(state.range(0)));
    const long before = AllocationCount();
    for (auto _ : state) {
        stock.AddResources(flow);
        stock.SubtractResources(flow);
        benchmark::DoNotOptimize(stock[ResourceType::Planks]);
    }
    state.counters["allocations"] = static_cast<double>(AllocationCount() - before);
}
BENCHMARK(ResourceLists)->Arg(3)->Arg(43);

void BareArrays(benchmark::State& state) {
    std::array<double, kKinds> stock{}, flow{};
    for (const auto& [type, amount] : Flow(static_cast<int>(state.range(0)))) flow[static_cast<size_t>(type)] = amount;
    for (auto _ : state) {
        for (size_t i = 0; i < kKinds; ++i) stock[i] += flow[i];
        benchmark::DoNotOptimize(stock);
        for (size_t i = 0; i < kKinds; ++i) stock[i] -= flow[i];
        benchmark::DoNotOptimize(stock);
    }
}
BENCHMARK(BareArrays)->Arg(3)->Arg(43);

void AmountTexts(benchmark::State& state) {
    double value = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(NumberExt::ToIdleNum(1234.5 + value));
        value = value < 100 ? value + 1 : 0;
    }
}
BENCHMARK(AmountTexts);

void BarePrintf(benchmark::State& state) {
    double value = 0;
    for (auto _ : state) {
        char text[32];
        benchmark::DoNotOptimize(std::snprintf(text, sizeof text, "%.2fK", (1234.5 + value) / 1000));
        value = value < 100 ? value + 1 : 0;
    }
}
BENCHMARK(BarePrintf);

}  // namespace
}  // namespace game
