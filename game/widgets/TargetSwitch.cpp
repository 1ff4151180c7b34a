#include "game/widgets/TargetSwitch.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Registered.h"

namespace game {

void TargetSwitch::SetTargets(bool active) const {
    for (const std::string& name : targets.names)
        if (engine::SceneObject* target = Object().Find(name)) target->SetActive(active);
}

const engine::Registered<TargetSwitch> kTargetSwitch{"TargetSwitch", {{"targets", &TargetSwitch::targets}}};
const engine::Registered<DisableOnAwake, TargetSwitch> kDisableOnAwake{"DisableOnAwake"};
const engine::Registered<DisableOnEnable, TargetSwitch> kDisableOnEnable{"DisableOnEnable"};
const engine::Registered<DisableOnStart, TargetSwitch> kDisableOnStart{"DisableOnStart"};
const engine::Registered<ActivateOnStart, TargetSwitch> kActivateOnStart{"ActivateOnStart"};

}  // namespace game
