/*
 * Turns the distance between a widget and the camera's pivot into the alpha of its group. The
 * pivot's object is fetched once at the start, and frames in which neither has moved are skipped.
 */
#include "game/widgets/PanelCamDistanceFader.h"

#include "engine/ui/Registered.h"

namespace game {

using engine::Vector3;

void PanelCamDistanceFader::OnStarted() { camera_ = &CameraPivot::Instance()->Object(); }

void PanelCamDistanceFader::OnFrame() {
    if (!camera_) return;
    const auto isAt = [](Vector3 a, Vector3 b) { return Dot(a - b, a - b) < 1e-10f; };
    const Vector3 camera = camera_->Position(), own = Object().Position();
    // Compared with the places of the last fade, not of the last frame, so a slow drift adds up
    // until it counts.
    if (hasFaded_ && isAt(camera, lastCameraPlace_) && isAt(own, lastOwnPlace_)) return;
    const float distance = std::clamp((camera - own).Length(), MinDistance, MaxDistance);
    // From 10 to 30, a distance of 15 gives 0.75.
    group_->SetAlpha(1 - (distance - MinDistance) / (MaxDistance - MinDistance));
    lastCameraPlace_ = camera;
    lastOwnPlace_ = own;
    hasFaded_ = true;
}

const engine::Registered<CameraPivot> kCameraPivot{"CameraPivot"};
const engine::Registered<PanelCamDistanceFader> kPanelCamDistanceFader{
    "PanelCamDistanceFader",
    {{"near", &PanelCamDistanceFader::MinDistance}, {"far", &PanelCamDistanceFader::MaxDistance}}};

}  // namespace game
