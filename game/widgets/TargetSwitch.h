#pragma once
#include "engine/ui/View.h"
#include "game/widgets/NameList.h"

namespace game {

/// Switches the named objects below it on or off, when the name of the class says.
class TargetSwitch : public engine::View {
public:
    NameList targets;

protected:
    void SetTargets(bool active) const;
};
struct DisableOnAwake final : TargetSwitch {
    void OnCreated() override { SetTargets(false); }
};
struct DisableOnEnable final : TargetSwitch {
    void OnEnabled() override { SetTargets(false); }
};
struct DisableOnStart final : TargetSwitch {
    void OnStarted() override { SetTargets(false); }
};
struct ActivateOnStart final : TargetSwitch {
    void OnStarted() override { SetTargets(true); }
};

}  // namespace game
