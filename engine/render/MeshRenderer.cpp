/*
 * Keeps one object's mesh ready as an instance and renews it only after a change. SetMesh and
 * SetParameters clear isPlaced_; FollowObject looks at this and at the object's placement version
 * before it packs the matrix and works out the bounds again. Enabling adds the renderer to the
 * scenery, disabling removes it.
 */
#include "engine/render/MeshRenderer.h"

#include <algorithm>

#include "engine/render/Scenery.h"
#include "engine/scene/SceneObject.h"

namespace engine {
namespace {

Vector4 AsVector(Color color) { return {color.r, color.g, color.b, color.a}; }
Color AsColor(Vector4 v) { return {v.x, v.y, v.z, v.w}; }

}  // namespace

void MeshRenderer::SetMesh(const Mesh* mesh) {
    mesh_ = mesh;
    isPlaced_ = false;
}

void MeshRenderer::SetParameters(const ParameterBlock& parameters) {
    static const ParameterId color("_Color"), addColor("_AddColor");
    // Parameters that are not given fall back to the colours of a fresh instance.
    const MeshInstance usual;
    const Color newColor = AsColor(parameters.Get(color, AsVector(usual.color)));
    const Color newAddColor = AsColor(parameters.Get(addColor, AsVector(usual.addColor)));
    if (newColor == instance_.color && newAddColor == instance_.addColor) return;
    instance_.color = newColor;
    instance_.addColor = newAddColor;
    isPlaced_ = false;
}

Bounds MeshRenderer::WorldBounds() const {
    if (!mesh_) return {};
    const Matrix4& place = Object().LocalToWorld();
    const auto extent = [&](size_t row) {
        // A matrix row tells how much each local axis adds to one world axis. A square with
        // half-sizes of 1, turned by 45 degrees, thus reaches 1.41.
        return mesh_->Box().ReachAlong({place.m[row], place.m[4 + row], place.m[8 + row]});
    };
    return {place.TransformPoint(mesh_->Box().center), {extent(0), extent(1), extent(2)}};
}

void MeshRenderer::OnEnabled() { Scenery::Main().Add(*this); }
void MeshRenderer::OnDisabled() { Scenery::Main().Remove(*this); }

void MeshRenderer::FollowObject() {
    const Matrix4& place = Object().LocalToWorld();
    const uint32_t version = Object().PlacementVersion();
    if (isPlaced_ && version == placementVersion_) return;
    isPlaced_ = true;
    placementVersion_ = version;
    instance_.Place(place);
    bounds_ = WorldBounds();
}

}  // namespace engine
