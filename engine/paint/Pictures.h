#pragma once
#include <string_view>

#include "engine/paint/VectorPicture.h"

namespace engine::Pictures {

/// The drawing of this name from the files in `assets/sprites`, or none.
const VectorPicture* Find(std::string_view name);
/// What is shown in place of a picture that is missing.
const VectorPicture& Missing();

}  // namespace engine::Pictures
