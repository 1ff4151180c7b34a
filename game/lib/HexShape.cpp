#include "game/lib/HexShape.h"

#include <algorithm>
#include <cstdlib>

namespace game {

bool MyHexShape::Contains(HexCoord p) const {
    const int64_t dx = int64_t{p.x} - centre.x, dy = int64_t{p.y} - centre.y;
    return static_cast<float>(std::max({std::abs(dx), std::abs(dy), std::abs(dx + dy)})) < radius;
}

MyExplicitShape2::MyExplicitShape2(MyHexShape implicitShape, CoordRect storageBounds)
    : implicitShape_(implicitShape), storageBounds_(storageBounds) {
    const HexCoord first = storageBounds.corner, end = first + storageBounds.size;
    for (int32_t y = first.y; y < end.y; ++y) {
        for (int32_t x = first.x; x < end.x; ++x) {
            if (Contains({x, y})) points_.push_back({x, y});
        }
    }
}

}  // namespace game
