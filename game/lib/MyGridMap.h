#pragma once
#include <array>

#include "engine/base/Math.h"
#include "game/lib/HexCoord.h"

namespace game {

/// Maps a point as a row: p * M.
struct Matrix3x3 {
    std::array<engine::Vector3, 3> rows{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

    Matrix3x3 Inverse() const;
    friend Matrix3x3 operator*(const Matrix3x3& a, const Matrix3x3& b);
    friend engine::Vector3 operator*(engine::Vector3 p, const Matrix3x3& m) {
        return p.x * m.rows[0] + p.y * m.rows[1] + p.z * m.rows[2];
    }
};

/// Leads from the grid (x, y and height, a cell at its coordinates) to the world and back. The grid lies in the world's
/// x and z; its height is the world's y.
class MyGridMap {
public:
    explicit MyGridMap(const Matrix3x3& gridToWorldSpaceMap)
        : gridToWorld_(gridToWorldSpaceMap), worldToGrid_(gridToWorldSpaceMap.Inverse()) {}

    engine::Vector3 GridToWorld(engine::Vector3 grid) const { return Swapped(grid * gridToWorld_); }
    engine::Vector3 GridToWorld(HexCoord cell) const {
        return GridToWorld({static_cast<float>(cell.x), static_cast<float>(cell.y), 0});
    }
    engine::Vector3 WorldToGrid(engine::Vector3 world) const { return Swapped(world) * worldToGrid_; }
    /// The cell below or above a point of the world.
    HexCoord WorldToGridToDiscrete(engine::Vector3 world) const {
        const engine::Vector3 grid = WorldToGrid(world);
        return HexMath::Round(grid.x, grid.y);
    }

private:
    static engine::Vector3 Swapped(engine::Vector3 p) { return {p.x, p.z, p.y}; }

    Matrix3x3 gridToWorld_, worldToGrid_;
};

}  // namespace game
