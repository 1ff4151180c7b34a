#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "engine/paint/VectorPicture.h"

namespace engine {

/// Reads the pictures of an SVG file: each `symbol` is one, named by its id. Known are `g`, `path` (M, L, C, Z),
/// `rect`, `circle` and `ellipse`, with plain colours and strokes; everything outside symbols is skipped. A picture
/// with a fault is left out and the fault told with its line; the others are read all the same.
void ReadSvg(std::string_view file, const std::function<void(std::string name, VectorPicture picture)>& found,
             const std::function<void(int line, std::string fault)>& failed);

}  // namespace engine
