#pragma once
#include <string_view>

#include "engine/render/Mesh.h"

namespace engine {

/// The meshes by name. They are written solid by solid in the files below `assets/meshes`, whose heads say how, and are
/// built when they are first asked for. A line that makes no sense is told with file and place, and a pink ball stands
/// where it would have put something.
namespace MeshLibrary {

/// Reads one more file, each only once; it may use what earlier ones say.
void Load(std::string_view path);

/// A tile "Farm", the same on other ground "Forest_Farm", or a part "cart"; none when there is no such thing. The
/// category colours what the files paint in `accent` and `trim`; a tile brings its own.
const Mesh* Find(std::string_view name, std::string_view category = {});

}  // namespace MeshLibrary
}  // namespace engine
