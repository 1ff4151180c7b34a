#pragma once
#include "game/widgets/PressFeel.h"

namespace game {

/// The button of all templates. It hears the mouse and the first finger, and one click a frame.
class MyButton : public PressFeel<engine::Button> {
public:
    void OnClick(const engine::PointerEvent& event) override;
    void OnSubmit() override;

private:
    int64_t lastClickFrame_ = -1;
};

}  // namespace game
