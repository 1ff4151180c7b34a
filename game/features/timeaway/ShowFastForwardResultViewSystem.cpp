#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/features/quests/CreateNewQuestsSystem.h"
#include "game/lib/Logger.h"
#include "game/ui/UiController.h"
#include "game/ui/ViewInterfaces.h"

namespace game {

/// Shows what a longer absence has brought until the player collects it. What a short one has brought is paid out at
/// once, and so is everything before the end of the tutorial.
class ShowFastForwardResultViewSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit ShowFastForwardResultViewSystem(Contexts& contexts)
        : contexts_(contexts), results_(contexts.gameEvents->GetGroup(GameEventsMatcher::FastforwardResultEvent)) {}

    void Initialize() override {
        changes_ = results_->Listen(GroupEvent::Added, [this] {
            if (IsShown()) dynamic_cast<ShowsFastForwardResult&>(*View()).SetData();
        });
    }

    void Execute() override {
        GameEventsEntity* const event = results_->GetSingleEntity();
        if (!event || event->isApplyFastforwardResultEvent() || IsShown()) return;
        if (IsWorthACard(event->fastforwardResultEvent()) && View()) {
            Logger::CrashlyticsLog("SFFRView.Exec.Show");
            return UiController::Instance()->ShowFastForwardResultView();
        }
        Logger::CrashlyticsLog("SFFRView.Exec.SilentApply");
        event->isApplyFastforwardResultEvent(true);
    }

    void TearDown() override { changes_.End(); }

private:
    static constexpr float kShortAbsence = 60;

    static UiViewBehaviour* View() { return UiController::Instance()->FastForwardResultView; }
    static bool IsShown() { return View() && UiController::Instance()->CurrentView() == View(); }

    bool IsWorthACard(const FastforwardResultEvent& result) const {
        const bool isLong = result.TimespanSeconds > kShortAbsence || result.TimespanSeconds < 0 || result.WasLimited;
        return isLong && CreateNewQuestsSystem::IsTutorialComplete(contexts_);
    }

    Contexts& contexts_;
    Group<GameEventsEntity>* const results_;
    engine::Subscription changes_;
};
SYSTEM(ShowFastForwardResultViewSystem)

}  // namespace game
