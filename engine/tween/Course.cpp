#include "engine/tween/Course.h"

#include <bit>
#include <cmath>
#include <numbers>

#include "engine/base/Math.h"

namespace engine {
namespace {

using Lanes = Course::Lanes;

/// Half a wave out, half a wave to the other side, each lower than the one before.
float Swing(float t, float swings, float elasticity) {
    const float swing = std::floor(t * swings);
    const float height = (1 - swing / swings) * std::sin((t * swings - swing) * std::numbers::pi_v<float>);
    return static_cast<int>(swing) % 2 == 0 ? height : -height * elasticity;
}

/// A fixed number from 0 to 1 for each input.
float Scatter(uint32_t seed) {
    seed = (seed ^ seed >> 16) * 0x7feb352dU;
    seed = (seed ^ seed >> 15) * 0x846ca68bU;
    return static_cast<float>((seed ^ seed >> 16) >> 8) / 0xffffff;
}

/// Where a shaken lane is thrown to in its turn: to the other side each time, and back home in the last.
float Throw(uint32_t seed, int lane, int turn, float turns) {
    if (turn <= 0 || static_cast<float>(turn) >= turns) return 0;
    const uint32_t laneSeed = seed * 4 + static_cast<uint32_t>(lane);
    const bool left = (turn % 2 == 0) != (Scatter(laneSeed) < 0.5f);
    const float far = 0.4f + 0.6f * Scatter(laneSeed * 64 + static_cast<uint32_t>(turn));
    return (left ? -far : far) * (1 - static_cast<float>(turn - 1) / turns);
}

float Tremble(uint32_t seed, int lane, float t, float turns) {
    const float turn = std::floor(t * turns);
    const float part = t * turns - turn;
    const int from = static_cast<int>(turn);
    return Lerp(Throw(seed, lane, from, turns), Throw(seed, lane, from + 1, turns), part * part * (3 - 2 * part));
}

Quaternion AsQuaternion(const Lanes& lanes) { return std::bit_cast<Quaternion>(lanes); }

Lanes Turned(const Lanes& start, const Lanes& axis, float share) {
    const Vector3 turn{axis[0], axis[1], axis[2]};
    return std::bit_cast<Lanes>(AsQuaternion(start) * Quaternion::AroundAxis(turn, turn.Length() * share));
}

}  // namespace

Lanes Course::At(float t, int rounds) const {
    Lanes value = start;
    if (path == Path::Shake) {
        for (int lane = 0; lane < 4; ++lane) value[lane] += end[lane] * Tremble(seed, lane, t, swings);
        return value;
    }
    const float done =
        path == Path::Punch ? Swing(t, swings, elasticity) : static_cast<float>(rounds) + Evaluate(ease, t);
    if (kind == Kind::Turn) return Turned(start, end, done);
    if (kind == Kind::Rotation) return std::bit_cast<Lanes>(Slerp(AsQuaternion(start), AsQuaternion(end), done));
    if (path == Path::Punch) {
        for (int lane = 0; lane < 4; ++lane) value[lane] += end[lane] * done;
        return value;
    }
    if (t == 1 && rounds == 0) return end;  // exactly
    for (int lane = 0; lane < 4; ++lane) value[lane] += (end[lane] - value[lane]) * done;
    if (path == Path::Jump) value[1] += height * 4 * t * (1 - t);
    return value;
}

void Course::ResolveRelativeEnd() {
    if (kind == Kind::Turn || path == Path::Punch || path == Path::Shake) return;  // these ends always are distances
    if (kind == Kind::Rotation) {
        end = std::bit_cast<Lanes>(AsQuaternion(start) * AsQuaternion(end));
        return;
    }
    for (int lane = 0; lane < 4; ++lane) end[lane] += start[lane];
}

}  // namespace engine
