#pragma once
#include <cmath>
#include <cstdint>

#include "engine/base/Math.h"

namespace engine {

/// Premultiplied, 8 bits each, red in the lowest byte.
inline uint32_t ToPixel(const Color& color) {
    const auto byte = [](float value) { return static_cast<uint32_t>(std::lround(Clamp01(value) * 255)); };
    return byte(color.r * color.a) | byte(color.g * color.a) << 8 | byte(color.b * color.a) << 16 | byte(color.a) << 24;
}

/// A premultiplied pixel at `alpha` / 255 of its strength.
inline uint32_t Faded(uint32_t pixel, uint32_t alpha) {
    if (alpha == 255) return pixel;
    const auto scale = [alpha](uint32_t pair) {
        const uint32_t product = pair * alpha + 0x00800080;
        return (product + (product >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    };
    return scale(pixel & 0x00FF00FF) | scale(pixel >> 8 & 0x00FF00FF) << 8;
}

}  // namespace engine
