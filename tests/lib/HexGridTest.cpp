#include <gmock/gmock.h>

#include "game/lib/Grid2.h"
#include "game/lib/GridExt.h"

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
}

TEST(HexCoord, DistanceCountsSteps) {
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {2, -1}), 2);
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {1, 1}), 2);
    EXPECT_EQ(GridExt::DistanceToPoint({0, 0}, {-1, 1}), 1);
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
