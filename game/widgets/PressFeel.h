#pragma once
#include "engine/audio/Audio.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"

namespace game {

/// How every button and toggle of the game feels: it is squashed and clicks when it is pressed, and its text and signs
/// fade while it does not work. The parts are called "label", "sign", "sign2" and "bling", which shines only while it
/// works; all may be missing.
template <class Base>
class PressFeel : public Base {
public:
    float DisabledLabelAlpha = 0.9f;  // words must still be read
    static constexpr float kDisabledSignAlpha = 0.4f;
    float PressAnimationDuration = 0.2f;

    /// Looks and sounds pressed for a moment, to draw attention.
    void Flash() {
        isFlashing_ = true;
        LookPressed(0.13f);
    }

    void OnEnabled() override {
        isFlashing_ = false;
        Base::OnEnabled();
    }

protected:
    using State = engine::Selectable::State;

    void LookPressed(float seconds) {
        ShowState(State::Pressed, false);
        this->CallLater(seconds, [this] {
            isFlashing_ = false;
            if (!this->IsPressed()) ShowState(this->CurrentState(), false);
        });
    }

    void ShowState(State state, bool atOnce) override {
        Base::ShowState(state, atOnce);
        const bool works = state != State::Disabled;
        if (label_) label_->SetAlpha(works ? 1 : DisabledLabelAlpha);
        if (bling_) bling_->SetEnabled(works);
        for (engine::Picture* sign : {sign_.Get(), sign2_.Get()})
            if (sign) sign->SetTint(sign->Tint().WithAlpha(works ? 1 : kDisabledSignAlpha));
        if (state != State::Pressed) return;

        engine::SceneObject* const object = &this->Object();
        if (!isFlashing_ && PressAnimationDuration > 0) {
            engine::Tween::Kill(object, engine::Tween::Leave::AtItsEnd);
            engine::Tween::PunchScale(object, {0.1f, -0.1f, 0}, PressAnimationDuration);
        }
        engine::Audio::Play("button_click");
    }

    engine::Ref<engine::Picture> sign_{this, "sign", engine::kOptional};

private:
    engine::Ref<engine::Label> label_{this, "label", engine::kOptional};
    engine::Ref<engine::Picture> sign2_{this, "sign2", engine::kOptional}, bling_{this, "bling", engine::kOptional};
    bool isFlashing_ = false;
};

}  // namespace game
