#include <algorithm>

#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "engine/ui/View.h"
#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/WorldSpaceArrow.h"
#include "game/rules/frame/System.h"
#include "game/rules/transport/TransportRoutes.h"

namespace game {

/// An arrow that is there while one of its two cells is in view.
class TransportConnectionArrowView final : public engine::View {
public:
    void OnCreated() override {
        for (auto& end : ends_) {
            Listen(end.OnChanged, [this](ViewModelEntity&, int index, void*) {
                if (index == ViewModelComponentsLookup::Visible) VisiblityUpdate();
            });
        }
    }

    void SetData(Contexts& contexts, const TransportRoute& route, float size) {
        const HexCoord places[] = {route.Source, route.Dest};
        for (size_t i = 0; i < ends_.size(); ++i) {
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, places[i]);
            cells_[i] = cell ? &ViewModelTools::EnsureViewModel(*contexts.viewModel, *cell) : nullptr;
            ends_[i].SetObservationTarget(cells_[i].Get());
        }
        arrow_->SetData(GridExt::GetWorldPosition(route.Source, contexts),
                        GridExt::GetWorldPosition(route.Dest, contexts), size, route.Mode,
                        1 - 0.3f * static_cast<float>(route.Depth));
        VisiblityUpdate();
    }

    void Disable() {
        for (auto& end : ends_) end.SetObservationTarget(nullptr);
        cells_ = {};
        VisiblityUpdate();
    }

private:
    void VisiblityUpdate() {
        Object().SetActive(std::ranges::any_of(cells_, [](const auto& cell) { return cell && cell->isVisible(); }));
    }

    engine::Ref<WorldSpaceArrow> arrow_{this};
    std::array<EntityRef<ViewModelEntity>, 2> cells_;
    std::array<EntityChangeObserver<ViewModelEntity>, 2> ends_;
};
const engine::Registered<TransportConnectionArrowView> kArrowView{"TransportConnectionArrowView"};

/// Shows where the goods of the selected building come from and go to.
class TransportConnectionArrowRenderSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit TransportConnectionArrowRenderSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("WorldSpaceArrowRoot");
        const auto markDirty = [this](auto&&...) { isDirty_ = true; };
        Group<InputEntity>* selection = contexts_.input->GetGroup(InputMatcher::SelectedGridCell);
        auto* results =
            contexts_.resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportEconomyResult);
        listening_ = {selection->Listen(GroupEvent::AddedOrRemoved, markDirty),
                      results->Listen(GroupEvent::Added, markDirty)};
    }
    void TearDown() override {
        listening_ = {};
        if (root_) root_->Destroy();
        views_.clear();
    }

    void Execute() override {
        if (!isDirty_ || !root_ || !contexts_.render->hasTerrainMap()) return;
        isDirty_ = !contexts_.resourceCollectors->hasResourceTransportEconomyResult();
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        Display(cell ? FindTransportRoutes(contexts_, *cell) : std::vector<TransportRoute>());
    }

private:
    void Display(const std::vector<TransportRoute>& routes) {
        double most = 0;
        for (const TransportRoute& route : routes) most = std::max(most, route.Amount);
        while (views_.size() < routes.size()) {
            views_.emplace_back(engine::Template::Instantiate<TransportConnectionArrowView>("RouteArrow", root_.Get()));
        }
        for (size_t i = 0; i < views_.size(); ++i) {
            if (i < routes.size()) {
                views_[i]->SetData(contexts_, routes[i], static_cast<float>(routes[i].Amount / most));
            } else {
                views_[i]->Disable();
            }
        }
        root_->SetActive(!routes.empty());
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    std::vector<engine::Handle<TransportConnectionArrowView>> views_;
    std::array<engine::Subscription, 2> listening_;
    bool isDirty_ = false;
};
SYSTEM(TransportConnectionArrowRenderSystem)

}  // namespace game
