#include "engine/audio/Mixer.h"

#include <algorithm>
#include <cmath>

namespace engine {

void Mixer::Start(std::span<const float> samples, float volume) {
    const auto shortest = std::min_element(
        voices_.begin(), voices_.end(), [](const Voice& a, const Voice& b) { return a.left.size() < b.left.size(); });
    *shortest = {samples, volume};
}

void Mixer::Mix(std::span<float> output) {
    std::fill(output.begin(), output.end(), 0.0f);
    for (Voice& voice : voices_) {
        const size_t count = std::min(output.size(), voice.left.size());
        for (size_t i = 0; i < count; ++i) output[i] += voice.left[i] * voice.volume;
        voice.left = voice.left.subspan(count);
    }
    for (float& sample : output)
        if (std::abs(sample) > 0.5f) sample = std::copysign(0.5f + 0.5f * std::tanh(2 * std::abs(sample) - 1), sample);
}

}  // namespace engine
