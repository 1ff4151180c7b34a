#pragma once
#include "engine/ui/Animator.h"
#include "engine/ui/PointerEvents.h"
#include "engine/ui/Toggle.h"

// What templates add to buttons and toggles.

namespace game {

/// Tells short and long presses of its button apart.
class ButtonLongPress final : public engine::View, public engine::PointerListener {
public:
    float holdTime = 0.3f;
    bool forbidLongPressInTutorial = true;
    engine::Event<> onClick, onLongPress;

    void OnPointerDown(const engine::PointerEvent& event) override;
    void OnPointerExit(const engine::PointerEvent& event) override;
    void OnPointerUp(const engine::PointerEvent& event) override;

private:
    engine::Ref<engine::Button> button_{this};
    double downTime_ = 0;
    bool isDown_ = false;
};

/// Clicks its button again and again while it is held.
class ButtonRepeat final : public engine::View, public engine::PointerListener {
public:
    float repeatDelay = 1, repeatRetriggerInterval = 0.1f;

    void OnPointerDown(const engine::PointerEvent& event) override;
    void OnPointerExit(const engine::PointerEvent&) override { isDown_ = false; }
    void OnPointerUp(const engine::PointerEvent&) override { isDown_ = false; }
    void OnDisabled() override { isDown_ = false; }
    void OnFrame() override;

private:
    engine::Ref<engine::Button> button_{this};
    double lastTrigger_ = 0;
    bool isDown_ = false;
};

/// A button whose sign jumps, before a moving "background", while there is something to be happy about.
class HappyButton final : public engine::View {
public:
    void SetHappy(bool happy);
    void OnEnabled() override { SetHappy(isHappy_); }

private:
    engine::Ref<engine::SceneObject> background_{this, "background"};
    engine::Ref<engine::Animator> jumps_{this, "sign"};
    bool isHappy_ = false;
};

/// A click on the part called "button" flips the one called "toggle".
class ForwardClickToToggle final : public engine::View {
public:
    void OnCreated() override;

private:
    engine::Ref<engine::Button> button_{this, "button"};
    engine::Ref<engine::Toggle> toggle_{this, "toggle"};
};

/// Stands on a group of toggles, whose first one comes on by itself. At the start each toggle has been on once, so that
/// whatever hangs on it has been set up.
class InitToggleGroup final : public engine::View {
public:
    int startToggle = 0;  // its place in the row

    void SwitchToDefault();
    void OnStarted() override;
    void OnEnabled() override;

private:
    engine::Ref<engine::ToggleGroup> group_{this};
    engine::RefList<engine::Toggle> allToggles_{this};
};

}  // namespace game
