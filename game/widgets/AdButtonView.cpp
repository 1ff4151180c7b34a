#include "game/widgets/AdButtonView.h"

#include "engine/ui/Registered.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"

namespace game {

void AdButtonView::OnCreated() {
    Listen(button_->Clicked(), [this] { OnClick.Raise(); });
}

void AdButtonView::OnEnabled() {
    AppStateContext& appState = *Contexts::sharedInstance().appState;
    const auto update = [this] { UpdateButtonState(); };
    changes_ = {appState.GetGroup(AppStateMatcher::RewardedVideoAvailable)->Listen(GroupEvent::AddedOrRemoved, update),
                appState.GetGroup(AppStateMatcher::WaitingForAdResult)->Listen(GroupEvent::AddedOrRemoved, update)};
    UpdateButtonState();
}

void AdButtonView::UpdateButtonState() {
    AppStateContext& appState = *Contexts::sharedInstance().appState;
    const bool isAllowed = !ShouldButtonBeUsableDelegate || ShouldButtonBeUsableDelegate();
    button_->SetInteractable(isAllowed && !appState.isWaitingForAdResult() && appState.isRewardedVideoAvailable());
    if (waitingForAdHint_) waitingForAdHint_->SetActive(!appState.isRewardedVideoAvailable());
}

const engine::Registered<AdButtonView> kAdButtonView{"AdButtonView"};

}  // namespace game
