// Reading and writing a save of 5 MB, beside a plain parse and print of the same text.
#include <benchmark/benchmark.h>
#include <random>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include "game/lib/Enums.h"
#include "game/lib/ResourceList.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

struct Component {
    virtual ~Component() = default;
    void Describe(Schema& d);
};
struct Building : Component {
    BuildingType Data{};
    void Describe(Schema& d) {
        d.Class("Code.Features.Building").Version("1");
        d("Data", Data);
    }
};
struct Level : Component {
    int Data = 0;
    void Describe(Schema& d) {
        d.Class("Code.Features.Level").Version("1");
        d("Data", Data);
    }
};
struct Position : Component {
    engine::Vector3 Pos;
    void Describe(Schema& d) {
        d.Class("Code.Features.Position").Version("1");
        d("Pos", Pos);
    }
};
struct ResourceTable : Component {
    ResourceList Amount;
    void Describe(Schema& d) {
        d.Class("Code.Features.ResourceTable").Version("2");
        d("Amount", Amount);
    }
};
struct ResourceCollector : Component {
    HexCoord Home;
    int SpawnId = 0;
    std::vector<HexCoord> Route;
    std::vector<ResourceType> Resource;
    std::vector<double> Amount;
    void Describe(Schema& d) {
        d.Class("Code.Features.ResourceCollector").Version("2");
        d("Home", Home);
        d("SpawnId", SpawnId);
        d("Route", Route);
        d("R", Resource);
        d("A", Amount);
    }
};
void Component::Describe(Schema& d) {
    d.Subclasses<Component, Building, Level, Position, ResourceTable, ResourceCollector>();
}

struct SaveGame {
    std::vector<std::vector<std::shared_ptr<Component>>> Data;
    void Describe(Schema& d) {
        d.Version("1");
        d("Data", Data);
    }
};

template <class T>
std::shared_ptr<T> Make(T component) {
    return std::make_shared<T>(std::move(component));
}

const std::string& SaveText() {
    static const std::string text = [] {
        std::mt19937 random(1);
        const auto amount = [&random] { return random() / 1e5; };
        SaveGame save;
        for (int i = 0; i < 9000; ++i) {
            const int x = i % 100, y = i / 100;
            Building building;
            building.Data = BuildingType::Farm;
            Level level;
            level.Data = i;
            Position position;
            position.Pos = {static_cast<float>(x) + 0.5f, static_cast<float>(y), 0};
            ResourceTable table;
            table.Amount = {{ResourceType::Food, amount()}, {ResourceType::Wood, amount()}};
            ResourceCollector cart;
            cart.Home = {x, y};
            cart.Route = {{x, y}, {x + 1, y}, {x + 2, y}, {x, y}};
            cart.Resource = {ResourceType::Food, ResourceType::Wood, ResourceType::Count, ResourceType::Food};
            cart.Amount = {amount(), amount(), 0, -amount()};
            save.Data.push_back({Make(building), Make(level), Make(position), Make(table), Make(cart)});
        }
        return StringSerializationApi::Serialize(save, true);
    }();
    return text;
}

void SaveBaseline(benchmark::State& state) {
    for (auto _ : state) {
        rapidjson::Document document;
        document.Parse(SaveText().data(), SaveText().size());
        rapidjson::StringBuffer buffer;
        rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
        document.Accept(writer);
        benchmark::DoNotOptimize(buffer.GetSize());
    }
    state.counters["bytes"] = static_cast<double>(SaveText().size());
}
BENCHMARK(SaveBaseline)->Unit(benchmark::kMillisecond);

void SaveReadAndWritten(benchmark::State& state) {
    for (auto _ : state) {
        const auto save = StringSerializationApi::Deserialize<SaveGame>(SaveText());
        benchmark::DoNotOptimize(StringSerializationApi::Serialize(save, true).size());
    }
}
BENCHMARK(SaveReadAndWritten)->Unit(benchmark::kMillisecond);

void SaveRead(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(StringSerializationApi::Deserialize<SaveGame>(SaveText()));
}
BENCHMARK(SaveRead)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
