// What it costs to open the panels of land, and to find where a building would reach.
#include <benchmark/benchmark.h>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Template.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"
#include "tests/game/World.h"

namespace game {
namespace {

constexpr int kLargestMap = 5;

/// A kingdom on the largest map with a selected tile: bare land of the player's, or land to claim.
class Land {
public:
    explicit Land(bool isOwned) {
        engine::Window::Main().Open({"Benchmark", 720, 1280, true});
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &world_.contexts});
        Kingdom::Found(world_.contexts, 100);
        world_.Play(20, 0.1f);
        for (GameEntity* cell : world_.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
            const bool fits = isOwned ? GridEntityExt::GetBuildingType(cell) == BuildingType::Settlement
                                      : GridEntityExt::IsUnlockable(*cell) && !cell->hasBuilding();
            if (fits) selected = cell;
        }
        world_.contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*selected));
        world_.Play(2, 0.1f);
    }
    ~Land() {
        engine::Scenes::UnloadAll();
        Contexts::SetSharedInstance(nullptr);
    }
    World* operator->() { return &world_; }

    GameEntity* selected = nullptr;

private:
    World world_{kLargestMap};
};

/// The hooks of the view and its first frame. Without a name the frame alone.
void Open(benchmark::State& state, const char* name, bool isOwned) {
    Land land(isOwned);
    engine::SceneObject* canvas = engine::SceneObject::Create("Canvas");
    canvas->Add<engine::RectTransform>();
    canvas->Add<engine::Canvas>();
    UiViewBehaviour* view = *name ? engine::Template::Instantiate<UiViewBehaviour>(name, canvas) : nullptr;
    if (view) view->Object().SetActive(false);
    const auto open = [&] {
        if (view) {
            if (auto* panel = dynamic_cast<ShowsCell*>(view)) panel->SetData(*land.selected);
            view->OnPreShow();
            view->InternalPerformShow();
            view->OnPostShow();
        }
        engine::RunFrame();
    };
    const auto close = [&] {
        if (view) {
            view->OnPreHide();
            view->Object().SetActive(false);
            view->OnPostHide();
        }
        land->PlayFrames(1);
        engine::RunFrame();
    };
    open();  // reads fonts and pictures
    close();
    for (auto _ : state) {
        open();
        state.PauseTiming();
        close();
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(Open, Nothing, "", true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Open, Claim, "ReallyClaimLandView", false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Open, EmptyLand, "EmptyLandView", true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Open, BuildList, "GlobalBuildListView", true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Open, Destroy, "DestroyBuildingView", true)->Unit(benchmark::kMicrosecond);

/// Half a second of the game, in which the reach of a store grows around the selected tile, if one is chosen.
void ShowReach(benchmark::State& state, BuildingType type) {
    Land land(true);
    ViewModelContext& models = *land->contexts.viewModel;
    models.ReplaceGameUiMode(GameUiMode_Mode::BuildLocationHighlight);
    for (auto _ : state) {
        models.ReplaceSelectedBuildTypeForConstruction(type);
        land->PlayFrames(15);
    }
}
BENCHMARK_CAPTURE(ShowReach, OfNothing, BuildingType::Count)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ShowReach, OfAStore, BuildingType::FoodStore)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
