// Tell over the map how saving goes.
#include "engine/text/TextPieces.h"
#include "engine/time/Clock.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/AppVersion.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

Contexts& Game() { return Contexts::sharedInstance(); }

}  // namespace

/// Is seen while the simulation stands still for a save.
class SaveInProgressView final : public engine::View {
public:
    void OnCreated() override {
        Object().SetActive(false);
        Keep(Game()
                 .appState->GetGroup(AppStateMatcher::FreezeSimForSaving)
                 ->Listen(GroupEvent::Added, [this](AppStateEntity& entity, auto&&...) {
                     Object().SetActive(entity.freezeSimForSaving().Value > 0);
                 }));
    }
};
const engine::Registered<SaveInProgressView> kSaveInProgressView{"SaveInProgressView"};

/// Warns once when nothing could be saved for long, with what the developers need to know.
class SaveWarningView final : public engine::View {
public:
    void OnCreated() override {
        panel_->SetActive(false);
        lastTick_ = Now();
        Keep(Game().gameEvents->GetGroup(GameEventsMatcher::TickEvent)->Listen(GroupEvent::Added, [this] {
            lastTick_ = Now();
        }));
        Listen(close_->Clicked(), [this] { panel_->SetActive(false); });
        CallRepeatedly(1, 1, [this] { Check(); });
    }

private:
    static constexpr double kUsualGap = 190, kLongestGap = 600;
    static constexpr int kPatience = 15;

    static double Now() { return engine::Clock::Main().RealTimeSinceStart(); }

    void Check() {
        if (isPresented_) return;
        const UiController* const ui = UiController::Instance();
        const double gap = Now() - SaveGameTools::LastSaveTime();
        const bool isUsual = gap < kUsualGap ||
                             (ui && ui->CurrentView() && ui->CurrentView() == ui->FastForwardResultView) ||
                             !CreateNewQuestsSystem::IsTutorialComplete(Game());
        waited_ = isUsual ? 0 : waited_ + 1;
        if (waited_ < kPatience || gap <= kLongestGap) return;
        const std::string reason = CompileReason(gap);
        info_->SetText(engine::Literal(reason));
        panel_->SetActive(true);
        Analytics::LogException(std::runtime_error("GameNotSaved_10 " + reason));
        isPresented_ = true;
    }
    std::string CompileReason(double gap) const {
        std::string reasons;
        for (const AppStateEntity* entity : Game().appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities())
            reasons += (reasons.empty() ? "" : ", ") + entity->saveSuppressed().Reason;
        int leaps = 0;
        for (const auto& event : {GameEventsMatcher::TimeLeapEvent, GameEventsMatcher::ApplyFastforwardResultEvent,
                                  GameEventsMatcher::FastforwardResultEvent}) {
            leaps += Game().gameEvents->GetGroup(event)->count();
        }
        return "LastSave: " + TimeSpanExtension::ToNiceShortTimeString(engine::TimeSpan::FromSeconds(gap)) + " " +
               reasons +
               Format(" DispatchQueue: {0} LastTickEventDelta: {1:0} FFEvents: {2} {3}",
                      MainThreadDispatcher::Main().GetQueueSize(), Now() - lastTick_, leaps, kAppVersion);
    }

    engine::Ref<engine::SceneObject> panel_{this, "panel"};
    engine::Ref<engine::Label> info_{this, "info"};
    engine::Ref<engine::Button> close_{this, "close"};
    double lastTick_ = 0;  // real seconds since the start
    int waited_ = 0;  // seconds in a row that the game has run without the save that is due, not those slept through
    bool isPresented_ = false;
};
const engine::Registered<SaveWarningView> kSaveWarningView{"SaveWarningView"};

}  // namespace game
