#include <cmath>

#include "engine/audio/Audio.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/timeaway/FastForwardResultEventExt.h"
#include "game/screens/stash/FlyingUiResourceController.h"
#include "game/screens/timeaway/IdleProgressCards.h"
#include "game/services/RemoteConfigSystem.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/AdButtonView.h"
#include "game/widgets/DateText.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

constexpr const char* PLAYER_PREFS_HAS_SEEN_AD_QUESTION_KEY = "FFRV.AdAck";
constexpr double kNothing = 1.4e-45;  // the smallest positive float

bool HasConfirmedDoubling() { return engine::Preferences::Main().GetInt(PLAYER_PREFS_HAS_SEEN_AD_QUESTION_KEY) == 1; }
void ConfirmDoubling() { engine::Preferences::Main().SetInt(PLAYER_PREFS_HAS_SEEN_AD_QUESTION_KEY, 1); }

/// "1/2/2027 5:05 PM"; the last five minutes are rounded off.
std::string LimitText(engine::DateTimeOffset time) {
    return DateText(engine::DateTimeOffset::FromUnixSeconds(time.ToUnixSeconds() / 300 * 300));
}

/// "<br>Academy: 860K", with the sign of each good.
void AddLine(std::string& text, std::string_view term, const ResourceList& gain, bool isDoubled) {
    if (!text.empty()) text += "<br>";
    text += T(term) + ": " + (isDoubled ? "2x " : "");
    for (const auto& [type, amount] : gain) text += NumberExt::ToIdleNumShort(amount) + Res::ResTypeToRichText(type);
}

}  // namespace

/// Welcomes the player back with what was made meanwhile. It is his once he collects it; before that he may double it.
class FastForwardResultView final : public UiViewBehaviour, public ShowsFastForwardResult {
public:
    void OnCreated() override {
        Listen(okButton_->Clicked(), [this] { CollectButtonClick(); });
        Listen(doubleButton_->OnClick, [this] {
            HasConfirmedDoubling() ? DoubleButtonClick() : reallyWannaWatchAdQuestionPanel_->SetActive(true);
        });
        Listen(doubleButtonInPopup_->OnClick, [this] { DoubleButtonClick(); });
        Listen(notNow_->Clicked(), [this] { reallyWannaWatchAdQuestionPanel_->SetActive(false); });
        Listen(preview2x_->Changed(), [this](bool isOn) {
            okButton_->SetInteractable(!isOn);
            SetData();
        });
        for (AdButtonView* button : {doubleButton_.Get(), doubleButtonInPopup_.Get()})
            button->ShouldButtonBeUsableDelegate = [] { return ShouldDoublerBeUsable(); };
    }

    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Logger::CrashlyticsLog("FFRView.Show");
        preview2x_->SetOn(false);
        reallyWannaWatchAdQuestionPanel_->SetActive(false);
        constexpr int kResetsOfAnOldHand = 3;
        if (GameMetaStateContextsExt::GetTotalAmountOfResets(*Contexts::sharedInstance().gameMetaState) >
            kResetsOfAnOldHand) {
            ConfirmDoubling();
        }
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        Logger::CrashlyticsLog("FFRView.Hide");
        firstData_ = true;
        hasHinted_ = false;
    }
    bool IsAsking() const override { return reallyWannaWatchAdQuestionPanel_->IsActive(); }
    bool OnBackButtonPressed() override {
        reallyWannaWatchAdQuestionPanel_->SetActive(false);
        return false;
    }

    /// While the trusted time is still being asked for, the rest may follow: the player hears of it a little later.
    void OnFrame() override {
        constexpr double kPatience = 7, kSilence = 1;
        const double now = engine::Clock::Main().RealTimeSinceStart();
        const bool isAsking = Uplink::Instance()->ShouldShowNetworkActivityIndicator();
        if (isAsking) networkActivityIndicatorLastVisibleTimestamp_ = now;
        if (!offlineRewardWasTimeLimited_ || (now - lastDataUpdateTimestamp_ <= kPatience &&
                                              now - networkActivityIndicatorLastVisibleTimestamp_ <= kSilence))
            return;
        offlineLimited_->SetActive(true);
        if (isAsking && !connectionIssue_->IsActiveSelf()) {
            Logger::CrashlyticsLog("LinkState: " + AwsUplink::Instance()->GetStatusDebug());
            Analytics::LogException(std::runtime_error("Connection Trouble"));
        }
        connectionIssue_->SetActive(isAsking);
    }

    void SetData() override {
        Contexts& contexts = Contexts::sharedInstance();
        if (!contexts.game->hasTerrainEntityGrid() || !contexts.gameEvents->hasFastforwardResultEvent()) return;
        const FastforwardResultEvent& result = contexts.gameEvents->fastforwardResultEvent();
        doubleButton_->UpdateButtonState();
        doubleButtonInPopup_->UpdateButtonState();
        lastDataUpdateTimestamp_ = engine::Clock::Main().RealTimeSinceStart();
        offlineRewardWasTimeLimited_ = result.WasLimited;
        offlineLimited_->SetActive(false);
        thankYou_->SetActive(result.IsDoubleActive);
        preview_->SetActive(!result.IsDoubleActive);
        if (result.IsDoubleActive) {
            preview2x_->SetOnSilently(false);
            okButton_->SetInteractable(true);
        }
        ShowTime(result.TimespanSeconds);
        ShowResetHint();

        const bool is2X = result.IsDoubleActive || preview2x_->IsOn();
        const IdleProgress progress = IdleProgress::Of(contexts, result, is2X);
        if (std::exchange(firstData_, false)) resultLayouter_->Reset();
        resultLayouter_->SetData(progress, is2X);
        ShowDeliveries(progress, result.IsDoubleActive);
        gained_.clear();
        for (const ResourceType category : {ResourceType::Food, ResourceType::Wood, ResourceType::Science})
            if (progress.storage[category] > kNothing) gained_.push_back(category);
        researchHint_->SetActive(progress.storage[ResourceType::Science] <= kNothing &&
                                 progress.research[ResourceType::Science] >= kNothing);
    }

private:
    static bool ShouldDoublerBeUsable() {
        GameEventsContext& events = *Contexts::sharedInstance().gameEvents;
        return events.hasFastforwardResultEvent() && !events.fastforwardResultEvent().IsDoubleActive;
    }

    void ShowTime(float seconds) {
        // Whoever is ahead of the time waits a day at most.
        const double longest = seconds < 0 ? 24 * 3600 : std::numeric_limits<float>::max();
        const engine::TimeSpan away = engine::TimeSpan::FromSeconds(std::min<double>(std::abs(seconds), longest));
        const std::string sign = seconds < 0 ? "-" : "";
        timeText_->SetText(T("WelcomeBack/Message", "<size=+2><color=good>" + sign +
                                                        TimeSpanExtension::ToNiceTimeString(away) + "</color></size>"));
        negativeTime_->SetActive(seconds < 0);
        if (seconds < 0)
            negativeTimeText_->SetText(T("WelcomeBack/NegativeTime", TimeSpanExtension::ToNiceShortTimeString(away)));
        AppStateContext& appState = *Contexts::sharedInstance().appState;
        if (appState.hasNtpTimeHandler()) {
            const IdleTimeCalculator& time = *appState.ntpTimeHandler().TimeCalculator;
            timeLimitedText_->SetText(time.IsClockBehind()
                                          ? T("WelcomeBack/ClockBehind")
                                          : T("WelcomeBack/IdleRewardCapped", LimitText(time.GetTimeClamp())));
        }
    }

    /// A reset that at least doubles the speed is worth a word.
    void ShowResetHint() {
        Contexts& contexts = Contexts::sharedInstance();
        hint_->SetActive(false);
        if (!contexts.viewModel->hasPrestigeGainedOnReset() || !contexts.gameMetaState->hasPrestige()) return;
        const double prestige = contexts.gameMetaState->prestige().Value;
        const double gain = contexts.viewModel->prestigeGainedOnReset().Total;
        const double factor = ((gain + prestige) / 10 + 1) / (prestige / 10 + 1);
        if (!(factor >= 2) || !RemoteConfig::ShouldShowResetHint(contexts)) return;
        if (!std::exchange(hasHinted_, true)) Analytics::LogEvent("Hint_ResetNow", "Mul", factor);
        hint_->SetActive(true);
        hintText_->SetText(T("WelcomeBack/ResetHint", factor));
    }

    void ShowDeliveries(const IdleProgress& progress, bool isDoubled) {
        std::string text;
        const double science = progress.research[ResourceType::Science];
        if (science > 0) AddLine(text, "Research/Research", {{ResourceType::Science, science}}, isDoubled);
        for (const auto& [place, gain] : progress.academies)
            if (gain.MaxVal().V > 0) AddLine(text, "Building/Academy", gain, isDoubled);
        for (const auto& [place, gain] : progress.villages)
            if (gain.MaxVal().V > 0) AddLine(text, "Governor/Progress", gain, isDoubled);
        received_->SetActive(!text.empty());
        transportText_->SetText(text);
    }

    void DoubleButtonClick() {
        if (!Contexts::sharedInstance().gameEvents->hasFastforwardResultEvent()) return;
        ConfirmDoubling();
        reallyWannaWatchAdQuestionPanel_->SetActive(false);
        Analytics::LogEvent("Rewarded_Video_Skipped");
        FastForwardResultEventExt::ActivateDoubler(Contexts::sharedInstance());
    }

    void CollectButtonClick() {
        GameEventsContext& events = *Contexts::sharedInstance().gameEvents;
        if (GameEventsEntity* const event = events.fastforwardResultEventEntity()) {
            const bool isDoubled = event->fastforwardResultEvent().IsDoubleActive;
            Logger::CrashlyticsLog(std::string("FFResultView.OkWithEvent.Doubled: ") + (isDoubled ? "True" : "False"));
            event->isApplyFastforwardResultEvent(true);
            FlyToCounters();
        } else {
            Logger::CrashlyticsLog("FFResultView.OkNoEvent");
        }
        Hide();
    }

    void FlyToCounters() {
        if (gained_.empty()) return;
        engine::Audio::Play("collect_reward");
        FlyingUiResourceController* const flying = FlyingUiResourceController::Find();
        if (!flying) return;
        const Label& source = received_->IsActive() ? *transportText_ : *timeText_;
        for (const ResourceType category : gained_) flying->FlyResources(category, source.Transform());
    }

    Ref<SceneObject> thankYou_{this, "thankYou"}, offlineLimited_{this, "offlineLimited"};
    Ref<SceneObject> negativeTime_{this, "negativeTime"}, hint_{this, "hint"}, researchHint_{this, "researchHint"};
    Ref<SceneObject> reallyWannaWatchAdQuestionPanel_{this, "reallyWannaWatchAdQuestionPanel"};
    Ref<SceneObject> preview_{this, "preview"}, received_{this, "received"};
    Ref<SceneObject> connectionIssue_{this, "connectionIssue"};
    Ref<Label> timeText_{this, "timeText"}, transportText_{this, "transportText"}, hintText_{this, "hintText"};
    Ref<Label> negativeTimeText_{this, "negativeTimeText"}, timeLimitedText_{this, "timeLimitedText"};
    Ref<Button> okButton_{this, "okButton"}, notNow_{this, "notNow"};
    Ref<AdButtonView> doubleButton_{this, "doubleButton"}, doubleButtonInPopup_{this, "doubleButtonInPopup"};
    Ref<Toggle> preview2x_{this, "preview2x"};
    Ref<FastForwardResultViewLayouter> resultLayouter_{this, "results"};
    double lastDataUpdateTimestamp_ = 0, networkActivityIndicatorLastVisibleTimestamp_ = 0;  // real seconds
    std::vector<ResourceType> gained_;                                                       // by the stores
    bool offlineRewardWasTimeLimited_ = false;
    bool hasHinted_ = false;  // has told that the hint is shown
    bool firstData_ = true;   // the gains count up from 0
};
const engine::Registered<FastForwardResultView, UiViewBehaviour> kFastForwardResultView{"FastForwardResultView"};

/// The backend does not believe a device whose clock is far off.
class ShowClockErrorWarning final : public engine::View {
public:
    void OnFrame() override {
        child_->SetActive(AwsUplink::Instance()->State() == AwsUplink::InitState::ErrorCredentialsExpired);
    }

private:
    engine::Ref<engine::SceneObject> child_{this, "clockError"};
};
const engine::Registered<ShowClockErrorWarning> kShowClockErrorWarning{"ShowClockErrorWarning"};

}  // namespace game
