#pragma once
#include "engine/device/Image.h"
#include "engine/render/Mesh.h"

namespace engine {

/// A tile as the interface shows it, on nothing: as wide as the picture and at its lower edge. What towers above the
/// upper edge is cut off. Empty without a graphics context.
Image DrawMeshPicture(const Mesh& mesh, int width, int height);

}  // namespace engine
