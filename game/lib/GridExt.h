#pragma once
#include <array>
#include <cstdint>
#include <cstdlib>

#include "engine/base/Math.h"
#include "game/lib/HexCoord.h"

/// Tables and distances of the hex grid.
namespace game::GridExt {

inline constexpr auto& NEIGHBOURS = kHexDirections;
inline constexpr std::array SELF_AND_NEIGHBOURS{HexCoord::Zero,      HexCoord::East, HexCoord::NorthEast,
                                                HexCoord::NorthWest, HexCoord::West, HexCoord::SouthWest,
                                                HexCoord::SouthEast};
inline constexpr std::array NEIGHBOURS_CLOCKWISE{HexCoord::SouthEast, HexCoord::SouthWest, HexCoord::West,
                                                 HexCoord::NorthWest, HexCoord::NorthEast, HexCoord::East};

/// Corners of a cell from its centre in world x and z. The side from corner k to the next faces
/// NEIGHBOURS_CLOCKWISE[k].
inline constexpr std::array<engine::Vector2, 6> HEX_POINTS{
    {{0.8660254f, -0.5f}, {0, -1}, {-0.8660254f, -0.5f}, {-0.8660254f, 0.5f}, {0, 1}, {0.8660254f, 0.5f}}};

/// How many steps lie between two cells.
constexpr int32_t DistanceToPoint(HexCoord a, HexCoord b) {
    const int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y;
    const auto size = [](int64_t value) { return value < 0 ? -value : value; };
    return static_cast<int32_t>((size(dx) + size(dy) + size(dx + dy)) / 2);
}
/// Ranks by x and y alone: two cells at the same distance may differ in it.
constexpr int32_t SqrMagnitude(HexCoord p) {
    const auto x = static_cast<uint32_t>(p.x), y = static_cast<uint32_t>(p.y);
    return static_cast<int32_t>(x * x + y * y);
}

/// The value of a cell; the default one (none, for pointers) outside the map.
template <class Grid>
auto SafeGet(const Grid& grid, HexCoord p) {
    return grid.Contains(p) ? grid[p] : typename Grid::Value{};
}

}  // namespace game::GridExt
