// Moves entities in straight lines from point to point, in the coordinates of the grid: the middle of a cell lies at
// its x and y, and a step from there to the next cell has length 1.

#include <array>
#include <cmath>
#include <limits>

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/frame/System.h"

namespace game {

using engine::Vector2;

namespace {

Vector2 PlaceOf(const GameEntity& entity) { return {entity.position().Pos.x, entity.position().Pos.y}; }

/// From the foot of a ramp over the middle to the foot on the other side.
using Crossing = std::array<Vector2, 3>;
struct ConnectorLane {
    HexCoord axis;
    Crossing up, down;  // along the coordinate that grows, and against it
};
constexpr ConnectorLane kConnectorLanes[] = {
    {HexCoord::East,
     {{{-0.55f, -0.08f}, {0, -0.08f}, {0.48f, -0.08f}}},
     {{{0.75f, -0.08f}, {0, -0.08f}, {-0.43f, -0.08f}}}},
    {HexCoord::SouthEast, {{{0.57f, -0.59f}, {0, 0}, {-0.25f, 0.25f}}}, {{{-0.25f, 0.25f}, {0, 0}, {0.46f, -0.5f}}}},
    {HexCoord::SouthWest, {{{0.03f, -0.49f}, {0, 0}, {0.03f, 0.33f}}}, {{{0.03f, 0.33f}, {0, 0}, {0.03f, -0.49f}}}},
};

const Crossing& CrossingOf(HexCoord axis, Vector2 way) {
    for (const ConnectorLane& lane : kConnectorLanes) {
        if (lane.axis == axis) return (axis == HexCoord::East ? way.x : way.y) > 0 ? lane.up : lane.down;
    }
    throw std::invalid_argument("No bridge or tunnel runs that way");
}

}  // namespace

/// Bends the way to the next cell around what stands there, and finds the speed of each piece.
class MoverUpdateMoveVectorSystem : public ReactiveSystem<GameEntity> {
public:
    explicit MoverUpdateMoveVectorSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::MoverDestination)), contexts_(contexts) {}

private:
    bool Filter(GameEntity& entity) override { return entity.hasPosition() && entity.hasMoverDestination(); }

    void React(std::span<GameEntity* const> entities) override {
        for (GameEntity* entity : entities) {
            std::vector<Vector2>& points = entity->moverDestination().Destinations;
            if (points.empty()) {
                entity->isDestroy(true);
                continue;
            }
            const Vector2 place = PlaceOf(*entity);
            if (points.size() == 1) Bend(place, points);

            Mover& mover = entity->CreateMover();
            mover.Index = 0;
            mover.MoveVector.clear();
            const float speed = entity->hasResourceCollector() ? BalanceTools::ResourceCollectorSpeed(contexts_) : 1;
            Vector2 from = place;
            for (const Vector2 point : points) {
                mover.MoveVector.push_back(Velocity(point - from, speed));
                from = point;
            }
            entity->ReplaceMover(mover);
        }
    }

    void Bend(Vector2 place, std::vector<Vector2>& points) const {
        const Vector2 goal = points[0];
        const HexCoord next = HexMath::Round(goal.x, goal.y), own = HexMath::Round(place.x, place.y);
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, next);
        if (!cell) return;
        if (GridEntityExt::IsLandConnector(*cell)) {
            const Vector2 middle{static_cast<float>(next.x), static_cast<float>(next.y)};
            points.clear();
            for (const Vector2 point : CrossingOf(GridEntityExt::GetLandConnectorDirection(*cell), goal - place)) {
                points.push_back(middle + point);
            }
        } else if (own.y == next.y && std::abs(next.x - own.x) == 1) {
            const float side = goal.x > static_cast<float>(own.x) ? -0.45f : 0.45f;
            points.insert(points.begin(), goal + Vector2{side, 0.17f});
        }
    }

    static Vector2 Velocity(Vector2 way, float speed) {
        const float z = way.x + way.y;
        const float length = std::sqrt((way.x * way.x + way.y * way.y + z * z) / 2);
        return (length == 0 || length == 1 ? way : way / length) * speed;
    }

    Contexts& contexts_;
};
SYSTEM(MoverUpdateMoveVectorSystem)

/// Moves by the game time that has passed since its last run.
class MoveMoverSystem : public IInitializeSystem, public IExecuteSystem {
public:
    explicit MoveMoverSystem(Contexts& contexts)
        : game_(*contexts.game),
          movers_(game_.GetGroup(GameMatcher::AllOf(GameMatcher::Mover, GameMatcher::Position))) {}

    void Initialize() override { lastTime_ = kNever; }

    void Execute() override {
        const float now = GameContextExt::GetGameTime(game_);
        const float passed = now - std::min(lastTime_, now);  // a time leap sets the clock back
        lastTime_ = now;
        if (passed == 0) return;
        for (GameEntity* entity : movers_->GetEntities()) Move(*entity, passed);
    }

private:
    static constexpr float kNever = std::numeric_limits<float>::infinity();
    static constexpr float kJump = 50;  // the square of the distance from which on nobody drives

    static void Move(GameEntity& entity, float seconds) {
        if (!entity.hasMoverDestination()) return entity.RemoveMover();
        const std::vector<Vector2>& points = entity.moverDestination().Destinations;
        Mover& mover = entity.mover();
        const auto index = static_cast<size_t>(mover.Index);
        if (index >= points.size() || points.size() != mover.MoveVector.size()) return entity.isDestroy(true);

        engine::Vector3& place = entity.position().Pos;
        const Vector2 step = mover.MoveVector[index] * seconds;
        const float left = Square(points[index] - PlaceOf(entity)), reach = Square(step);
        if (left > reach && reach != 0 && left <= kJump) {
            place.x += step.x;
            place.y += step.y;
            return;
        }
        place = {points[index].x, points[index].y, 0};
        if (index + 1 < points.size()) {
            ++mover.Index;
            entity.ReplaceMover(mover);
            Move(entity, seconds);  // towards each point it may go the whole way
        } else {
            entity.RemoveMover();
            entity.RemoveMoverDestination();
        }
    }
    static float Square(Vector2 way) { return way.x * way.x + way.y * way.y; }

    GameContext& game_;
    Group<GameEntity>* movers_;
    float lastTime_ = kNever;
};
SYSTEM(MoveMoverSystem)

}  // namespace game
