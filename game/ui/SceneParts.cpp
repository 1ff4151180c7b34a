#include "game/ui/SceneParts.h"

#include "engine/ui/Registered.h"
#include "game/lib/NumberExt.h"
#include "game/lib/NumberFormat.h"

namespace game {

using engine::SceneObject;
using engine::Vector3;

void PanelCamDistanceFader::OnStarted() { camera_ = &CameraPivot::Instance()->Object(); }

void PanelCamDistanceFader::OnFrame() {
    if (!camera_) return;
    const auto isAt = [](Vector3 a, Vector3 b) { return Dot(a - b, a - b) < 1e-10f; };
    const Vector3 camera = camera_->Position(), own = Object().Position();
    if (hasFaded_ && isAt(camera, lastCameraPlace_) && isAt(own, lastOwnPlace_)) return;
    const float distance = std::clamp((camera - own).Length(), MinDistance, MaxDistance);
    group_->SetAlpha(1 - (distance - MinDistance) / (MaxDistance - MinDistance));
    lastCameraPlace_ = camera;
    lastOwnPlace_ = own;
    hasFaded_ = true;
}

void SceneObjectLender::MoveTo(SceneObject* parent) const {
    for (size_t i = 0; parent && i < lendedObjects.size(); ++i) {
        SceneObject* const object = lendedObjects[i].Get();
        if (!object) continue;
        object->SetParent(parent, SceneObject::Keep::LocalPlacement);
        object->SetSiblingIndex(static_cast<int>(i));
    }
}

void StatOldNewElement::SetData(double oldValue, double newValue, std::string_view label, bool isInteger) {
    const auto text = [&](double value) { return isInteger ? FormatNumber(value, "G") : NumberExt::ToIdleNum(value); };
    old_->SetText(text(oldValue));
    new_->SetText(text(newValue));
    label_->SetText(label);
}

const engine::Registered<CameraPivot> kCameraPivot{"CameraPivot"};
const engine::Registered<PanelCamDistanceFader> kPanelCamDistanceFader{
    "PanelCamDistanceFader",
    {{"near", &PanelCamDistanceFader::MinDistance}, {"far", &PanelCamDistanceFader::MaxDistance}}};
const engine::Registered<SceneObjectLender> kSceneObjectLender{"SceneObjectLender"};
const engine::Registered<StatOldNewElement> kStatOldNewElement{"StatOldNewElement"};
const engine::Registered<ResourcePanel> kResourcePanel{"ResourcePanel"};

}  // namespace game
