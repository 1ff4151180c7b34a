/*
 * Drops clicks from pointers with an id above 0 and any further click in the same frame. A submit
 * skips that filter, but makes an interactable button look pressed for 0.1 s.
 */
#include "game/widgets/MyButton.h"

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"

namespace game {

void MyButton::OnClick(const engine::PointerEvent& event) {
    if (event.id > 0 || lastClickFrame_ == engine::Clock::Main().Frame()) return;
    lastClickFrame_ = engine::Clock::Main().Frame();
    Button::OnClick(event);
}

void MyButton::OnSubmit() {
    if (IsInteractable()) LookPressed(0.1f);
    Button::OnSubmit();
}

const engine::Registered<MyButton, engine::Button> kMyButton{
    "Button", {{"disabledAlpha", &MyButton::DisabledLabelAlpha}, {"pressTime", &MyButton::PressAnimationDuration}}};

}  // namespace game
