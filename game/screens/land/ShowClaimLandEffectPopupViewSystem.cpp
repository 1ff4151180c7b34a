#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/widgets/UiController.h"

namespace game {

/// Shows what a claimed shrine does. Players who know their way can switch that off.
class ShowClaimLandEffectPopupViewSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ShowClaimLandEffectPopupViewSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ClaimLandEffectEvent)),
          contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasClaimLandEffectEvent(); }

    void React(std::span<GameEventsEntity* const> events) override {
        AppStateContext& app = *contexts_.appState;
        const bool isSwitchedOff = app.hasSystemSettings() && app.systemSettings().HideShrinePopups;
        if (isSwitchedOff && CreateNewQuestsSystem::IsTutorialComplete(contexts_)) return;
        for (const GameEventsEntity* event : events) {
            GameEntity* cell = event->claimLandEffectEvent().Cell.Get();
            if (cell) UiController::Instance()->ShowClaimLandEffectPopupView(*cell);
        }
    }

    Contexts& contexts_;
};
SYSTEM(ShowClaimLandEffectPopupViewSystem)

}  // namespace game
