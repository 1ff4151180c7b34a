#pragma once
#include "engine/base/Event.h"
#include "engine/render/MeshList.h"
#include "engine/render/Parameters.h"
#include "engine/scene/Component.h"

namespace engine {

/// Shows a mesh at its object's place.
class MeshRenderer : public Component {
public:
    explicit MeshRenderer(const Mesh* mesh = nullptr) { SetMesh(mesh); }

    void SetMesh(const Mesh* mesh);
    const Mesh* CurrentMesh() const { return mesh_; }
    /// The mesh shader multiplies the paint by "_Color" and adds "_AddColor" to what the light makes of it. The fourth
    /// part of "_AddColor" says how high the mesh is above its object's ground, 1 in full.
    void SetParameters(const ParameterBlock& parameters);

    /// In the world; all zero without a mesh.
    Bounds WorldBounds() const;

    /// Whether the main camera had it in view when the renderer last looked.
    bool IsVisible() const { return isVisible_; }
    /// Told between the frame's late hooks and the drawing, also when the renderer was switched off while it was seen.
    Event<bool> visibilityChanged;

    void OnEnabled() override;
    void OnDisabled() override;

private:
    friend class Scenery;

    const Mesh* mesh_ = nullptr;
    bool isVisible_ = false;

    /// Brings what follows up to date with the object's placement.
    void FollowObject();

    bool isPlaced_ = false;
    uint32_t placementVersion_ = 0;
    MeshInstance instance_;
    Bounds bounds_;
};

}  // namespace engine
