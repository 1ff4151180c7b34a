#pragma once
#include <cstdint>
#include <random>

namespace game {

/// The Mersenne Twister MT19937. The same seed gives the same numbers everywhere, and saves rely on it.
class MersenneTwister {
public:
    explicit MersenneTwister(int32_t seed) : bits_(static_cast<uint32_t>(seed)) {}

    /// From 0 to 2147483646.
    int32_t Next();
    /// From 0 to just below 1.
    double NextDouble();

private:
    std::mt19937 bits_;
};

namespace RandomExt {

/// A normally distributed number.
double Gauss(MersenneTwister& random, float mean, float standardDeviation);
/// One between two bounds, in hundredths; the middle is the most likely.
double GaussClamped(MersenneTwister& random, int min, int max);

}  // namespace RandomExt

/// Small variations that are the same in every run.
class RandomProvider {
public:
    /// From 0 to just below the bound.
    int Next(int bound) { return random_.Next() % bound; }
    int Next(int lower, int upper) { return Next(lower, upper, random_.Next()); }
    static int Next(int lower, int upper, int sample) { return lower + sample % (upper - lower); }

private:
    MersenneTwister random_{0};
};

}  // namespace game
