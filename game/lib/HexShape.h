#pragma once
#include <cstdint>
#include <vector>

#include "game/lib/HexCoord.h"

namespace game {

/// All cells less than `radius` steps from the centre.
struct MyHexShape {
    HexCoord centre;
    float radius = 0;

    bool Contains(HexCoord p) const;
};

/// The cells from `corner` on, `size` to each side.
struct CoordRect {
    HexCoord corner, size;

    constexpr bool Contains(HexCoord p) const {
        const HexCoord place = p - corner;
        return place.x >= 0 && place.x < size.x && place.y >= 0 && place.y < size.y;
    }
    friend bool operator==(const CoordRect&, const CoordRect&) = default;
};

/// A hexagon of cells inside the rectangle in which grids store their values. Never changes, so grids share it.
class MyExplicitShape2 {
public:
    MyExplicitShape2(MyHexShape implicitShape, CoordRect storageBounds);

    /// Row by row: ascending y, then ascending x.
    const std::vector<HexCoord>& Points() const { return points_; }
    const CoordRect& Bounds() const { return storageBounds_; }
    bool Contains(HexCoord p) const { return implicitShape_.Contains(p); }

private:
    MyHexShape implicitShape_;
    CoordRect storageBounds_;
    std::vector<HexCoord> points_;
};

}  // namespace game
