#include "game/lib/HexCoord.h"

#include <cmath>

namespace game {

namespace {
float RoundHalfAway(float value) { return std::trunc(value > 0 ? value + 0.5f : value - 0.5f); }
}  // namespace

HexCoord HexMath::Round(float x, float y) {
    const float z = -x - y;
    const float rx = RoundHalfAway(x), ry = RoundHalfAway(y), rz = RoundHalfAway(z);
    const float dx = std::abs(rx - x), dy = std::abs(ry - y), dz = std::abs(rz - z);

    HexCoord rounded{static_cast<int32_t>(rx), static_cast<int32_t>(ry)};
    if (dx > dy && dx > dz) {
        rounded.x = static_cast<int32_t>(-ry - rz);
    } else if (dy > dz) {
        rounded.y = static_cast<int32_t>(-rx - rz);
    }
    return rounded;
}

}  // namespace game
