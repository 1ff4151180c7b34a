#include "game/ui/YPosMovement.h"

#include <cmath>
#include <numbers>

#include "engine/base/Random.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"

namespace game {

void YPosMovement::OnCreated() {
    offset_ = engine::Random::Main().Between(0, std::numbers::pi_v<float>);
    if (auto* mesh = Object().Get<engine::MeshRenderer>())
        Keep(mesh->visibilityChanged.Subscribe([this](bool visible) { SetEnabled(visible); }));
}

void YPosMovement::OnFrame() {
    ValueChanged.Raise(Damp * static_cast<float>(std::sin(engine::Clock::Main().PreciseTime() + offset_)));
}

}  // namespace game
