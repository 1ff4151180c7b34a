#pragma once
#include "engine/base/Math.h"

namespace engine {

/// From 1 to 21; texts need 4.5.
float Contrast(const Color& a, const Color& b);

/// The colour, moved towards white or ink just as far as text on this surface needs.
Color Readable(const Color& color, const Color& surface);

}  // namespace engine
