// Carts on the map. They follow the game's carts and change nothing of them.

#include <memory>

#include "engine/ui/Template.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/lib/MyGridMap.h"
#include "game/lib/ObjectPoolGo.h"
#include "game/map/HexCell3D.h"
#include "game/map/MapSight.h"
#include "game/map/ResourceCollectorView.h"
#include "game/rules/frame/System.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"

namespace game {

using engine::SceneObject;
using engine::Vector3;
using ResourceCollectorAssignmentCacheExt::IsSelected;

namespace {

constexpr auto ViewOf = ResourceCollectorView::Of;

const Matcher<GameEntity> kLoadedCart =
    GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::ResourceTable, GameMatcher::View);

}  // namespace

/// Lends an object to each cart that is on the road. One that goes into its home gives it back.
class RenderResourceCollectorSystem : public ReactiveSystem<GameEntity>,
                                      public IInitializeSystem,
                                      public ITearDownSystem {
public:
    explicit RenderResourceCollectorSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::Position), GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = SceneObject::Create("Resource Collectors");
        pool_ = std::make_unique<ObjectPoolGo>(*engine::Template::Instantiate("Cart", root_.Get()), *root_);
        returning_ = contexts_.game->GetGroup(GameMatcher::View)
                         ->OnEntityRemoved.Subscribe([this](GameEntity&, int, void* view) {
                             Return(static_cast<ViewComponent*>(view)->Go.Get());
                         });
    }
    void TearDown() override {
        returning_.End();
        if (root_) root_->Destroy();
    }

private:
    bool Filter(GameEntity&) override { return root_ != nullptr; }

    void React(std::span<GameEntity* const> carts) override {
        for (GameEntity* cart : carts) {
            if (cart->hasResourceCollector() && cart->hasPosition()) {
                if (!ViewOf(*cart)) cart->ReplaceView(pool_->Get());
                ViewOf(*cart)->SetHighlighted(IsSelected(contexts_, *cart));
            } else if (cart->hasView()) {
                cart->RemoveView();
            }
        }
    }

    void Return(SceneObject* object) {
        if (!object || object->Parent() != root_) return;
        object->Get<ResourceCollectorView>()->Reset();
        pool_->Return(object);
    }

    Contexts& contexts_;
    engine::Handle<SceneObject> root_;
    std::unique_ptr<ObjectPoolGo> pool_;
    engine::Subscription returning_;
};
SYSTEM(RenderResourceCollectorSystem)

/// Keeps the carts on the ground, on bridges and in tunnels. They are seen where the land is.
class RenderResourceCollectorPositionSystem : public IExecuteSystem {
public:
    explicit RenderResourceCollectorPositionSystem(Contexts& contexts)
        : render_(*contexts.render),
          carts_(contexts.game->GetGroup(
              GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::Position, GameMatcher::View))) {}

    void Execute() override {
        if (!sight_.MayRest()) Place();
    }

private:
    static constexpr float kAboveGround = 0.15f;

    void Place() {
        if (!render_.hasTerrainRenderGrid() || !render_.hasTerrainMap()) return;
        for (const GameEntity* cart : carts_->GetEntities()) {
            SceneObject* object = cart->view().Go.Get();
            if (!object) continue;
            const auto place = PlaceOf(*cart);
            object->SetActive(place.has_value());
            if (!place) continue;
            object->SetLocalPosition(*place);
            if (IsArriving(*cart)) ViewOf(*cart)->TurnAlongTheEdge();
        }
    }
    void MakeGood() {
        Place();
        for (const GameEntity* cart : carts_->GetEntities()) {
            if (ResourceCollectorView* view = ViewOf(*cart)) view->FinishTurning();
        }
    }

    /// Or there already.
    static bool IsArriving(const GameEntity& cart) {
        constexpr float kNear = 0.3f;  // in steps between cells
        if (!cart.hasMoverDestination() || !cart.hasPath()) return true;
        const PathComponent& path = cart.path();
        const auto& points = cart.moverDestination().Destinations;
        if (static_cast<size_t>(path.Index) + 1 < path.Data.size() || points.empty()) return false;
        const Vector3 place = cart.position().Pos;
        return std::hypot(points.back().x - place.x, points.back().y - place.y) < kNear;
    }

    /// None where the land is out of view or undiscovered.
    std::optional<Vector3> PlaceOf(const GameEntity& cart) const {
        const HexCoord cell = GridEntityExt::GetCellPositionRounded(cart);
        const HexCell3D* view = GridExt::SafeGet(render_.terrainRenderGrid().Grid, cell).Get();
        if (!view || !view->IsVisible() || view->IsHidden()) return {};
        Vector3 place = render_.terrainMap().Map->GridToWorld(cart.position().Pos);
        place.y = render_.hasCellElevationCache() ? render_.cellElevationCache().Data.ValueOr(cell, 0) : 0;
        const BuildingType building = view->BuildingType();
        if (std::ranges::count(BuildingTypeTools::TUNNELS, building)) {
            place.z += 0.05f;
        } else {
            place.y += kAboveGround;
            if (std::ranges::count(BuildingTypeTools::BRIDGES, building))
                place.y += Arch(place - view->Object().Position());
        }
        return place;
    }

    /// How far a bridge has risen there.
    static float Arch(Vector3 fromMiddle) {
        const float distance = fromMiddle.x * fromMiddle.x + fromMiddle.z * fromMiddle.z;
        return 0.25f * engine::Clamp01((distance - 0.9f) / -0.77f);
    }

    RenderContext& render_;
    Group<GameEntity>* carts_;
    MapSight sight_{[this] { MakeGood(); }};
};
SYSTEM(RenderResourceCollectorPositionSystem)

/// Turns a cart to the point that it drives to.
class RenderResourceCollectorHeadingSystem : public ReactiveSystem<GameEntity> {
public:
    explicit RenderResourceCollectorHeadingSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::MoverDestination, GameMatcher::Mover))),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& cart) override { return cart.isEnabled() && !cart.isDestroy(); }

    void React(std::span<GameEntity* const> carts) override {
        if (!contexts_.render->hasTerrainMap()) return;
        const MyGridMap& map = *contexts_.render->terrainMap().Map;
        for (const GameEntity* cart : carts) {
            ResourceCollectorView* view = ViewOf(*cart);
            if (!view || !cart->hasResourceCollector()) continue;
            view->SetHighlighted(IsSelected(contexts_, *cart));
            if (!cart->hasPosition() || !cart->hasMoverDestination() || !cart->hasMover()) continue;
            const auto& points = cart->moverDestination().Destinations;
            const auto index = static_cast<size_t>(cart->mover().Index);
            if (index >= points.size()) continue;
            view->TurnTowards(map.GridToWorld(Vector3{points[index].x, points[index].y, 0}) -
                              map.GridToWorld(cart->position().Pos));
        }
    }

    Contexts& contexts_;
};
SYSTEM(RenderResourceCollectorHeadingSystem)

/// Shows what the carts carry, unless the player does not want to see it.
class RenderResourceCollectorLoadSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit RenderResourceCollectorLoadSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(kLoadedCart)), contexts_(contexts) {}

    void Initialize() override {
        settings_ =
            contexts_.appState->GetGroup(AppStateMatcher::SystemSettings)->OnEntityAdded.Subscribe([this](auto&&...) {
                if (!AreLoadsHidden()) return;
                for (const GameEntity* cart : contexts_.game->GetGroup(kLoadedCart)->GetEntities()) {
                    if (ResourceCollectorView* view = ViewOf(*cart)) view->SetResources({});
                }
            });
    }

private:
    bool Filter(GameEntity&) override { return true; }

    void React(std::span<GameEntity* const> carts) override {
        const bool isHidden = AreLoadsHidden();
        for (const GameEntity* cart : carts) {
            ResourceCollectorView* view = ViewOf(*cart);
            if (!view) continue;
            view->SetResources(isHidden || !cart->hasResourceTable() ? ResourceList() : cart->resourceTable().Amount);
        }
    }

    bool AreLoadsHidden() const {
        return contexts_.appState->hasSystemSettings() && contexts_.appState->systemSettings().HideCartLoad;
    }

    Contexts& contexts_;
    engine::Subscription settings_;
};
SYSTEM(RenderResourceCollectorLoadSystem)

/// Marks the carts that pass the selected cell, for each cell anew.
class RenderResourceCollectorHighlighterSystem : public ReactiveSystem<InputEntity> {
public:
    explicit RenderResourceCollectorHighlighterSystem(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::SelectedGridCell, GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          carts_(contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::View))) {}

private:
    bool Filter(InputEntity&) override { return true; }

    void React(std::span<InputEntity* const>) override {
        for (const GameEntity* cart : carts_->GetEntities()) {
            if (ResourceCollectorView* view = ViewOf(*cart)) view->SetHighlighted(IsSelected(contexts_, *cart), true);
        }
    }

    Contexts& contexts_;
    Group<GameEntity>* carts_;
};
SYSTEM(RenderResourceCollectorHighlighterSystem)

}  // namespace game
