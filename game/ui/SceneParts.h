#pragma once
#include <string_view>
#include <vector>

#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "game/lib/SceneSingleton.h"

// Small parts of scenes and views.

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

/// Borrows objects while it is enabled: they stand below the target, in their order, and return afterwards.
class SceneObjectLender final : public engine::Component {
public:
    engine::Handle<engine::SceneObject> originalParent, targetParent;
    std::vector<engine::Handle<engine::SceneObject>> lendedObjects;

    void OnEnabled() override { MoveTo(targetParent.Get()); }
    void OnDisabled() override { MoveTo(originalParent.Get()); }

private:
    void MoveTo(engine::SceneObject* parent) const;
};

/// A row with a name and two values, before and after.
class StatOldNewElement final : public engine::View {
public:
    void SetData(double oldValue, double newValue, std::string_view label, bool isInteger);

private:
    engine::Ref<engine::Label> old_{this, "old"}, new_{this, "new"}, label_{this, "label"};
};

/// Marks the panel with the counters of the main screen.
class ResourcePanel final : public engine::Component {};

}  // namespace game
