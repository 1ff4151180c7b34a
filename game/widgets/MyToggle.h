#pragma once
#include "engine/ui/Toggle.h"
#include "game/widgets/PressFeel.h"

namespace game {

/// The toggle of all templates. It hears the mouse and the first finger.
class MyToggle final : public PressFeel<engine::Toggle> {
public:
    /// The sign is there only while the toggle is on.
    bool SubImageDisableWholeObject = false;

    void OnClick(const engine::PointerEvent& event) override;

protected:
    void ShowValue(bool atOnce) override;
};

}  // namespace game
