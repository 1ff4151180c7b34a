// The buttons that raise a building by up to a hundred levels, beside the price of those levels alone.
#include <benchmark/benchmark.h>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Template.h"
#include "game/content/BuildingCosts.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/screens/building/MultiUpgradeButtonView.h"
#include "tests/game/World.h"

namespace game {
namespace {

constexpr int kLevels = 100;

void PriceAlone(benchmark::State& state) {
    const World world;
    for (auto _ : state) benchmark::DoNotOptimize(BalanceTools::UpgradeCost(BuildingType::Farm, kLevels, kLevels));
}
BENCHMARK(PriceAlone)->Unit(benchmark::kMicrosecond);

/// Each time for another level, with the frame that shows it.
void ButtonsForLevels(benchmark::State& state) {
    engine::Window::Main().Open({"Benchmark", 720, 1280, true});
    auto world = std::make_unique<World>();
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &world->contexts});
    Kingdom::Found(world->contexts, 60);
    world->Play(40, 0.1f);
    engine::SceneObject* canvas = engine::SceneObject::Create("Canvas");
    canvas->Add<engine::RectTransform>();
    canvas->Add<engine::Canvas>();
    auto* levels = engine::Template::Instantiate("UpgradeView", canvas)->GetInChildren<MultiUpgradeButtonView>(true);
    levels->Show();
    SelectedGridCellBuildInfo info{};
    info.Type = BuildingType::Farm;
    info.MaxUpgrade = kLevels;
    for (auto _ : state) {
        info.Level = info.Level % kLevels + 1;
        levels->SetData(info);
        engine::RunFrame();
    }
    engine::Scenes::UnloadAll();
    Contexts::SetSharedInstance(nullptr);
}
BENCHMARK(ButtonsForLevels)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
