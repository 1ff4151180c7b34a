#include "game/lib/HexCoord.h"

#include <cmath>

namespace game {

namespace {
float RoundHalfAway(float value) { return std::trunc(value > 0 ? value + 0.5f : value - 0.5f); }

/// Invalid's coordinate for what no integer can hold.
int32_t ToInt(float value) {
    return value >= -0x1p31f && value < 0x1p31f ? static_cast<int32_t>(value) : HexCoord::Invalid.x;
}
}  // namespace

HexCoord HexMath::Round(float x, float y) {
    const float z = -x - y;
    const float rx = RoundHalfAway(x), ry = RoundHalfAway(y), rz = RoundHalfAway(z);
    const float dx = std::abs(rx - x), dy = std::abs(ry - y), dz = std::abs(rz - z);

    if (dx > dy && dx > dz) return {ToInt(-ry - rz), ToInt(ry)};
    if (dy > dz) return {ToInt(rx), ToInt(-rx - rz)};
    return {ToInt(rx), ToInt(ry)};
}

HexCoord HexMath::Truncate(float x, float y) { return {ToInt(x), ToInt(y)}; }

}  // namespace game
