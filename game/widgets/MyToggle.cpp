/*
 * Lets a click through by its pointer id, and switches the sign's object along with the value
 * whenever that is shown. Templates know the widget as "Toggle" and the sign's switch as
 * "signWhenOn".
 */
#include "game/widgets/MyToggle.h"

#include "engine/ui/Registered.h"

namespace game {

void MyToggle::OnClick(const engine::PointerEvent& event) {
    // Ids from 1 up never reach the base class; 0 and negative ones do.
    if (event.id <= 0) Toggle::OnClick(event);
}

void MyToggle::ShowValue(bool atOnce) {
    Toggle::ShowValue(atOnce);
    if (SubImageDisableWholeObject && sign_) sign_->Object().SetActive(IsOn());
}

const engine::Registered<MyToggle, engine::Toggle> kMyToggle{"Toggle",
                                                             {{"disabledAlpha", &MyToggle::DisabledLabelAlpha},
                                                              {"pressTime", &MyToggle::PressAnimationDuration},
                                                              {"signWhenOn", &MyToggle::SubImageDisableWholeObject}}};

}  // namespace game
