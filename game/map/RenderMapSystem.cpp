#include <cmath>
#include <unordered_set>

#include "engine/render/CullingGroup.h"
#include "engine/render/Shader.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/ui/Template.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/GridExt.h"
#include "game/lib/MyGridMap.h"
#include "game/lib/ObjectPoolGo.h"
#include "game/map/HexCell3D.h"
#include "game/rules/frame/System.h"

namespace game {

using engine::Handle;
using engine::SceneObject;

namespace {

SceneObject* GetTerrainRoot() { return engine::Scenes::Find("TerrainRoot"); }

/// Cells are hexagons with corners of radius 1 that point north and south.
Matrix3x3 GridToWorldSpace() {
    const float width = std::sqrt(3.0f);
    return {{{{width, 0, 0}, {width / 2, 1.5f, 0}, {0, 0, 1}}}};
}

}  // namespace

/// Gives every cell of a new world its view. The views of the old one are used again.
class RenderMapSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem, public ITearDownSystem {
public:
    explicit RenderMapSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::TerrainData, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        terrainRoot_ = GetTerrainRoot();
        if (!terrainRoot_) return;
        SceneObject* storage = SceneObject::Create("Storage", terrainRoot_.Get());
        pool_ = std::make_unique<ObjectPoolGo>(*engine::Template::Instantiate("HexCell", storage), *storage);
    }
    void TearDown() override {
        if (contexts_.render->hasTerrainRenderGrid()) contexts_.render->RemoveTerrainRenderGrid();
        if (terrainRoot_) terrainRoot_->Destroy();
    }

private:
    bool Filter(GameEntity& entity) override { return terrainRoot_ && entity.hasTerrainData(); }

    void React(std::span<GameEntity* const>) override {
        ReturnViews();
        GameContext& game = *contexts_.game;
        const Grid2<TerrainType>& terrain = game.terrainData().Data;
        const auto map = std::make_shared<MyGridMap>(GridToWorldSpace());
        Grid2<Handle<HexCell3D>> views(terrain.Shape());
        for (const HexCoord place : terrain.Points()) {
            views[place] = CreateView(place, terrain[place], map->GridToWorld(place),
                                      GridExt::SafeGet(game.terrainEntityGrid().Grid, place).Get());
        }
        contexts_.render->ReplaceTerrainMap(map);
        contexts_.render->ReplaceTerrainRenderGrid(std::move(views));
    }

    void ReturnViews() {
        if (!contexts_.render->hasTerrainRenderGrid()) return;
        const auto& views = contexts_.render->terrainRenderGrid().Grid;
        for (const HexCoord place : views.Points()) {
            HexCell3D* view = views[place].Get();
            if (!view) continue;
            view->Object().SetActive(false);
            view->Reset();
            pool_->Return(&view->Object(), true);
        }
    }

    HexCell3D* CreateView(HexCoord place, TerrainType terrain, engine::Vector3 position, GameEntity* cell) {
        SceneObject* object = pool_->Get();
        object->SetActive(false);
        object->SetParent(GetColumn(place.x), SceneObject::Keep::LocalPlacement);
        object->SetLocalPosition(position);
        object->SetName("(" + std::to_string(place.x) + "," + std::to_string(place.y) + ")");
        auto* view = object->Get<HexCell3D>();
        view->SetCellEntity(cell, *contexts_.viewModel);
        view->SetGridPos(place);
        view->RememberPosition();
        view->SetType(terrain);
        view->SetBuilding(BuildingType::Count);
        return view;
    }

    /// The cells of one x hang together.
    SceneObject* GetColumn(int x) {
        Handle<SceneObject>& column = columns_[x];
        if (!column) column = SceneObject::Create("(" + std::to_string(x) + ",)", terrainRoot_.Get());
        return column.Get();
    }

    Contexts& contexts_;
    Handle<SceneObject> terrainRoot_;
    std::unique_ptr<ObjectPoolGo> pool_;
    std::unordered_map<int, Handle<SceneObject>> columns_;
};
SYSTEM(RenderMapSystem)

/// Switches on only the cells that the camera sees. Seven cells share a sphere.
class CullHexCellSystem : public ReactiveSystem<RenderEntity>, public ITearDownSystem {
public:
    explicit CullHexCellSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.render->CreateCollector(RenderMatcher::TerrainRenderGrid, GroupEvent::AddedOrRemoved)),
          render_(*contexts.render) {}

    void TearDown() override { culling_.reset(); }

private:
    using Views = Grid2<Handle<HexCell3D>>;

    bool Filter(RenderEntity&) override { return true; }

    void React(std::span<RenderEntity* const>) override {
        culling_.reset();
        if (!render_.hasTerrainRenderGrid()) return;
        centers_ = FindCenters(render_.terrainRenderGrid().Grid);
        std::vector<engine::CullingGroup::Sphere> spheres;
        for (const HexCoord center : centers_) spheres.push_back({render_.terrainMap().Map->GridToWorld(center), 3});
        culling_ = std::make_unique<engine::CullingGroup>(std::move(spheres), [this](int index, bool visible) {
            Show(centers_[static_cast<size_t>(index)], visible);
        });
    }

    void Show(HexCoord center, bool visible) {
        const Views& views = render_.terrainRenderGrid().Grid;
        for (const HexCoord step : GridExt::SELF_AND_NEIGHBOURS) {
            HexCell3D* view = GridExt::SafeGet(views, center + step).Get();
            if (!view) continue;
            view->Object().SetActive(visible);
            view->VisibilityChanged(visible);
        }
    }

    /// Cells that lie so that each cell of the map is one of them or beside exactly one.
    static std::vector<HexCoord> FindCenters(const Views& views) {
        constexpr HexCoord kSteps[] = {{3, -2}, {1, -3}, {-2, -1}, {-3, 2}, {-1, 3}, {2, 1}};
        const auto touches = [&](HexCoord place) {
            return std::ranges::any_of(GridExt::SELF_AND_NEIGHBOURS,
                                       [&](HexCoord step) { return views.Contains(place + step); });
        };
        std::vector<HexCoord> centers{HexCoord::Zero};
        std::unordered_set<HexCoord> taken{HexCoord::Zero};
        for (size_t i = 0; i < centers.size(); ++i) {
            if (!views.Contains(centers[i])) continue;
            for (const HexCoord step : kSteps) {
                const HexCoord next = centers[i] + step;
                if (touches(next) && taken.insert(next).second) centers.push_back(next);
            }
        }
        return centers;
    }

    RenderContext& render_;
    std::vector<HexCoord> centers_;
    std::unique_ptr<engine::CullingGroup> culling_;
};
SYSTEM(CullHexCellSystem)

/// Lets foam come and go on the water.
class UpdateGlobalShaderUniforms : public IExecuteSystem {
public:
    void Execute() override {
        static const engine::ParameterId time("_SinTime2");
        engine::Shader::SetGlobal(time, static_cast<float>(std::sin(3 * engine::Clock::Main().PreciseTime())));
    }
};
SYSTEM(UpdateGlobalShaderUniforms)

}  // namespace game
