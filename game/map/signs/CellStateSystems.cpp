// The gauges over the player's buildings: which there are, and what they show.
#include <cmath>
#include <limits>

#include "engine/ui/Template.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/map/signs/SignsOfCell.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

/// None for a cell without one.
CellStateView* FindGauge(const ViewModelContext& models, const GameEntity& cell) {
    const ViewModelEntity* model = ViewModelTools::GetViewModel(models, cell);
    return model ? GaugeOf(*model) : nullptr;
}

/// Brings the gauges of changed cells up to date.
class GaugeSystem : public ReactiveSystem<GameEntity> {
protected:
    template <class... Matchers>
    explicit GaugeSystem(Contexts& contexts, const Matchers&... matchers)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(
              std::vector<Trigger<GameEntity>>{{contexts.game->GetGroup(matchers), GroupEvent::AddedOrRemoved}...})),
          models_(*contexts.viewModel) {}

    virtual void Show(const GameEntity& cell, CellStateView& gauge) = 0;

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }
    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            if (CellStateView* gauge = FindGauge(models_, *cell)) Show(*cell, *gauge);
        }
    }

    const ViewModelContext& models_;
};

}  // namespace

/// Buildings that produce, house carts or connect land have a gauge. One out of view stays when its building goes.
class CreateCellStateViewSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem, public ITearDownSystem {
public:
    explicit CreateCellStateViewSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Position,
                                                                GameMatcher::Building, GameMatcher::PlayerOwned),
                                             GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("CellStateRoot");
        gone_ = contexts_.viewModel->GetGroup(ViewModelMatcher::CellStateViewLink)
                    ->Listen(GroupEvent::Removed, [](ViewModelEntity&, int, void* component) {
                        if (CellStateView* gauge = static_cast<CellStateViewLink*>(component)->View.Get())
                            gauge->Object().Destroy();
                    });
    }
    void TearDown() override {
        gone_ = {};
        if (root_) root_->Destroy();
    }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        if (!root_ || !contexts_.render->hasTerrainMap()) return;
        for (GameEntity* cell : cells) {
            const bool isOwnLand = cell->hasTerrain() && cell->isPlayerOwned() && cell->hasPosition();
            if (!(isOwnLand && HasWork(*cell)) && RemoveIfSeen(*cell)) continue;
            if (isOwnLand) Ensure(*cell);
        }
    }

    static bool HasWork(const GameEntity& cell) {
        return cell.hasBuilding() && (BuildingTypeTools::IsLandConnector(cell.building().Data) ||
                                      cell.hasResourceProducer() || cell.hasResourceCollectorHome());
    }

    bool RemoveIfSeen(const GameEntity& cell) {
        ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts_.viewModel, cell);
        if (!model || !model->hasCellStateViewLink() || !model->isVisible()) return false;
        model->RemoveCellStateViewLink();
        return true;
    }

    void Ensure(GameEntity& cell) {
        ViewModelEntity& model = ViewModelTools::EnsureViewModel(*contexts_.viewModel, cell);
        if (!model.hasCellStateViewLink()) {
            auto* gauge = engine::Template::Instantiate<CellStateView>("CellStatePrefab", root_.Get());
            gauge->Object().SetPosition(MapSign::PlaceAt(GridEntityExt::GetCellPosition(cell), contexts_));
            gauge->Object().SetActive(model.isVisible());
            gauge->SetData(cell);
            model.ReplaceCellStateViewLink(gauge);
        }
        if (CellStateView* gauge = model.cellStateViewLink().View.Get()) gauge->SetData(cell);
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    engine::Subscription gone_;
};
SYSTEM(CreateCellStateViewSystem)

/// Only gauges of cells on screen are there.
class CellStateViewVisibilitySystem : public ReactiveSystem<ViewModelEntity> {
public:
    explicit CellStateViewVisibilitySystem(Contexts& contexts)
        : ReactiveSystem(contexts.viewModel->CreateCollector(
              ViewModelMatcher::AllOf(ViewModelMatcher::CellStateViewLink, ViewModelMatcher::Visible),
              GroupEvent::AddedOrRemoved)) {}

private:
    bool Filter(ViewModelEntity& model) override { return model.isEnabled() && model.hasCellStateViewLink(); }
    void React(std::span<ViewModelEntity* const> models) override {
        for (const ViewModelEntity* model : models) {
            if (CellStateView* gauge = model->cellStateViewLink().View.Get())
                gauge->Object().SetActive(model->isVisible());
        }
    }
};
SYSTEM(CellStateViewVisibilitySystem)

class RenderResourceProductionInfoSystem final : public GaugeSystem {
public:
    explicit RenderResourceProductionInfoSystem(Contexts& contexts)
        : GaugeSystem(contexts, GameMatcher::ResourceProducer) {}

private:
    void Show(const GameEntity& cell, CellStateView& gauge) override {
        gauge.SetProductionInfoVisible(cell.hasResourceProducer());
        if (!cell.hasResourceProducer()) return;
        gauge.SetProductionProgress(0, 0);
        gauge.SetStorageFulness(EconomyUtils::ComputeOutputStorageFullness(cell));
        const ResourceList& products = cell.resourceProducer().AmountPerSecond;
        gauge.SetProductionType(products.IsEmpty() ? ResourceType::Count : products.begin()->T);
    }
};
SYSTEM(RenderResourceProductionInfoSystem)

class RenderCellStorageCapacitySystem final : public GaugeSystem {
public:
    explicit RenderCellStorageCapacitySystem(Contexts& contexts)
        : GaugeSystem(contexts, GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::ResourceLimitTable)) {}

private:
    void Show(const GameEntity& cell, CellStateView& gauge) override {
        if (cell.hasTerrain()) gauge.SetStorageFulness(EconomyUtils::ComputeOutputStorageFullness(cell));
    }
};
SYSTEM(RenderCellStorageCapacitySystem)

/// The amounts in stock, unless the player wants to see none.
class RenderCellProducedResourceStorageSystem final : public GaugeSystem,
                                                      public IInitializeSystem,
                                                      public ITearDownSystem {
public:
    explicit RenderCellProducedResourceStorageSystem(Contexts& contexts)
        : GaugeSystem(contexts, kStocks), contexts_(contexts) {}

    void Initialize() override {
        settings_ = contexts_.appState->GetGroup(AppStateMatcher::SystemSettings)->Listen(GroupEvent::Added, [this] {
            for (GameEntity* cell : contexts_.game->GetGroup(kStocks)->GetEntities()) MarkDirty(*cell);
        });
    }
    void TearDown() override { settings_ = {}; }

private:
    inline static const auto kStocks = GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::ResourceProducer);

    void Show(const GameEntity& cell, CellStateView& gauge) override {
        AppStateContext& app = *contexts_.appState;
        const bool isSwitchedOff = app.hasSystemSettings() && app.systemSettings().HideResourceStoredFloats;
        const bool holdsGoods =
            !isSwitchedOff && cell.hasResourceProducer() && cell.hasResourceTable() &&
            std::ranges::any_of(cell.resourceTable().Amount, [](const auto& entry) { return entry.V > 0; });
        const double amount = holdsGoods ? cell.resourceTable().Amount[EconomyUtils::GetProducedResource(cell)] : 0;
        if (amount >= 0) gauge.SetStoredResourceAmount(amount);
    }

    Contexts& contexts_;
    engine::Subscription settings_;
};
SYSTEM(RenderCellProducedResourceStorageSystem)

/// Moves the bars of the running cycles.
class RenderResourceProducerTimerSystem : public IExecuteSystem {
public:
    explicit RenderResourceProducerTimerSystem(Contexts& contexts)
        : game_(*contexts.game),
          models_(*contexts.viewModel),
          working_(game_.GetGroup(GameMatcher::AllOf(GameMatcher::Timestamp, GameMatcher::ResourceProducer))) {}

    void Execute() override {
        constexpr float kLongestFastCycle = 0.35f;
        if (!game_.hasCurrentTime()) return;
        for (const GameEntity* cell : working_->GetEntities()) {
            CellStateView* gauge = FindGauge(models_, *cell);
            if (!gauge) continue;
            const float cycle = cell->resourceProducer().CycleTime;
            if (cycle <= kLongestFastCycle) {
                gauge->SetProductionProgress(std::numeric_limits<float>::infinity(), cycle);
            } else {
                gauge->SetProductionProgress(GameClock::Progress(cell->timestamp(), game_.currentTime()), 0);
            }
        }
    }

private:
    GameContext& game_;
    const ViewModelContext& models_;
    Group<GameEntity>* working_;
};
SYSTEM(RenderResourceProducerTimerSystem)

class RenderResourceProducerNoProductionSystem final : public GaugeSystem {
public:
    explicit RenderResourceProducerNoProductionSystem(Contexts& contexts)
        : GaugeSystem(contexts, GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::Timestamp)) {}

private:
    void Show(const GameEntity& cell, CellStateView& gauge) override {
        if (!cell.hasTimestamp()) gauge.SetProductionProgress(0, 0);
    }
};
SYSTEM(RenderResourceProducerNoProductionSystem)

/// Marks the buildings that stand still.
class RenderHaltedProductionSystem final : public GaugeSystem {
public:
    explicit RenderHaltedProductionSystem(Contexts& contexts)
        : GaugeSystem(contexts, GameMatcher::AllOf(GameMatcher::CellState, GameMatcher::ResourceProducer)) {}

private:
    using Halt = CellStateView::Halt;

    void Show(const GameEntity& cell, CellStateView& gauge) override {
        if (cell.hasResourceProducer()) {
            if (CellStateTools::HasAllCellStateFlags(cell, CellStates::OutputStorageFull))
                return gauge.SetHalt(Halt::Full, EconomyUtils::GetProducedResource(cell));
            if (CellStateTools::HasAllCellStateFlags(cell, CellStates::IngressStalled))
                return gauge.SetHalt(Halt::Stalled, ScarcestInput(cell));
        }
        gauge.SetHalt(Halt::None, ResourceType::Count);
    }

    /// The one whose stock would last for the shortest time.
    static ResourceType ScarcestInput(const GameEntity& cell) {
        ResourceType scarcest = ResourceType::Count;
        if (!cell.hasResourceConverter() || !cell.hasResourceTable()) return scarcest;
        double shortest = std::numeric_limits<double>::infinity();
        for (const auto& [type, rate] : cell.resourceConverter().ConsumptionPerSecond) {
            const double seconds = cell.resourceTable().Amount[type] / rate;
            if (!(rate > 0) || seconds >= shortest) continue;
            shortest = seconds;
            scarcest = type;
        }
        return scarcest;
    }
};
SYSTEM(RenderHaltedProductionSystem)

namespace {

/// None as long as the economy has not told it.
const LoadState* FindLoad(const Contexts& contexts, const GameEntity& cell) {
    ResourceCollectorsContext& collectors = *contexts.resourceCollectors;
    if (!collectors.hasResourceTransportCommitment()) return nullptr;
    return collectors.resourceTransportCommitment().IngressLoad.Find(GridEntityExt::GetCellPosition(cell));
}

bool CarriesGoods(const GameEntity& cell) {
    return cell.hasResourceCollectorHome() || BuildingTypeTools::IsLandConnector(GridEntityExt::GetBuildingType(&cell));
}

}  // namespace

/// Buildings with carts and connectors tell how busy they are; trading posts do not.
class RenderIngressLoadVisibilitySystem final : public GaugeSystem {
public:
    explicit RenderIngressLoadVisibilitySystem(Contexts& contexts)
        : GaugeSystem(contexts, GameMatcher::ResourceCollectorHome,
                      GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Terrain)),
          contexts_(contexts) {}

private:
    void Show(const GameEntity& cell, CellStateView& gauge) override {
        const bool wasVisible = gauge.IngressLoadVisible();
        gauge.SetIngressLoadVisible(CarriesGoods(cell) &&
                                    GridEntityExt::GetBuildingType(&cell) != BuildingType::TradingPost);
        if (wasVisible || !gauge.IngressLoadVisible()) return;
        const auto* load = FindLoad(contexts_, cell);
        gauge.SetIngressLoad(load ? load->Load : 0);
    }

    Contexts& contexts_;
};
SYSTEM(RenderIngressLoadVisibilitySystem)

/// A new result of the economy changes the gauges in view; the others catch up when they come into view.
class RenderIngressLoadSystemUpdates : public ReactiveSystem<ResourceCollectorsEntity>,
                                       public IInitializeSystem,
                                       public ITearDownSystem {
public:
    explicit RenderIngressLoadSystemUpdates(Contexts& contexts)
        : ReactiveSystem(
              contexts.resourceCollectors->CreateCollector(ResourceCollectorsMatcher::ResourceTransportCommitment)),
          contexts_(contexts),
          seen_(contexts.viewModel->GetGroup(
              ViewModelMatcher::AllOf(ViewModelMatcher::CellStateViewLink, ViewModelMatcher::Visible))) {}

    void Initialize() override {
        appearing_ = seen_->Listen(GroupEvent::Added, [this](ViewModelEntity& model, int, void*) {
            CellStateView* gauge = model.cellStateViewLink().View.Get();
            const GameEntity* cell = gauge ? gauge->CellEntity() : nullptr;
            const auto* load = cell && CarriesGoods(*cell) ? FindLoad(contexts_, *cell) : nullptr;
            if (load) gauge->SetIngressLoad(load->LoadwithoutBacklog);
        });
    }
    void TearDown() override { appearing_ = {}; }

private:
    bool Filter(ResourceCollectorsEntity& entity) override { return entity.hasResourceTransportCommitment(); }

    void React(std::span<ResourceCollectorsEntity* const>) override {
        for (const ViewModelEntity* model : seen_->GetEntities()) {
            CellStateView* gauge = model->cellStateViewLink().View.Get();
            const GameEntity* cell = gauge && gauge->IngressLoadVisible() ? gauge->CellEntity() : nullptr;
            if (!cell) continue;
            const auto* load = FindLoad(contexts_, *cell);
            gauge->SetIngressLoad(load ? load->LoadwithoutBacklog : 0);
        }
    }

    Contexts& contexts_;
    Group<ViewModelEntity>* seen_;
    engine::Subscription appearing_;
};
SYSTEM(RenderIngressLoadSystemUpdates)

}  // namespace game
