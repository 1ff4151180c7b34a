#include "engine/paint/Contrast.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kEnough = 4.5f;
constexpr Color kInk = Color::Hex(0x2A1A1D);

float Luminance(const Color& color) {
    const auto light = [](float v) { return v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f); };
    return 0.2126f * light(color.r) + 0.7152f * light(color.g) + 0.0722f * light(color.b);
}

}  // namespace

float Contrast(const Color& a, const Color& b) {
    const auto [dark, light] = std::minmax({Luminance(a), Luminance(b)});
    return (light + 0.05f) / (dark + 0.05f);
}

Color Readable(const Color& color, const Color& surface) {
    const Color goal = Contrast(Color{}, surface) > Contrast(kInk, surface) ? Color{} : kInk;
    Color result = color;
    for (int step = 1; step <= 16 && Contrast(result, surface) < kEnough; ++step) {
        result = Lerp(color, goal, static_cast<float>(step) / 16).WithAlpha(color.a);
    }
    return result;
}

}  // namespace engine
