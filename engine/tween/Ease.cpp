#include "engine/tween/Ease.h"

#include <cmath>
#include <numbers>

namespace engine {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kOvershoot = 1.70158f;  // a tenth of the way

float Flash(float t) { return t < 1 / 3.0f ? 3 * t : t < 2 / 3.0f ? 2 - 3 * t : 3 * t - 2; }

float Quad(float t) { return t * t; }
float Cubic(float t) { return t * t * t; }
float Quint(float t) { return t * t * t * t * t; }
float Circ(float t) { return 1 - std::sqrt(1 - t * t); }
float Back(float t) { return t * t * ((kOvershoot + 1) * t - kOvershoot); }
float Elastic(float t) { return -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * kPi / 0.3f); }

/// Four hops, each twice as long and four times as high as the one before; the last ends at its top.
float Bounce(float t) {
    struct Hop {
        float middle, half;
    };
    static constexpr Hop kHops[] = {{0, 1}, {1.5f, 0.5f}, {2.25f, 0.25f}, {2.625f, 0.125f}};
    const float left = (1 - t) * 2.75f;
    for (const auto [middle, half] : kHops)
        if (left < middle + half) return half * half - (left - middle) * (left - middle);
    return 0;
}

}  // namespace

float Evaluate(Ease ease, float t) {
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    if (ease == Ease::Linear) return t;
    if (ease == Ease::Flash) return Flash(t);

    static constexpr float (*kFamilies[])(float) = {Quad, Cubic, Quint, Circ, Back, Elastic, Bounce};
    const int index = static_cast<int>(ease) - static_cast<int>(Ease::InQuad);
    float (*const in)(float) = kFamilies[index / 3];
    switch (index % 3) {
        case 0:
            return in(t);
        case 1:
            return 1 - in(1 - t);
        default:
            return t < 0.5f ? in(2 * t) / 2 : 1 - in(2 - 2 * t) / 2;
    }
}

}  // namespace engine
