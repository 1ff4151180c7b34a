#pragma once
#include "engine/ui/Selectable.h"

namespace engine {

class RectTransform;
class ToggleGroup;

/// On or off. Its box shows the variant "on"; a part called "mark" is there only while it is on, and one called "knob"
/// slides to the other side.
class Toggle : public Selectable {
public:
    bool IsOn() const { return on_; }
    /// Tells only a real change, also one that code makes. In a group that keeps one on, the last one stays on.
    void SetOn(bool on) { Set(on, true); }
    void SetOnSilently(bool on) { Set(on, false); }
    Event<bool /*isOn*/>& Changed() { return changed_; }

    /// The nearest group above is taken when none is set.
    ToggleGroup* Group() const { return group_.Get(); }
    void SetGroup(ToggleGroup* group);

    void OnEnabled() override;
    void OnDisabled() override;
    void OnClick(const PointerEvent& event) override;
    void OnSubmit() override;

protected:
    std::string_view Variant() const override { return on_ ? "on" : ""; }
    /// Whenever the value has changed, and when the toggle appears.
    virtual void ShowValue(bool atOnce);

private:
    friend class ToggleGroup;
    void Set(bool on, bool tell);

    Ref<SceneObject> mark_{this, "mark", kOptional};
    Ref<RectTransform> knob_{this, "knob", kOptional};
    Handle<ToggleGroup> group_;
    Event<bool> changed_;
    std::optional<float> knobInset_;  // from the left while it is off, from the right while it is on
    bool on_ = false;
};

/// At most one of its toggles is on.
class ToggleGroup final : public View {
public:
    /// Whether the player may switch off the one that is on.
    bool AllowsNone() const { return allowsNone_; }
    void SetAllowsNone(bool allows) { allowsNone_ = allows; }

    bool IsAnyOn() const { return IsOn(nullptr); }
    /// Also when the group keeps one on for the player.
    void SwitchAllOff(bool tell = true);

private:
    friend class Toggle;
    bool IsOn(const Toggle* except) const;
    void SwitchOthersOff(const Toggle& on, bool tell);

    std::vector<Handle<Toggle>> toggles_;  // those that are active
    bool allowsNone_ = false;
};

}  // namespace engine
