#include "game/lib/Random.h"

#include <cmath>

#include "game/lib/MathTools.h"

namespace game {

int32_t MersenneTwister::Next() {
    uint32_t sample;
    do {
        sample = static_cast<uint32_t>(bits_()) >> 1;
    } while (sample == 0x7FFFFFFF);
    return static_cast<int32_t>(sample);
}

double MersenneTwister::NextDouble() {
    const auto high = static_cast<double>(static_cast<uint32_t>(bits_()) >> 5);
    const auto low = static_cast<double>(static_cast<uint32_t>(bits_()) >> 6);
    return (high * 67108864 + low) * 0x1p-53;
}

double RandomExt::Gauss(MersenneTwister& random, float mean, float standardDeviation) {
    double u, s;
    do {
        u = 2 * random.NextDouble() - 1;
        const double v = 2 * random.NextDouble() - 1;
        s = u * u + v * v;
    } while (s >= 1 || s == 0);
    return u * double{standardDeviation} * std::sqrt(std::log(s) * -2 / s) + double{mean};
}

double RandomExt::GaussClamped(MersenneTwister& random, int min, int max) {
    // In single precision step by step: stored seeds must give the same rolls for ever.
    const float deviation = (static_cast<float>(max) - static_cast<float>(min)) * 0.25f;
    const float mean = static_cast<float>(max - min) * 0.5f + static_cast<float>(min);
    const double roll = MathTools::Clamp(Gauss(random, mean, deviation), double(min), double(max));
    return static_cast<float>(MathTools::Round(roll * 100) / 100);
}

}  // namespace game
