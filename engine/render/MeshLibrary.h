#pragma once
#include <string>
#include <string_view>

#include "engine/render/Mesh.h"

namespace engine {

/// The meshes by name. The files in `assets/meshes` put them together from solids; the head of `tiles.txt` says how. A
/// line that makes no sense is told with file and place, and a pink ball stands where it would have put something.
namespace MeshLibrary {

/// A tile "Farm", the same on other ground "Forest_Farm", a part "cart", or one in the colours of a category
/// "cart/food". Built when it is first asked for; none when there is no such thing.
const Mesh* Find(std::string_view name);

/// Reads one more file, each only once. It may use what earlier ones say; those of the folder come by their names.
void Load(const std::string& path);

}  // namespace MeshLibrary
}  // namespace engine
