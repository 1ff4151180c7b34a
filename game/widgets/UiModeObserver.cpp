#include "game/widgets/UiModeObserver.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/EnumNames.h"
#include "game/widgets/NameList.h"

namespace game {

void UiModeObserver::OnStarted() {
    isStarted_ = true;
    // Listens also while the object is hidden, so that it comes back.
    Keep(
        Contexts::sharedInstance().viewModel->GetGroup(ViewModelMatcher::GameUiMode)->Listen(GroupEvent::Added, [this] {
            ApplyMode();
        }));
    ApplyMode();
}

void UiModeObserver::OnEnabled() {
    if (isStarted_) ApplyMode();
}

void UiModeObserver::ApplyMode() {
    ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
    if (viewModel.hasGameUiMode()) Object().SetActive(HasAny(viewModel.gameUiMode().Value, ActiveInMode));
}

/// "Claim, MultiClaim"
bool FromText(std::string_view text, GameUiMode_Mode& modes) {
    NameList list;
    FromText(text, list);
    modes = {};
    for (const std::string& name : list.names) {
        const auto mode = ParseEnum<GameUiMode_Mode>(name);
        if (!mode) return false;
        modes |= *mode;
    }
    return true;
}

const engine::Registered<UiModeObserver> kUiModeObserver{"UiModeObserver", {{"modes", &UiModeObserver::ActiveInMode}}};

}  // namespace game
