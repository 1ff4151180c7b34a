#include "engine/ui/Toggle.h"

#include <algorithm>

#include "engine/tween/Tween.h"
#include "engine/ui/Box.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kSlideTime = 0.12f;

}  // namespace

void Toggle::Set(bool on, bool tell) {
    if (on == on_) return;
    const bool isInGroup = group_ && IsActiveAndEnabled();
    if (!on && isInGroup && !group_->AllowsNone() && !group_->IsOn(this)) return;

    on_ = on;
    ShowValue(!IsActiveAndEnabled());
    if (on && isInGroup) group_->SwitchOthersOff(*this, tell);
    if (tell) changed_.Raise(on);
}

void Toggle::ShowValue(bool atOnce) {
    if (mark_) mark_->SetActive(on_);
    if (Box* box = Face(); box && IsInteractable()) box->SetVariant(Variant());
    if (!knob_) return;
    if (auto* box = knob_->Object().Get<Box>()) box->SetVariant(Variant());

    if (!knobInset_) knobInset_ = knob_->AnchoredPosition().x;
    const auto share = [](const RectTransform& knob) { return knob.Pivot().x; };
    const auto slide = [inset = *knobInset_](RectTransform& knob, float at) {
        knob.SetPivot({at, 0.5f});
        knob.SetAnchors({at, 0.5f}, {at, 0.5f});
        knob.SetAnchoredPosition({Lerp(inset, -inset, at), 0});
    };
    const float goal = on_ ? 1 : 0;
    Tween::Kill(knob_.Get());
    if (atOnce) {
        slide(*knob_, goal);
    } else {
        Tween::To(knob_.Get(), share, slide, goal, kSlideTime);
    }
}

void Toggle::SetGroup(ToggleGroup* group) {
    if (group_) std::erase(group_->toggles_, Handle<Toggle>(this));
    group_ = group;
    if (!group || !IsActiveAndEnabled()) return;
    // One that comes back yields to what was chosen meanwhile.
    const bool isTaken = on_ && group->IsOn(this);
    group->toggles_.push_back(this);
    if (isTaken) Set(false, true);
}

void Toggle::OnEnabled() {
    Selectable::OnEnabled();
    SetGroup(group_ ? group_.Get() : Object().GetInParents<ToggleGroup>());
    ShowValue(true);
}

void Toggle::OnDisabled() {
    Selectable::OnDisabled();
    if (group_) std::erase(group_->toggles_, Handle<Toggle>(this));
}

void Toggle::OnClick(const PointerEvent& event) {
    if (IsInteractable() && event.id >= Pointer::kMouse) SetOn(!on_);
}
void Toggle::OnSubmit() {
    if (IsInteractable()) SetOn(!on_);
}

bool ToggleGroup::IsOn(const Toggle* except) const {
    return std::ranges::any_of(toggles_,
                               [&](const Handle<Toggle>& one) { return one && one != except && one->IsOn(); });
}

void ToggleGroup::SwitchAllOff(bool tell) {
    const bool allowed = std::exchange(allowsNone_, true);
    for (const Handle<Toggle>& toggle : std::vector(toggles_))
        if (toggle) toggle->Set(false, tell);
    allowsNone_ = allowed;
}

void ToggleGroup::SwitchOthersOff(const Toggle& on, bool tell) {
    for (const Handle<Toggle>& toggle : std::vector(toggles_))
        if (toggle && toggle != &on) toggle->Set(false, tell);
}

const Registered<Toggle, Selectable> kToggle{"Toggle", {{"on", &Toggle::SetOnSilently}}};
const Registered<ToggleGroup> kToggleGroup{"ToggleGroup", {{"none", &ToggleGroup::SetAllowsNone}}};

}  // namespace engine
