#include "game/screens/quests/TutorialUiHider.h"

#include "engine/ui/Registered.h"

namespace game {

void TutorialUiHiderController::Hide(const std::string& tag) {
    if (hidden_.insert(tag).second) HideStateChanged.Raise(tag);
}

void TutorialUiHiderController::Unhide(const std::string& tag) {
    if (hidden_.erase(tag) > 0) HideStateChanged.Raise(tag);
}

void TutorialUiHiderController::Clear() {
    for (const std::string& tag : std::set<std::string>(hidden_)) Unhide(tag);
}

void TutorialUiHider::OnCreated() {
    Listen(TutorialUiHiderController::Instance()->HideStateChanged, [this](const std::string& tag) {
        if (tag == tutorialUiTarget_->UiTag()) Show(!TutorialUiHiderController::Instance()->IsHidden(tag));
    });
}

/// Whoever switches the object on does not know that it is hidden.
void TutorialUiHider::OnEnabled() {
    if (TutorialUiHiderController::Instance()->IsHidden(tutorialUiTarget_->UiTag())) Show(false);
}

void TutorialUiHider::Show(bool shown) {
    if (MakeNonInteractableOnly) {
        if (button_) button_->SetInteractable(shown);
    } else if (shown ? hides_ : Object().IsActiveSelf()) {
        hides_ = !shown;
        Object().SetActive(shown);
    }
}

const engine::Registered<TutorialUiHider> kTutorialUiHider{
    "TutorialUiHider", {{"onlyDisables", &TutorialUiHider::MakeNonInteractableOnly}}};

}  // namespace game
