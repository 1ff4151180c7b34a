#pragma once
#include "engine/base/Event.h"
#include "engine/base/Math.h"
#include "engine/scene/Component.h"

namespace game {

/// Notes which cells are tapped, for the next run of the input systems.
class TouchHandler final : public engine::Component {
public:
    void OnCreated() override;
    void OnDisabled() override { taps_.End(); }
    void OnEnabled() override;

private:
    static void Touch(engine::Vector2 pixel);

    engine::Subscription taps_;
};

}  // namespace game
