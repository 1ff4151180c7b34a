#include "game/widgets/ButtonBehaviours.h"

#include <algorithm>

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"

namespace game {
namespace {

double Now() { return engine::Clock::Main().RealTimeSinceStart(); }

}  // namespace

void ButtonLongPress::OnPointerDown(const engine::PointerEvent&) {
    if (!button_->IsInteractable()) return;
    downTime_ = Now();
    isDown_ = true;
}

void ButtonLongPress::OnPointerExit(const engine::PointerEvent&) { isDown_ = false; }

void ButtonLongPress::OnPointerUp(const engine::PointerEvent& event) {
    if (!button_->IsInteractable() || event.isDragging || !std::exchange(isDown_, false)) return;
    if (Now() - downTime_ < holdTime) return onClick.Raise();
    if (forbidLongPressInTutorial && !CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance())) return;
    onLongPress.Raise();
}

void ButtonRepeat::OnPointerDown(const engine::PointerEvent&) {
    lastTrigger_ = Now();
    isDown_ = true;
}

void ButtonRepeat::OnFrame() {
    if (!isDown_ || Now() - lastTrigger_ < repeatDelay) return;
    lastTrigger_ = Now() - (repeatDelay - repeatRetriggerInterval);
    button_->OnSubmit();
}

void HappyButton::SetHappy(bool happy) {
    isHappy_ = happy;
    if (!IsActiveAndEnabled()) return;
    background_->SetActive(happy);
    jumps_->SetBool("Jump", happy);
}

void ForwardClickToToggle::OnCreated() {
    Listen(button_->Clicked(), [this] { toggle_->SetOn(!toggle_->IsOn()); });
}

void InitToggleGroup::SwitchToDefault() {
    if (startToggle >= 0 && static_cast<size_t>(startToggle) < allToggles_.size())
        allToggles_[static_cast<size_t>(startToggle)]->SetOn(true);
}

void InitToggleGroup::OnStarted() {
    group_->SwitchAllOff();
    for (const auto& toggle : allToggles_) toggle->SetOn(true);
    SwitchToDefault();
}

void InitToggleGroup::OnEnabled() {
    if (std::ranges::none_of(allToggles_, [](const auto& toggle) { return toggle->IsOn(); })) SwitchToDefault();
}

const engine::Registered<ButtonLongPress> kButtonLongPress{
    "ButtonLongPress",
    {{"hold", &ButtonLongPress::holdTime}, {"notInTutorial", &ButtonLongPress::forbidLongPressInTutorial}}};
const engine::Registered<ButtonRepeat> kButtonRepeat{
    "ButtonRepeat", {{"after", &ButtonRepeat::repeatDelay}, {"every", &ButtonRepeat::repeatRetriggerInterval}}};
const engine::Registered<HappyButton> kHappyButton{"HappyButton"};
const engine::Registered<ForwardClickToToggle> kForwardClickToToggle{"ForwardClickToToggle"};
const engine::Registered<InitToggleGroup> kInitToggleGroup{"InitToggleGroup",
                                                           {{"start", &InitToggleGroup::startToggle}}};

}  // namespace game
