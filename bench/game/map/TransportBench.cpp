// 600 carts between 300 buildings of the largest map, with the systems that move and show them and no others, beside a
// bare walk over the carts.
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Template.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Spiral.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "tests/game/World.h"

namespace game {

class ProcessResourceCollectorFsmSystem;
class MoverUpdateMoveVectorSystem;
class MoveMoverSystem;
class ProcessGridMoverDestinationAdded;
class ProcessMoverDestinationRemoved;
class ProcessWaitingSystem;
class RenderResourceCollectorSystem;
class RenderResourceCollectorPositionSystem;
class RenderResourceCollectorHeadingSystem;
class RenderResourceCollectorLoadSystem;
class RenderResourceCollectorHighlighterSystem;

namespace {

constexpr int kLargestMap = 5, kBuildings = FullSize(300), kCarts = 2 * kBuildings;

class Traffic {
public:
    Traffic() {
        engine::Window::Main().Open({"Benchmark", 720, 1280, true});
        engine::Template::Instantiate("Land");
        engine::Template::Instantiate("CameraRig");
        world_ = std::make_unique<World>(kLargestMap);
        game_ = world_->contexts.game.get();
        Build();
        for (int i = 0; i < 60; ++i) {
            world_->PlayFrames(1);
            engine::RunFrame();
        }
        SendCarts();
        AddSystems();
        for (int i = 0; i < FullSize(1200); ++i) PlayFrame();
    }
    ~Traffic() {
        systems_->TearDown();
        systems_.reset();
        world_.reset();
        engine::Scenes::UnloadAll();
    }

    void PlayFrame() {
        game_->ReplaceCurrentTime(game_->currentTime().Time + 1.0f / 60);
        systems_->Execute();
        engine::Tween::Step(1.0f / 60);  // carts turn by tweens
        GameEventsContext& events = *world_->contexts.gameEvents;
        for (GameEventsEntity* event : events.GetEntities()) events.DestroyEntity(event);
    }
    GameContext& game() { return *game_; }

private:
    void Build() {
        for (GameEntity* cell : game_->GetGroup(GameMatcher::Hidden)->GetEntities()) cell->isHidden(false);
        const HexCoord castle = GridEntityExt::GetCastlePos(*game_);
        for (const HexCoord step : GridExt::Spiral(30)) {
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*game_, castle + step);
            if (!cell || cell->hasBuilding() || !cell->hasTerrain()) continue;
            if (cell->terrain().Type == TerrainType::Mountain || cell->terrain().Type == TerrainType::Water) continue;
            cell->isPlayerOwned(true);
            if (cell->hasLockState()) cell->RemoveLockState();
            cell->ReplaceBuilding(BuildingType::Farm);
            cell->ReplaceLevel(1);
            places_.push_back(castle + step);
            if (places_.size() == kBuildings) break;
        }
    }

    /// Each building has two carts, which take goods to a neighbour of its neighbour and back.
    void SendCarts() {
        for (int i = 0; i < kCarts; ++i) {
            const size_t place = static_cast<size_t>(i) % places_.size();
            const HexCoord home = places_[place], other = places_[(place + 3) % places_.size()];
            GameEntity& cell = world_->Cell(home);
            cell.ReplaceResourceCollectorHome(kCarts / kBuildings);
            cell.ReplaceResourceTable({{ResourceType::Wood, 1e9}, {ResourceType::Logs, 1e9}});
            GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(*game_, home, i / kBuildings, 0);
            cart.resourceCollector().NextJobList = {
                {home, home, other, other},
                {ResourceType::Wood, ResourceType::Logs, ResourceType::Logs, ResourceType::Wood},
                {10, -1e306, 10, -1e306},
                1};
        }
    }

    void AddSystems() {
        systems_ = std::make_unique<FreezableFeature>("Traffic", world_->contexts);
        Add<ProcessResourceCollectorFsmSystem>();
        Add<ProcessWaitingSystem>();
        Add<MoverUpdateMoveVectorSystem>();
        Add<MoveMoverSystem>();
        Add<ProcessGridMoverDestinationAdded>();
        Add<ProcessMoverDestinationRemoved>();
        Add<RenderResourceCollectorSystem>();
        Add<RenderResourceCollectorPositionSystem>();
        Add<RenderResourceCollectorHeadingSystem>();
        Add<RenderResourceCollectorLoadSystem>();
        Add<RenderResourceCollectorHighlighterSystem>();
        systems_->Initialize();
        // The new systems did not see the carts come.
        for (GameEntity* cart : game_->GetGroup(GameMatcher::ResourceCollector)->GetEntities()) {
            cart->ReplaceFsmData(cart->fsmData());
            cart->ReplacePosition(cart->position());
        }
    }
    template <class System>
    void Add() {
        systems_->Add(MakeSystem<System>({world_->contexts, *systems_, false}));
    }

    std::unique_ptr<World> world_;
    GameContext* game_ = nullptr;
    std::vector<HexCoord> places_;
    std::unique_ptr<FreezableFeature> systems_;
};

void BareWalkOverTheCarts(benchmark::State& state) {
    Traffic traffic;
    Group<GameEntity>* carts = traffic.game().GetGroup(GameMatcher::ResourceCollector);
    for (auto _ : state) {
        float sum = 0;
        for (const GameEntity* cart : carts->GetEntities()) sum += cart->hasPosition() ? cart->position().Pos.x : 0;
        benchmark::DoNotOptimize(sum);
    }
    state.counters["carts"] = carts->count();
}
BENCHMARK(BareWalkOverTheCarts)->Unit(benchmark::kMicrosecond);

void FrameOfAllCarts(benchmark::State& state) {
    Traffic traffic;
    for (auto _ : state) traffic.PlayFrame();
}
BENCHMARK(FrameOfAllCarts)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
