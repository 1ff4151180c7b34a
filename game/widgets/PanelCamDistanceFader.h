#pragma once
#include "engine/ui/Canvas.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Marks the point of the ground around which the camera moves.
class CameraPivot final : public SceneSingleton<CameraPivot> {};

/// Fades its group of widgets in the world with the distance from the camera's pivot.
class PanelCamDistanceFader final : public engine::View {
public:
    float MinDistance = 0, MaxDistance = 1;  // fully there up to the first, gone from the second on

    void OnStarted() override;
    void OnFrame() override;

private:
    engine::Ref<engine::CanvasGroup> group_{this};
    engine::Handle<engine::SceneObject> camera_;
    engine::Vector3 lastCameraPlace_, lastOwnPlace_;
    bool hasFaded_ = false;
};

}  // namespace game
