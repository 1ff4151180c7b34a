#pragma once
#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace engine {

/// Adds up the sounds that are playing. Does not allocate; the caller keeps its threads apart.
class Mixer {
public:
    static constexpr int kRate = 44100;  // samples a second, one channel

    /// The samples must stay until the sound has ended. With too many sounds at once the one nearest its end gives way.
    void Start(std::span<const float> samples, float volume);
    void StopAll() { voices_ = {}; }
    /// Overwrites the output with the next samples; loud sums are rounded off instead of cut.
    void Mix(std::span<float> output);

private:
    struct Voice {
        std::span<const float> left;
        float volume = 0;
    };
    std::array<Voice, 16> voices_;
};

}  // namespace engine
