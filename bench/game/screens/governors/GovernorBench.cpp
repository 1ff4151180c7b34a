// The list of 300 governors: what it costs to open, to filter and to sort it, beside the bare sorting.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Template.h"
#include "game/content/BalanceTools.h"
#include "game/screens/governors/GovernorInventoryView.h"
#include "game/widgets/UiController.h"
#include "tests/game/World.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

constexpr size_t kGovernors = FullSize(300);

class Staff {
public:
    Staff() {
        engine::Window::Main().Open({"Benchmark", 720, 1280, true});
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &world_.contexts});
        std::vector<std::string> traits;
        for (const auto& [id, trait] : BalanceTools::Data().GovernorTraits) traits.push_back(id);
        for (size_t i = 0; i < kGovernors; ++i) {
            std::vector<RolledTrait> own;
            for (size_t k = 0; k < 2 + i % 5; ++k)
                own.push_back({traits[(i * 7 + k * 5) % traits.size()], 1.5f, static_cast<int>((i + k) % 5)});
            AddGovernor(*world_.contexts.gameMetaState, own,
                        i % 3 == 0   ? "Gov.F.Rnd.1"
                        : i % 3 == 1 ? "Gov.M.Rnd.1"
                                     : "Gov.S.Rnd.1");
        }
        auto* canvas = engine::SceneObject::Create("Canvas");
        canvas->Add<engine::RectTransform>();
        canvas->Add<engine::Canvas>();
        engine::Template::Read("bench.ui", "Bench: Area + UiController\n  views: Area");
        ui_ = engine::Template::Instantiate<UiController>("Bench", canvas);
        Frames(2);
        Open();
        Frames(60);
    }
    ~Staff() {
        engine::Scenes::UnloadAll();
        Contexts::SetSharedInstance(nullptr);
    }

    void Open() { ui_->ShowGovernorInventoryView(); }
    void Close() { ui_->HideCurrent(); }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::RunFrame();
    }
    engine::SceneObject& View() const { return ui_->GovernorInventoryView->Object(); }

private:
    World world_;
    UiController* ui_ = nullptr;
};

void Open(benchmark::State& state) {
    Staff staff;
    for (auto _ : state) {
        state.PauseTiming();
        staff.Close();
        Staff::Frames(2);
        state.ResumeTiming();
        staff.Open();
        Staff::Frames(1);
    }
}
BENCHMARK(Open)->Unit(benchmark::kMillisecond);

void FilterAndSort(benchmark::State& state) {
    Staff staff;
    staff.View().Find("header/values/filter")->Get<engine::Toggle>()->SetOn(true);
    Staff::Frames(60);
    std::vector<engine::Toggle*> traits;
    staff.View().ForEachInChildren<GovernorTraitFilterSelector>([&](GovernorTraitFilterSelector& selector) {
        selector.Object().ForEachInChildren<engine::Toggle>([&](engine::Toggle& toggle) { traits.push_back(&toggle); });
    });
    size_t i = 0;
    for (auto _ : state) {
        engine::Toggle& toggle = *traits[i++ % traits.size()];
        toggle.SetOn(!toggle.IsOn());
        Staff::Frames(1);
    }
}
BENCHMARK(FilterAndSort)->Unit(benchmark::kMillisecond);

/// The baseline: the same governors in the order of their tiers.
void BareSort(benchmark::State& state) {
    Staff staff;
    for (auto _ : state) {
        Governors governors = GovernorsOfThePlayer();
        std::ranges::stable_sort(governors, std::ranges::greater{},
                                 [](const GameMetaStateEntity* one) { return one->governorTraits().GetTier(); });
        benchmark::DoNotOptimize(governors);
    }
}
BENCHMARK(BareSort)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
