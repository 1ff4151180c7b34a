#pragma once
#include <cstdint>
#include <random>

namespace engine {

/// Random numbers that the rules of the game do not seed themselves. The same seed gives the same numbers on every
/// machine. The main one is seeded by the application (`--seed N`) and used by the main thread alone.
class Random {
public:
    static Random& Main();

    explicit Random(uint32_t seed) : generator_(seed) {}

    /// A whole number from 0 to below the bound, which is at least 1.
    int Below(int bound) { return static_cast<int>(generator_() % static_cast<uint32_t>(bound)); }
    /// From 0 to below 1.
    double Unit() { return generator_() / 4294967296.0; }
    float Between(float low, float high) { return low + (high - low) * static_cast<float>(Unit()); }
    /// For std::shuffle and the like, whose results may differ between machines.
    std::mt19937& Generator() { return generator_; }

private:
    std::mt19937 generator_;
};

}  // namespace engine
