#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"

namespace game {

/// Covers the game's scene until the world is complete.
class LoadingScreenView : public engine::View {
public:
    void OnStarted() override {
        AppStateContext& appState = *Contexts::sharedInstance().appState;
        Group<AppStateEntity>* loading = appState.GetGroup(AppStateMatcher::Loading);
        Listen(loading->OnEntityAdded, [this](auto&&...) { screen_->SetActive(true); });
        Listen(loading->OnEntityRemoved, [this](auto&&...) { screen_->SetActive(false); });
        screen_->SetActive(appState.isLoading());
    }

private:
    engine::Ref<engine::SceneObject> screen_{this, "screen"};
};

const engine::Registered<LoadingScreenView> kLoadingScreenView{"LoadingScreenView"};

}  // namespace game
