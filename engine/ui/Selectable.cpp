#include "engine/ui/Selectable.h"

#include "engine/tween/Tween.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kSinkTime = 0.08f;
constexpr float kLipLeft = 2;  // of a pressed button

}  // namespace

void Selectable::SetInteractable(bool interactable) {
    interactable_ = interactable;
    UpdateState();
}

Selectable::State Selectable::CurrentState() const {
    if (!IsInteractable()) return State::Disabled;
    if (isDown_ && isInside_) return State::Pressed;
    if (isSelected_) return State::Selected;
    return isInside_ ? State::Highlighted : State::Normal;
}

bool Selectable::GroupsAllow() const {
    for (const SceneObject* object = &Object(); object; object = object->Parent()) {
        const auto* group = object->Get<CanvasGroup>();
        if (!group || !group->IsEnabled()) continue;
        if (!group->IsInteractable()) return false;
        if (group->IgnoresParents()) return true;
    }
    return true;
}

void Selectable::UpdateState() {
    if (!IsActiveAndEnabled()) return;
    groupsAllow_ = GroupsAllow();
    const State state = CurrentState();
    if (state != std::exchange(shown_, state)) ShowState(state, false);
}

void Selectable::ShowState(State state, bool atOnce) {
    Box* box = Face();
    if (!box) return;
    box->SetVariant(state == State::Disabled ? "disabled" : Variant());
    const float sink = state == State::Pressed ? std::max(0.0f, box->Looks().lip - kLipLeft) : 0;
    if (sink == box->Sink() && Tween::Count(box) == 0) return;
    Tween::Kill(box);
    if (atOnce) {
        box->SetSink(sink);
    } else {
        Tween::To(box, &Box::Sink, &Box::SetSink, sink, kSinkTime);
    }
}

Box* Selectable::Face() const {
    if (auto* own = Object().Get<Box>()) return own;
    const SceneObject* face = Object().Find("face");
    return face ? face->Get<Box>() : nullptr;
}

void Selectable::SetSelected(bool selected) {
    isSelected_ = selected;
    UpdateState();
}

void Selectable::Join(CanvasWalk& walk) { walk.Add(*this, nullptr); }

void Selectable::OnEnabled() {
    CanvasPart::OnEnabled();
    groupsAllow_ = GroupsAllow();
    shown_ = CurrentState();
    ShowState(shown_, true);
}

void Selectable::OnDisabled() {
    CanvasPart::OnDisabled();
    isInside_ = isDown_ = false;
}

void Selectable::OnPointerEnter(const PointerEvent&) {
    isInside_ = true;
    UpdateState();
}
void Selectable::OnPointerExit(const PointerEvent& event) {
    isInside_ = false;
    UpdateState();
    left.Raise(event);
}
void Selectable::OnPointerDown(const PointerEvent& event) {
    isInside_ = isDown_ = true;
    UpdateState();
    pressed.Raise(event);
}
void Selectable::OnPointerUp(const PointerEvent& event) {
    isDown_ = false;
    UpdateState();
    released.Raise(event);
}

void Button::OnClick(const PointerEvent& event) {
    if (IsInteractable() && event.id >= Pointer::kMouse) clicked_.Raise();
}

void Button::OnSubmit() {
    if (!IsInteractable()) return;
    submitted_.Raise();
    clicked_.Raise();
}

const Registered<Selectable> kSelectable{"Selectable", {{"interactable", &Selectable::SetInteractable}}};
const Registered<Button, Selectable> kButton{"Button"};

}  // namespace engine
