// Sends entities over the map, cell by cell. Whoever gives an entity a GridMoverDestination learns of its arrival by
// the removal of that component; an entity to which no way leads arrives where it stands.

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Logger.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/PathCacheExt.h"

namespace game {
namespace {

/// On the lane that carts keep to: below and to the right of the cell's middle.
void SetNextStopMoverDestination(GameEntity& entity, HexCoord cell) {
    MoverDestination& next = entity.CreateMoverDestination();
    next.Destinations.assign(1, {static_cast<float>(cell.x) + 0.25f, static_cast<float>(cell.y) - 0.45f});
    entity.ReplaceMoverDestination(next);
}

void Stop(GameEntity& entity) {
    if (entity.hasMoverDestination()) entity.RemoveMoverDestination();
}

}  // namespace

/// Plans the way as soon as an entity is sent somewhere.
class ProcessGridMoverDestinationAdded : public ReactiveSystem<GameEntity> {
public:
    explicit ProcessGridMoverDestinationAdded(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::GridMoverDestination).NoneOf(GameMatcher::Waiting),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& entity) override { return entity.isEnabled(); }

    void React(std::span<GameEntity* const> entities) override {
        for (GameEntity* entity : entities) {
            if (!entity->hasGridMoverDestination()) {
                Stop(*entity);
            } else if (entity->hasPosition() && !SetOut(*entity)) {
                Stop(*entity);
                entity->RemoveGridMoverDestination();
            }
        }
    }

    /// Answers whether there is a way to go.
    bool SetOut(GameEntity& entity) {
        const GridMoverDestination& order = entity.gridMoverDestination();
        const HexCoord start = GridEntityExt::GetCellPositionRounded(entity);
        if (start == order.Destination) return false;
        if (order.PreplannedPath) return Follow(entity, *order.PreplannedPath);
        HexPath path = FindPath(start, order.Destination, roads_);
        if (!path) path = FindPath(start, order.Destination, anyLand_);
        return path && Follow(entity, *path);
    }

    static bool Follow(GameEntity& entity, const std::vector<HexCoord>& cells) {
        if (cells.size() < 2) return false;
        SetNextStopMoverDestination(entity, cells[1]);
        PathComponent& path = entity.CreatePath();
        path.Data = cells;
        path.Index = 1;
        entity.ReplacePath(path);
        return true;
    }

    HexPath FindPath(HexCoord start, HexCoord end, const PathBlacklistAndOptions& options) {
        try {
            return PathCacheExt::GetPath(contexts_, start, end, options);
        } catch (const std::exception& error) {
            Logger::Debug(std::string("A cart finds no way: ") + error.what());
            return nullptr;
        }
    }

    Contexts& contexts_;
    const PathBlacklistAndOptions roads_{{}, PfOptions::UnlimitedPathLength};
    /// For whoever stands on land that was lost.
    const PathBlacklistAndOptions anyLand_{
        {}, PfOptions::UnlimitedPathLength | PfOptions::AllowUnowned | PfOptions::AllowVillageTiles};
};
SYSTEM(ProcessGridMoverDestinationAdded)

/// Leads an entity that has reached a cell to the next one of its way.
class ProcessMoverDestinationRemoved : public ReactiveSystem<GameEntity> {
public:
    explicit ProcessMoverDestinationRemoved(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::MoverDestination, GameMatcher::GridMoverDestination),
              GroupEvent::Removed)) {}

private:
    /// One that was sent elsewhere meanwhile is on its way already.
    bool Filter(GameEntity& entity) override {
        return entity.isEnabled() && entity.hasGridMoverDestination() && entity.hasPath() &&
               !entity.hasMoverDestination();
    }

    void React(std::span<GameEntity* const> entities) override {
        for (GameEntity* entity : entities) {
            PathComponent& path = entity->path();
            const auto next = static_cast<size_t>(path.Index + 1);
            if (next < path.Data.size()) {
                ++path.Index;
                SetNextStopMoverDestination(*entity, path.Data[next]);
            } else {
                entity->RemoveGridMoverDestination();
            }
        }
    }
};
SYSTEM(ProcessMoverDestinationRemoved)

}  // namespace game
