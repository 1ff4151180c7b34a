#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "engine/ui/ScrollView.h"
#include "game/content/BalanceTools.h"
#include "game/content/Prestige.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Notices.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/land/MapTools.h"
#include "game/rules/prestige/GameReset.h"
#include "game/rules/prestige/MapCampaignStateExt.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/screens/prestige/MapCampaignViews.h"
#include "game/screens/prestige/PrestigeTierViews.h"
#include "game/widgets/Res.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};
constexpr int kLandNeeded = 10;

std::string Star() { return std::string(Res::PrestigeToRichText()); }
std::string Land() { return std::string(Res::LandHexToRichText()); }
/// What prestige multiplies production and transport by.
double SpeedOf(double prestige) { return prestige / 10 + 1; }

bool HasTooLittleLand(int land) { return land < kLandNeeded && BalanceTools::Data().HasVillages(); }

/// The end of a run that was worth something is kept.
void MaybeSaveBeforeReset(Contexts& contexts) {
    constexpr int64_t kHour = 3600;
    const GameMetaStateEntity* last = TransactionTools::GetLastReset(*contexts.gameMetaState);
    const auto now = ContextsExt::GetCheckedTimeClamped(contexts);
    const bool isLongAgo = !last || !now || now->ToUnixSeconds() - last->txTimestamp().T > kHour;
    const bool isLarge = MapCampaignStateExt::PercentOfPreviousMapMaxOnCurrentMap(contexts) > 0.5f;
    if (contexts.gameEvents->isManualSaveRequestEvent() || !(isLarge || isLongAgo)) return;
    contexts.gameEvents->isManualSaveRequestEvent(true);
    contexts.gameEvents->isManualSaveRequestEvent(false);
}

}  // namespace

/// Weighs the end of this run against going on: what prestige it brings, and which maps that opens. The counters go up
/// from what the player saw here last.
class ResetGameUiView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(firstOk_->Clicked(), [this] { FirstOkButtonClicked(); });
        Listen(cancel_->Clicked(), [this] { AreYouSureCancelClicked(); });
        Listen(reset_->Clicked(), [this] { ButtonClicked(); });
    }

    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Contexts& contexts = Contexts::sharedInstance();
        contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::ResetGame);
        // Much may have arrived since it was last reckoned, as after hours away.
        if (contexts.viewModel->hasPrestigeGainedOnReset()) BalanceTools::ShowPrestigeGainedOnReset(contexts);
        gainChanged_ =
            contexts.viewModel->GetGroup(ViewModelMatcher::PrestigeGainedOnReset)->Listen(GroupEvent::Added, [this] {
                UpdateText();
            });
        mapChanged_ =
            contexts.gameMetaState->GetGroup(GameMetaStateMatcher::MapCampaignNext)->Listen(GroupEvent::Added, [this] {
                MapSelectionChanged();
            });
        AreYouSureCancelClicked();  // the question may have been closed with the screen
        StartCounters();
        UpdateText();
    }
    void OnPostShow() override {
        CallRepeatedly(0, 1, [this] { UpdateResetStatsText(); });
        if (std::exchange(isFirstTime_, false)) StartRoutine(ScrollToTop());
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        gainChanged_.End();
        mapChanged_.End();
        CancelCalls();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }

    void OnFrame() override {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        if (!meta.hasTotalResourcesCollectedInRun()) return;
        for (size_t i = 0; i < tiers_.size(); ++i)
            tiers_[i]->SetNewValue(meta.totalResourcesCollectedInRun().Amount[kCategories[i]]);
    }

private:
    void StartCounters() {
        Contexts& contexts = Contexts::sharedInstance();
        LastSeenTotalResourcesCollectedInRun& seen = contexts.viewModel->lastSeenTotalResourcesCollectedInRun();
        for (size_t i = 0; i < tiers_.size(); ++i) tiers_[i]->SetCurrent(kCategories[i], seen.Amount[kCategories[i]]);
        if (contexts.gameMetaState->hasTotalResourcesCollectedInRun())
            seen.Amount.CopyFrom(contexts.gameMetaState->totalResourcesCollectedInRun().Amount);
        land_->SetCurrent(seen.LandAmount);
        if (!contexts.viewModel->hasPrestigeGainedOnReset()) return;
        seen.LandAmount = contexts.viewModel->prestigeGainedOnReset().LandCount;
        land_->SetNewValue(seen.LandAmount);
    }

    /// The maps at the lower end are seen once.
    engine::Routine ScrollToTop() {
        for (int i = 0; i < 2; ++i) co_await engine::NextFrame();
        scroll_->SetVerticalPosition(0);
        engine::Tween::To(scroll_.Get(), &engine::ScrollView::VerticalPosition,
                          &engine::ScrollView::SetVerticalPosition, 1, 0.15f);
    }

    void FirstOkButtonClicked() {
        const Contexts& contexts = Contexts::sharedInstance();
        const bool isFree = contexts.appState->isDungeonMaster();
        if (!isFree && HasTooLittleLand(contexts.viewModel->prestigeGainedOnReset().LandCount)) {
            ScrollViewExt::CenterOnItem(*scroll_, landAmount_->Transform(), 0.25f);
            for (engine::SceneObject* reason : {&land_->Object(), &landAmount_->Object()})
                engine::Tween::PunchScale(reason, {0.06f, 0.06f, 0}, 0.5f);
            return;
        }
        ShowConfirmation(true);
    }

    void MapSelectionChanged() {
        UpdateText();
        const Contexts& contexts = Contexts::sharedInstance();
        const int chosen = contexts.gameMetaState->mapCampaignNext().Data;
        if (contexts.game->hasMapVersion() && contexts.game->mapVersion().MapId != chosen) ShowConfirmation(true);
    }

    /// The choice goes back to the map that is being played.
    void AreYouSureCancelClicked() {
        const Contexts& contexts = Contexts::sharedInstance();
        if (contexts.game->hasMapVersion())
            contexts.gameMetaState->ReplaceMapCampaignNext(contexts.game->mapVersion().MapId);
        ShowConfirmation(false);
    }

    void ShowConfirmation(bool shown) {
        mainPanel_->SetActive(!shown);
        areYouSure_->SetActive(shown);
        buttonClicks_ = 0;
        for (Button* button : {reset_.Get(), cancel_.Get()}) button->SetInteractable(true);
        UpdateButtonText();
        if (!shown) return;
        const Contexts& contexts = Contexts::sharedInstance();
        const std::vector<MapCampaign::Entry>& maps = BalanceTools::Data().MapCampaign.Maps;
        const int mapId =
            contexts.gameMetaState->hasMapCampaignNext() ? contexts.gameMetaState->mapCampaignNext().Data : 0;
        const bool isKnown = mapId >= 0 && static_cast<size_t>(mapId) < maps.size();
        chosen_->SetData(mapId, isKnown ? &maps[static_cast<size_t>(mapId)] : nullptr);
    }

    /// What a reset adds may have fallen since the map was chosen.
    static bool IsChosenMapOpen() {
        Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateContext& meta = *contexts.gameMetaState;
        const MapCampaign::Entry* map =
            meta.hasMapCampaignNext() ? BalanceTools::Data().GetMap(meta.mapCampaignNext().Data) : nullptr;
        return !map || PrestigeAfterReset(contexts) >= map->PrestigeGate;
    }

    /// The second press counts. From then on only closing the screen keeps the run.
    void ButtonClicked() {
        if (!IsChosenMapOpen()) return AreYouSureCancelClicked();
        ++buttonClicks_;
        UpdateButtonText();
        reset_->ShowAnew();
        if (buttonClicks_ < 2) return;
        for (Button* button : {reset_.Get(), cancel_.Get()}) button->SetInteractable(false);
        StartRoutine(DoReset());
    }
    void UpdateButtonText() {
        constexpr const char* kTexts[] = {"ResetScreen/Button/Reset", "Label/PressAgainToConfirm", "Label/PleaseWait"};
        resetLabel_->SetText(T(kTexts[buttonClicks_]));
    }

    engine::Routine DoReset() {
        for (int i = 0; i < 6; ++i) co_await engine::NextFrame();
        MaybeSaveBeforeReset(Contexts::sharedInstance());
        co_await engine::RealSeconds(1);
        for (int i = 0; i < 6; ++i) co_await engine::NextFrame();
        if (!GameReset::Begin(Contexts::sharedInstance())) Notices::Tell(T("ResetScreen/Failed"));
        Hide();
    }

    void UpdateText() {
        const Contexts& contexts = Contexts::sharedInstance();
        if (!contexts.viewModel->hasPrestigeGainedOnReset()) return text_->SetText("Nothing to show");
        if (!contexts.gameMetaState->hasPrestige()) return;
        const PrestigeGainedOnReset& gain = contexts.viewModel->prestigeGainedOnReset();
        const double now = contexts.gameMetaState->prestige().Value, after = now + gain.Total;
        ShowSpeeds(now, after);
        ShowSum(gain);
        maps_->Show();
        betterMap_->SetActive(!MapTools::IsOnMostOptimalMap(Contexts::sharedInstance()));
        firstOkLabel_->SetText(T("ResetScreen/Button/Reset") + "\n<size=-8>+ " + NumberExt::ToIdleNum(gain.Total) +
                               Star());
        UpdateButtonText();
    }

    void ShowSpeeds(double now, double after) {
        currentStatus_->SetText(T("ResetScreen/CurrentStatus", NumberExt::ToIdleNum(now), Star(), SpeedOf(now)));
        const auto row = [](const std::string& name, const std::string& before, const std::string& then) {
            return name + ":<indent=50%>" + before + "<indent=72%>➜ <indent=78%><style=attn_green>" + then +
                   "</style></indent></indent></indent>";
        };
        text_->SetText(
            row(T("Label/Prestige"), NumberExt::ToIdleNum(now) + Star(), NumberExt::ToIdleNum(after) + Star()) + "\n" +
            row(T("ResetScreen/EconomyBoost"), "x" + NumberExt::ToIdleNum(SpeedOf(now)),
                "x" + NumberExt::ToIdleNum(SpeedOf(after))));
        const std::string summary = T("ResetScreen/AfterResetSummary", SpeedOf(after) / SpeedOf(now));
        speed_->SetText(summary);
        speedAgain_->SetText(summary);
    }

    void ShowSum(const PrestigeGainedOnReset& gain) {
        const Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateContext& meta = *contexts.gameMetaState;
        const double resources = BalanceTools::ComputeTotalPrestigeResourceFactor(
            meta.hasTotalResourcesCollectedInRun() ? meta.totalResourcesCollectedInRun().Amount : ResourceList{});
        const double tiles = BalanceTools::ComputeTotalPrestigeLandFactor(
            GameContextExt::GetCurrentMapId(*contexts.game), gain.LandCount);
        const std::string count = std::to_string(gain.LandCount);
        landAmount_->SetText(HasTooLittleLand(gain.LandCount)
                                 ? Land() + "<color=red>" + count + " " + T("ResetScreen/Need10")
                                 : Land() + count);
        multiplier_->SetText("x " + NumberExt::ToIdleNum(resources * tiles) + Star() + " =");
        gain_->SetText("+" + NumberExt::ToIdleNum(gain.Total) + Star());
    }

    void UpdateResetStatsText() {
        Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateContext& meta = *contexts.gameMetaState;
        if (!meta.hasTimeOfLastReset()) return stats_->SetText("");
        const auto now = ContextsExt::GetCheckedTime(contexts).value_or(engine::Clock::Main().Now());
        const auto sinceReset = now - meta.timeOfLastReset().Value + TimeTools::GetSkipTimeSinceReset(meta);
        const std::string total =
            meta.hasSaveGameInfo()
                ? TimeSpanExtension::ToNiceShortTimeString(now - meta.saveGameInfo().SaveStart +
                                                           TimeTools::GetSkipTimeSinceGameStart(meta))
                : "";
        stats_->SetText(T("ResetScreen/StatusRow", meta.hasResets() ? meta.resets().Value : 0,
                          TimeSpanExtension::ToNiceShortTimeString(sinceReset), total));
    }

    Ref<SceneObject> mainPanel_{this, "mainPanel"}, areYouSure_{this, "areYouSure"}, betterMap_{this, "betterMap"};
    Ref<engine::ScrollView> scroll_{this, "scroll"};
    Ref<Label> currentStatus_{this, "currentStatus"}, text_{this, "text"}, speed_{this, "speed"};
    Ref<Label> speedAgain_{this, "speedAgain"}, stats_{this, "stats"};
    Ref<Label> landAmount_{this, "landAmount"}, multiplier_{this, "multiplier"}, gain_{this, "gain"};
    RefList<PrestigeResourceTierView> tiers_{this, "tiers"};
    Ref<PrestigeLandTierView> land_{this, "land"};
    Ref<MapCampaignEntryView> chosen_{this, "chosen"};
    Ref<MapCampaignView> maps_{this, "maps"};
    Ref<Button> firstOk_{this, "firstOk"}, reset_{this, "reset"}, cancel_{this, "cancel"};
    Ref<Label> firstOkLabel_{this, "firstOk/label"}, resetLabel_{this, "reset/label"};
    engine::Subscription gainChanged_, mapChanged_;
    int buttonClicks_ = 0;
    bool isFirstTime_ = true;
};
const engine::Registered<ResetGameUiView, UiViewBehaviour> kResetGameUiView{"ResetGameUiView"};

}  // namespace game
