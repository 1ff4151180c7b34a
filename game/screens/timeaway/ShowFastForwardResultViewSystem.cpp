#include "engine/scene/Scenes.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Logger.h"
#include "game/rules/frame/System.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Shows what a longer absence has brought until the player collects it. What a short one has brought is paid out at
/// once, and so is everything before the end of the tutorial.
class ShowFastForwardResultViewSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit ShowFastForwardResultViewSystem(Contexts& contexts)
        : contexts_(contexts), results_(contexts.gameEvents->GetGroup(GameEventsMatcher::FastforwardResultEvent)) {}

    void Initialize() override {
        changes_ = results_->Listen(GroupEvent::Added, [] {
            if (IsCardShown()) dynamic_cast<ShowsFastForwardResult&>(*Card()).SetData();
        });
    }

    void Execute() override {
        GameEventsEntity* const event = results_->GetSingleEntity();
        if (!event || event->isApplyFastforwardResultEvent() || IsCardShown()) return;
        if (IsWorthACard(event->fastforwardResultEvent()) && Card()) {
            Logger::CrashlyticsLog("SFFRView.Exec.Show");
            return Interface()->ShowFastForwardResultView();
        }
        Logger::CrashlyticsLog("SFFRView.Exec.SilentApply");
        event->isApplyFastforwardResultEvent(true);
    }

    void TearDown() override { changes_.End(); }

private:
    static constexpr float kShortAbsence = 60;

    /// None where the game runs without anything to see.
    static UiController* Interface() { return engine::Scenes::FindFirst<UiController>(); }
    static UiViewBehaviour* Card() {
        UiController* const interface = Interface();
        return interface ? interface->FastForwardResultView.Get() : nullptr;
    }
    static bool IsCardShown() { return Card() && Interface()->CurrentView() == Card(); }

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
