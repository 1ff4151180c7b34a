#pragma once
#include <ft2build.h>
#include FT_OUTLINE_H

#include "engine/base/Math.h"
#include "engine/device/Image.h"

namespace engine {

/// Paints the inside of an outline over a picture of premultiplied colours, with smooth edges. The outline is in 64ths
/// of a pixel, y up from the picture's lower left corner.
void FillOutline(FT_Outline& outline, const Color& color, Image& image);

}  // namespace engine
