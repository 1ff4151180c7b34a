#pragma once
#include <cstdint>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/PointerEvents.h"

namespace engine {

/// What can be pressed. It works while neither itself nor a group above it is switched off.
class Selectable : public CanvasPart, public PointerListener {
public:
    enum class State : uint8_t { Normal, Highlighted, Pressed, Selected, Disabled };

    bool IsInteractable() const { return interactable_ && groupsAllow_; }
    void SetInteractable(bool interactable);
    State CurrentState() const;
    bool IsPressed() const { return CurrentState() == State::Pressed; }

    // Apart from clicks; told also when it does not work.
    Event<const PointerEvent&> pressed, released, left;

    bool TakesTouches() const override { return true; }
    bool ReachesOut() const override { return true; }
    void OnPointerEnter(const PointerEvent& event) override;
    void OnPointerExit(const PointerEvent& event) override;
    void OnPointerDown(const PointerEvent& event) override;
    void OnPointerUp(const PointerEvent& event) override;

    void OnEnabled() override;
    void OnDisabled() override;
    void OnParentChanged() override { UpdateState(); }

    /// Looks at everything that the state depends on.
    void UpdateState();

protected:
    /// The way from one look to another. The box sinks while pressed, and shows its variant "disabled" while nothing
    /// works.
    virtual void ShowState(State state, bool atOnce);
    /// The box that shows the state: on the own object, or on the child called "face".
    Box* Face() const;
    /// The variant of the box while everything works.
    virtual std::string_view Variant() const { return {}; }
    /// Has the keyboard.
    void SetSelected(bool selected);
    void Join(CanvasWalk& walk) override;

private:
    bool GroupsAllow() const;

    bool interactable_ = true, groupsAllow_ = true;
    bool isInside_ = false, isDown_ = false, isSelected_ = false;
    State shown_ = State::Normal;
};

/// Clicked by releasing a finger or the left mouse button on it.
class Button : public Selectable {
public:
    /// Clicks and submits.
    virtual Event<>& Clicked() { return clicked_; }
    Event<>& Submitted() { return submitted_; }

    void OnClick(const PointerEvent& event) override;
    void OnSubmit() override;

protected:
    Event<> clicked_, submitted_;
};

}  // namespace engine
