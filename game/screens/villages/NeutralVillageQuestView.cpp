#include "game/screens/villages/NeutralVillageQuestView.h"

#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageDeliveries.h"
#include "game/rules/villages/VillageIntake.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/villages/QuestReport.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {

using namespace NeutralVillageQuestTools;

namespace {

Contexts& Game() { return Contexts::sharedInstance(); }

bool IsWaitingForShift() {
    return GovernorTime::IsDuringGovernorUserOffsetShiftState(*Game().gameMetaState,
                                                              GameContextExt::GetGameTime(*Game().game));
}

/// Why nothing can be delivered now; empty when the clock can be trusted.
std::string ClockProblem(GameEntity& center) {
    AppStateContext& app = *Game().appState;
    if (!app.hasNtpTimeHandler() || app.ntpTimeHandler().TimeCalculator->IsCurrentTimeClamped())
        return "Error/TimeCheckNeeded";
    return ValidateGovernorTimestampAndDestroyGovernorIfInvalid(Game(), center) ? "" : "Error/TimeSyncError";
}

/// The same, or that no road leads there.
std::string Problem(GameEntity& center) {
    return NeutralVillageQuestView::IsVillageReachable(&center) ? ClockProblem(center)
                                                                : "Label/Quest/VillageNotConnected";
}

/// Tiles that the deliveries have won, and that another try takes back.
int FreeTilesAtStake(GameEntity& center) {
    const bool isMissed = IsQuestTimeover(Game(), center, 0) && !IsQuestComplete(Game(), center);
    return isMissed ? VillageTools::VillageCenterFreeTiles(Game(), &center) : 0;
}

}  // namespace

// Parts

void NeutralVillageQuestPauseResumeButton::UpdateQuest(GameEntity& center) {
    const bool isActive = IsQuestActive(center);
    const std::string problem = Problem(center);
    mainImage_->SetSprite(isActive ? "pause" : "play");
    button_->SetInteractable(isActive || problem.empty());
    const int tiles = FreeTilesAtStake(center);
    message_->Object().SetActive(!problem.empty() || tiles > 0);
    message_->SetText(!problem.empty() ? T(problem) : T("Label/Quest/FreeTiles", Plural{tiles}, tiles));
}

void GovernorQuestSlotView::OnCreated() {
    Listen(button_->Clicked(), [] {
        const GameEntity* const center = GridEntityExt::GetSelectedCellEntity(Game());
        if (!center) return;
        GovernorViewContextExt::SetNeutralVillageGovernorPreviewMode(GridEntityExt::GetCellPosition(*center));
        UiController::Instance()->ShowGovernorInventoryView();
    });
}

void GovernorQuestSlotView::UpdateQuest(const GameEntity& center) {
    GameMetaStateEntity* const governor =
        IsGovernorLooted(Game(), center) || IsWaitingForShift() ? nullptr : GetEphemeralGovernor(Game(), center);
    noGovernorIndicator_->SetActive(!governor);
    governorItemView_->Object().SetActive(governor);
    button_->SetInteractable(governor);
    if (governor) governorItemView_->SetData(GovernorItemView::ViewMode::Normal, governor);
}

// The view

GameEntity* NeutralVillageQuestView::Center() {
    GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(Game());
    return GameRules::IsNeutralVillageCenter(cell) ? cell : nullptr;
}

bool NeutralVillageQuestView::IsVillageReachable(const GameEntity* center) {
    static const PathBlacklistAndOptions options{{}, PfOptions::AllowVillageTiles | PfOptions::UnlimitedPathLength};
    return center && PathCacheExt::GetPath(Game(), GridEntityExt::GetCellPosition(*center),
                                           GridEntityExt::GetCastlePos(*Game().game), options);
}

void NeutralVillageQuestView::OnCreated() {
    Listen(pauseResumeButton_->Clicked(), [this] { QuestPauseResumeClicked(); });
    Listen(completeButton_->Clicked(), [this] { QuestCompleteClicked(); });
}

void NeutralVillageQuestView::OnPreShow() {
    UiViewBehaviour::OnPreShow();
    Game().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Upgrade);
    nextLook_ = 0;
}

void NeutralVillageQuestView::OnPostHide() {
    UiViewBehaviour::OnPostHide();
    Game().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
}

/// What changes while the village stays as it is: the time, who is on offer, and the way there.
void NeutralVillageQuestView::OnFrame() {
    GameEntity* const center = Center();
    if (!center) return;
    const float now = engine::Clock::Main().Time();
    const bool isOver = pause_->IsActive() && IsQuestTimeover(Game(), *center, 0);
    if (!isOver && now < nextLook_) return;
    nextLook_ = now + 1;
    const bool isWaiting = IsWaitingForShift(), isOther = offered_.Get() != GetEphemeralGovernor(Game(), *center);
    if (isOver || isOther || timeShiftView_->IsActiveSelf() != isWaiting ||
        (!isWaiting && problem_ != Problem(*center))) {
        UpdateQuestViews(*center);
    }
}

void NeutralVillageQuestView::UpdateQuestViews(GameEntity& center) {
    if (!GameRules::IsNeutralVillageCenter(&center)) return;
    const bool isWaiting = IsWaitingForShift();
    if (!isWaiting) problem_ = Problem(center);
    offered_ = GetEphemeralGovernor(Game(), center);
    timeShiftView_->SetActive(isWaiting);
    progressView_->Object().SetActive(!isWaiting);
    foot_->SetActive(!isWaiting);
    if (isWaiting) return;

    progressView_->UpdateQuest();
    pauseResumeButton_->UpdateQuest(center);
    governorQuestSlotView_->UpdateQuest(center);
    VillageIntakeStatsExtensions::RecordVillageStats(Game(), center);
    const bool isComplete = IsQuestComplete(Game(), center);
    const bool isDone = isComplete || IsQuestTimeover(Game(), center, 0);
    pause_->SetActive(!isDone);
    completeButton_->Object().SetActive(isDone);
    if (isDone) UpdateCompleteButton(center, isComplete);
}

void NeutralVillageQuestView::UpdateCompleteButton(GameEntity& center, bool isComplete) {
    std::string problem = ClockProblem(center);
    if (problem.empty() && isComplete && !IsVillageReachable(&center)) problem = "Label/Quest/VillageNotConnected";
    completeButton_->SetInteractable(problem.empty());
    completeButton_->DisableConfirmation = FreeTilesAtStake(center) == 0;
    completeButtonText_->SetText(T(!problem.empty()                   ? problem
                                   : !isComplete                      ? "Label/QuestRestartButton"
                                   : IsGovernorLooted(Game(), center) ? "Label/QuestCompleteNoGovernorButton"
                                                                      : "Label/QuestCompleteButton"));
}

void NeutralVillageQuestView::QuestPauseResumeClicked() {
    GameEntity* const center = Center();
    if (!center) return;
    if (IsQuestActive(*center)) {
        StopQuest(Game(), *center);
        ContextsExt::NotePlayersAct(Game());
    } else if (!IsQuestTimeover(Game(), *center, 0)) {
        StartQuest(Game(), *center);
    }
    pause_->Get<engine::Button>()->ShowAnew();
    UpdateQuestViews(*center);
}

void NeutralVillageQuestView::QuestCompleteClicked() {
    GameEntity* const center = Center();
    if (!center) return;
    const QuestReport report(Game(), *center);
    if (IsQuestComplete(Game(), *center)) {
        if (IsVillageReachable(center) && ClaimReward(Game(), *center)) {
            report.Send(Game(), true);
            return Hide();
        }
    } else if (IsQuestTimeover(Game(), *center, 0)) {
        report.Send(Game(), false);
        RestartQuest(Game(), *center);
    }
    UpdateQuestViews(*center);
}

const engine::Registered<NeutralVillageQuestPauseResumeButton> kNeutralVillageQuestPauseResumeButton{
    "NeutralVillageQuestPauseResumeButton"};
const engine::Registered<GovernorQuestSlotView> kGovernorQuestSlotView{"GovernorQuestSlotView"};
const engine::Registered<NeutralVillageQuestView, UiViewBehaviour> kNeutralVillageQuestView{"NeutralVillageQuestView"};

/// Lets the view above follow the selected village.
class NeutralVillageQuestActiveView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        if (cell) questView_->UpdateQuestViews(*cell);
    }
    engine::Ref<NeutralVillageQuestView> questView_{this};
};
const engine::Registered<NeutralVillageQuestActiveView> kNeutralVillageQuestActiveView{"NeutralVillageQuestActiveView"};

}  // namespace game
