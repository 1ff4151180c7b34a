#include <gmock/gmock.h>

#include "game/lib/Grid2.h"
#include "game/lib/GridExt.h"
#include "game/lib/MyGridMap.h"

using testing::ElementsAre;

namespace game {
namespace {

std::shared_ptr<const MyExplicitShape2> HexagonOf(int radius) {
    return std::make_shared<MyExplicitShape2>(MyHexShape{HexCoord::Zero, static_cast<float>(radius)},
                                              CoordRect{{1 - radius, 1 - radius}, {2 * radius - 1, 2 * radius - 1}});
}

TEST(HexCoord, PointsRoundToTheirCell) {
    struct {
        float x, y;
        HexCoord cell;
    } const cases[] = {
        {0.5f, 0, {1, 0}},    {-0.5f, 0, {-1, 0}},   {0, 0.5f, {0, 1}},      {0.5f, 0.5f, {1, 0}},
        {0.4f, 0.4f, {0, 1}}, {0.6f, -0.3f, {0, 0}}, {0.5f, -0.5f, {1, -1}},
    };
    for (const auto& [x, y, cell] : cases) EXPECT_EQ(HexMath::Round(x, y), cell) << x << ", " << y;
    EXPECT_EQ(HexMath::Truncate(-0.5f, 2.7f), HexCoord(0, 2));
    EXPECT_EQ(HexMath::Truncate(1e30f, std::nanf("")), HexCoord::Invalid);
}

TEST(HexCoord, DistanceCountsSteps) {
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {2, -1}), 2);
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {1, 1}), 2);
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {-1, 1}), 1);
}

TEST(HexCoord, CellsHaveTheirPlaceInTheWorld) {
    const Matrix3x3 pointyHexes{{{{1, 0, 0}, {0.5f, 0.75f, 0}, {0, 0, 1}}}};
    const MyGridMap map(pointyHexes * Matrix3x3{{{{1.7320508f, 0, 0}, {0, 2, 0}, {0, 0, 1}}}});
    const engine::Vector3 place = map.GridToWorld(HexCoord{2, -1});
    EXPECT_FLOAT_EQ(place.x, 2.5980762f);
    EXPECT_FLOAT_EQ(place.z, -1.5f);
    EXPECT_EQ(map.GridToWorld(engine::Vector3{0, 0, 3}), (engine::Vector3{0, 3, 0}));
    const auto hexagon = HexagonOf(20);
    for (const HexCoord cell : hexagon->Points()) {
        ASSERT_EQ(map.WorldToGridToDiscrete(map.GridToWorld(cell) + engine::Vector3{0.8f, 5, 0}), cell);
    }
}

TEST(Grid, KnowsTheMapInsideItsStorage) {
    Grid2<int> grid(HexagonOf(2));
    EXPECT_THAT(grid.Points(), ElementsAre(HexCoord{0, -1}, HexCoord{1, -1}, HexCoord{-1, 0}, HexCoord{0, 0},
                                           HexCoord{1, 0}, HexCoord{-1, 1}, HexCoord{0, 1}));
    const HexCoord corner{1, 1};
    grid[corner] = 5;
    EXPECT_EQ(grid[corner], 5);
    EXPECT_FALSE(grid.Contains(corner));
    EXPECT_EQ(GridExt::SafeGet(grid, corner), 0);
    EXPECT_THROW(grid[HexCoord(2, 0)], std::out_of_range);
    EXPECT_THROW(grid[HexCoord::Invalid], std::out_of_range);
    EXPECT_FALSE(grid.Contains(HexCoord::Invalid));
}

TEST(Grid, CopiesKeepTheShapeAndPartTheValues) {
    Grid2<int> grid(HexagonOf(3));
    grid[HexCoord::East] = 7;
    Grid2<int> copy = grid.Clone();
    grid[HexCoord::East] = 8;
    EXPECT_EQ(copy[HexCoord::East], 7);
    grid.CloneTo(copy);
    EXPECT_EQ(copy[HexCoord::East], 8);
    EXPECT_EQ(copy.Shape(), grid.Shape());
    Grid2<int> smaller(HexagonOf(2));
    EXPECT_THROW(grid.CloneTo(smaller), std::invalid_argument);
}

}  // namespace
}  // namespace game
