// Open land lies highest, land that can be claimed a step below, everything else deep down.

#include <set>

#include "engine/base/Log.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/lib/GridExt.h"
#include "game/map/HexCell3D.h"
#include "game/rules/frame/System.h"

namespace game {

/// Keeps the height of every cell. Locked land lies below its highest neighbour, so a change may run on.
class UpdateCellElevationCacheSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit UpdateCellElevationCacheSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::LockState, GroupEvent::AddedOrRemoved)),
          game_(*contexts.game),
          render_(*contexts.render) {}

    void Initialize() override {
        newWorld_ = game_.GetGroup(GameMatcher::TerrainEntityGrid)->OnEntityAdded.Subscribe([this](auto&&...) {
            if (render_.hasCellElevationCache()) render_.RemoveCellElevationCache();
        });
    }

private:
    static constexpr float kOpen = 0, kClaimable = -0.7f, kFalloff = 3, kLowest = -1.65f, kUnknown = -100;

    using Heights = OrderedMap<HexCoord, float>;
    struct Lower {  // reads the heights, so a cell leaves the queue before its height changes
        const Heights* heights;
        bool operator()(HexCoord a, HexCoord b) const {
            return std::tuple(heights->at(a), a.x, a.y) < std::tuple(heights->at(b), b.x, b.y);
        }
    };
    using Queue = std::set<HexCoord, Lower>;

    bool Filter(GameEntity& cell) override {
        return cell.isEnabled() && cell.hasPosition() && game_.hasTerrainEntityGrid();
    }

    void React(std::span<GameEntity* const> cells) override {
        if (!render_.hasCellElevationCache()) render_.SetCellElevationCache({});
        Heights& heights = render_.cellElevationCache().Data;
        bool changed = heights.empty();
        if (heights.empty()) Fill(heights);

        Queue queue(Lower{&heights});
        for (const GameEntity* cell : cells) {
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            if (heights.contains(place)) changed |= SetHeight(heights, queue, place, TargetHeight(*cell, heights));
        }
        changed |= Propagate(heights, queue);
        if (changed) render_.ReplaceCellElevationCache(render_.cellElevationCache());
    }

    void Fill(Heights& heights) {
        for (const HexCoord place : game_.terrainData().Data.Points()) {
            const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, place);
            if (!cell) {
                heights[place] = kLowest;  // beyond the map
            } else if (GridEntityExt::IsLocked(*cell) && !IsTower(*cell)) {
                heights[place] = kUnknown;
            } else {
                heights[place] = TargetHeight(*cell, heights);
            }
        }
    }

    static bool IsTower(const GameEntity& cell) {
        return GridEntityExt::GetBuildingType(&cell) == BuildingType::PortalTower;
    }

    float TargetHeight(const GameEntity& cell, const Heights& heights) const {
        if (IsTower(cell)) return kOpen;
        if (GridEntityExt::IsLocked(cell)) return LockedHeight(GridEntityExt::GetCellPosition(cell), heights);
        return GridEntityExt::IsUnlockable(cell) ? kClaimable : kOpen;
    }

    static float LockedHeight(HexCoord place, const Heights& heights) {
        float highest = std::numeric_limits<float>::lowest();
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            if (const float* height = heights.Find(place + direction)) highest = std::max(highest, *height);
        }
        return std::max(highest - kFalloff, kLowest);
    }

    static bool SetHeight(Heights& heights, Queue& queue, HexCoord place, float height) {
        if (heights.at(place) == height) return false;
        queue.erase(place);
        heights[place] = height;
        queue.insert(place);
        return true;
    }

    bool Propagate(Heights& heights, Queue& queue) {
        constexpr int kMostSteps = 100'000;
        bool changed = false;
        for (int step = 0; !queue.empty(); ++step) {
            if (step == kMostSteps) {
                engine::Log::Error("endless");
                break;
            }
            const HexCoord place = *queue.begin();
            for (const HexCoord direction : GridExt::NEIGHBOURS) {
                const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, place + direction);
                if (!cell || !GridEntityExt::IsLocked(*cell) || IsTower(*cell)) continue;
                changed |= SetHeight(heights, queue, place + direction, LockedHeight(place + direction, heights));
            }
            queue.erase(place);
        }
        return changed;
    }

    GameContext& game_;
    RenderContext& render_;
    engine::Subscription newWorld_;
};
SYSTEM(UpdateCellElevationCacheSystem)

class RenderCellElevationSystem : public ReactiveSystem<RenderEntity> {
public:
    explicit RenderCellElevationSystem(Contexts& contexts)
        : ReactiveSystem(contexts.render->CreateCollector(RenderMatcher::CellElevationCache)),
          render_(*contexts.render) {}

private:
    bool Filter(RenderEntity& entity) override { return entity.isEnabled() && entity.hasCellElevationCache(); }

    void React(std::span<RenderEntity* const>) override {
        if (!render_.hasTerrainRenderGrid()) return;
        const auto& views = render_.terrainRenderGrid().Grid;
        for (const auto& [place, height] : render_.cellElevationCache().Data) {
            if (HexCell3D* view = GridExt::SafeGet(views, place).Get()) view->SetHeight(height);
        }
    }

    RenderContext& render_;
};
SYSTEM(RenderCellElevationSystem)

}  // namespace game
