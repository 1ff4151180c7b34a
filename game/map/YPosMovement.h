#pragma once
#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace engine {
class MeshRenderer;
}

namespace game {

/// A value that bobs up and down, for water tiles and the like. It rests while its object's mesh is out of sight.
class YPosMovement final : public engine::Component {
public:
    engine::Event<float> ValueChanged;
    float Damp = 0.05f;

    void OnCreated() override;
    void OnFrame() override;

private:
    engine::Handle<engine::MeshRenderer> mesh_;
    float offset_ = 0;  // no two move in step
};

}  // namespace game
