#include "game/map/YPosMovement.h"

#include <cmath>
#include <numbers>

#include "engine/base/Random.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"

namespace game {

void YPosMovement::OnCreated() {
    offset_ = engine::Random::Main().Between(0, std::numbers::pi_v<float>);
    mesh_ = Object().Get<engine::MeshRenderer>();
}

void YPosMovement::OnFrame() {
    if (mesh_ && !mesh_->IsVisible()) return;
    // All move in the same small steps, so that there are frames in which nothing does.
    constexpr double kStepsPerSecond = 15;
    const double time = std::floor(engine::Clock::Main().PreciseTime() * kStepsPerSecond) / kStepsPerSecond;
    ValueChanged.Raise(Damp * static_cast<float>(std::sin(time + offset_)));
}

}  // namespace game
