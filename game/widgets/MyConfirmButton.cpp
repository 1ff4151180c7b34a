#include "game/widgets/MyConfirmButton.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace game {

using engine::Tween;

void MyConfirmButton::OnCreated() {
    Listen(clicked_, [this] { Press(); });
}

void MyConfirmButton::OnEnabled() {
    MyButton::OnEnabled();
    ResetConfirm();
}

void MyConfirmButton::Press() {
    const bool isAsking = overlay_->IsActiveSelf();
    ResetConfirm();
    if (isAsking || DisableConfirmation) return confirmed_.Raise();

    ShowAnew();  // the question leaves an edge of it free
    overlay_->SetActive(true);
    overlay_->SetLocalScale({1, 1, 1});
    Tween::PunchScale(overlay_, {0.1f, -0.1f, 0}, 0.2f);
    fadeOut_ = StartRoutine(FadeOutLater());
}

/// Ends when the button is disabled, like all routines; the question then stays until it is enabled again.
engine::Routine MyConfirmButton::FadeOutLater() {
    co_await engine::Seconds(2);
    auto* group = overlay_->Get<engine::CanvasGroup>();
    if (!group) {
        overlay_->SetActive(false);
        co_return;
    }
    Tween::Fade(group, 0, 0.2f).OnComplete([this, group] {
        overlay_->SetActive(false);
        group->SetAlpha(1);
    });
}

void MyConfirmButton::ResetConfirm() {
    StopRoutine(std::exchange(fadeOut_, {}));
    Tween::KillTree(*overlay_, Tween::Leave::AtItsEnd);
    overlay_->SetActive(false);
}

const engine::Registered<MyConfirmButton, engine::Button> kMyConfirmButton{
    "MyConfirmButton", {{"atOnce", &MyConfirmButton::DisableConfirmation}}};

}  // namespace game
