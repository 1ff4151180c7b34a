/*
 * Runs two hints that remember their showings differently. The long press label counts them in the
 * object itself, stands for a second and then slides away through a tween; the button about the
 * long wait keeps its two counts in the preferences. A controller decides at each update whether
 * that button is shown, asking IsWanted before it adds to the count.
 */
#include "game/screens/building/UpgradeHints.h"

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Text.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/screens/building/SelectedCellBuildInfoObserverView.h"
#include "game/services/RemoteConfigSystem.h"
#include "game/widgets/GenericMessagePopup.h"

namespace game {
namespace {

constexpr float kSlide = 38;  // how far the label comes up
constexpr std::string_view kOffered = "ETATooHighHintCount", kOpened = "ETATooHighShowCount";

void Increase(std::string_view key) {
    engine::Preferences& preferences = engine::Preferences::Main();
    preferences.SetInt(key, preferences.GetInt(key) + 1);
}

}  // namespace

// Hold for more levels

void LongPressHintView::Show() {
    if (activations_ >= kMostOften) return;
    // The resting height is read only the first time, since later the label may stand lower, in
    // mid-slide or at the slide's end.
    if (activations_++ == 0) top_ = Transform().AnchoredPosition().y;
    // A slide still under way would go on pulling the label down and then hide it.
    engine::Tween::Kill(this);
    isLeaving_ = false;
    shownAt_ = engine::Clock::Main().PreciseTime();
    MoveTo(top_);
    Object().SetActive(true);
}

void LongPressHintView::OnFrame() {
    // The flag keeps a new tween from being started each frame. From a top of 100 the label sinks
    // to 62 in half a second and is then hidden.
    if (isLeaving_ || engine::Clock::Main().PreciseTime() - shownAt_ <= 1) return;
    isLeaving_ = true;
    engine::Tween::To(
        this, [](const LongPressHintView& hint) { return hint.Transform().AnchoredPosition().y; },
        &LongPressHintView::MoveTo, top_ - kSlide, 0.5f)
        .OnComplete([this] { Object().SetActive(false); });
}

void LongPressHintView::MoveTo(float y) { Transform().SetAnchoredPosition({Transform().AnchoredPosition().x, y}); }

const engine::Registered<LongPressHintView> kLongPressHintView{"LongPressHintView"};

// Why it takes so long

void EtaTooHighView::OnCreated() {
    Listen(button_->Clicked(), [this] { Click(); });
}

bool EtaTooHighView::IsWanted() const {
    const engine::Preferences& preferences = engine::Preferences::Main();
    // Either limit ends the offers: 30 times offered is enough, even if it was never opened.
    return preferences.GetInt(kOffered) < 30 && preferences.GetInt(kOpened) < 3;
}

void EtaTooHighView::IncreaseHintCount() { Increase(kOffered); }

void EtaTooHighView::Click() {
    // Without a popup the click still counts and the button still goes.
    if (auto* popup = GenericMessagePopup::Instance()) popup->EnqueueMessage("", T("Tutorial/EtaTooHigh"));
    Analytics::LogEvent("Hint_EtaTooHigh");
    Increase(kOpened);
    Object().SetActive(false);
}

const engine::Registered<EtaTooHighView> kEtaTooHighView{"EtaTooHighView"};

/// Offers the explanation while the castle's next level is hours away and a reset would help.
class SelectedCellBuildInfoEtaTooHighViewController final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        const bool isOffered = info && IsFarAway(*info) && view_->IsWanted();
        view_->Object().SetActive(isOffered);
        // Raised only after IsWanted was asked: a count of 29 still lets the button show and then
        // becomes 30.
        if (isOffered) view_->IncreaseHintCount();
    }

    static bool IsFarAway(const SelectedGridCellBuildInfo& info) {
        constexpr double kThreeHours = 3 * 3600, kEnoughPrestige = 100'000;
        // All of these must hold at once, and an Eta of exactly 10800 is not yet far away.
        return info.Type == BuildingType::Castle &&
               !HasAll(info.State, IsBuildCommandExecutable_State::MaxLevelReached) && info.Eta > kThreeHours &&
               RemoteConfig::ShouldShowResetHint(Contexts::sharedInstance()) &&
               PrestigeExtension::GetCurrentPrestige(*Contexts::sharedInstance().gameMetaState) < kEnoughPrestige;
    }

    engine::Ref<EtaTooHighView> view_{this, "wait"};
};
const engine::Registered<SelectedCellBuildInfoEtaTooHighViewController> kSelectedCellBuildInfoEtaTooHighViewController{
    "SelectedCellBuildInfoEtaTooHighViewController"};

}  // namespace game
