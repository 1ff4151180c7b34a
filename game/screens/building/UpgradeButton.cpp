// The main action of a building's panel, and what is said about it.
#include "engine/input/Gestures.h"
#include "engine/time/Clock.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/InputContext.h"
#include "game/lib/Text.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/screens/building/MultiUpgradeButtonView.h"
#include "game/screens/building/SelectedCellBuildInfoObserverView.h"
#include "game/screens/building/UpgradeHints.h"
#include "game/screens/building/UpgradeTargets.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/screens/quests/TutorialUiTarget.h"

namespace game {

/// Upgrades the selected building: a tap by the chosen number of levels, a long press or a stroke upwards opens the row
/// of further numbers.
class SelectedCellBuildInfoUpgradeButtonView final : public SelectedCellBuildInfoObserverView {
public:
    // Tap and long press share kPressTime, so 0.3 seconds is the border between ordering and
    // opening the row. Submitted leads to the same handler as the tap; should both come in one
    // frame, Order lets just one command through.
    void OnCreated() override {
        engine::SceneObject& object = button_->Object();
        auto* tap = object.Add<engine::TapGesture>();
        tap->timeLimit = kPressTime;
        tap->distanceLimit = 1;
        Listen(tap->tapped, [this](auto&) { OnButtonClick(); });
        Listen(button_->Submitted(), [this] { OnButtonClick(); });
        auto* press = object.Add<engine::LongPressGesture>();
        press->timeToPress = kPressTime;
        press->distanceLimit = 1;
        Listen(press->pressed, [this](engine::Vector2) { OpenRow(); });
        auto* flick = object.Add<engine::FlickGesture>();
        flick->direction = engine::FlickGesture::Direction::Vertical;
        Listen(flick->flicked, [this](engine::Vector2 stroke) { OnFlicked(stroke); });
        // The row hands over its own number of levels, so the chosen amount plays no part here.
        // The info is fetched at the click, since the selection may have changed after the row was
        // opened.
        Listen(row_->ButtonClicked, [this](int levels) {
            const SelectedGridCellBuildInfo* info = BuildInfo();
            if (info && info->IsUpgrade) Order(*info, levels);
        });
    }
    // Hides the row as well, so that it is not left open for the next time.
    void OnDisabled() override {
        SelectedCellBuildInfoObserverView::OnDisabled();
        row_->Hide();
    }

private:
    static constexpr float kPressTime = 0.3f;

    // Without info the button is only locked; text, face and row keep what they last showed. The
    // face asks whether the tier is reached or passed: from level 20 to 30, with the next tier at
    // 25, it is still "next".
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        button_->SetInteractable(info && BuildCommand::CanOrder(Contexts::sharedInstance(), info->Type));
        if (!info) return;
        text_->SetText(info->Amount > 1 ? T("Button/Upgrade") + " x" + std::to_string(info->Amount)
                                        : T("Button/Upgrade"));
        face_->SetSkin(UpgradeTargets::ReachesTier(*info) ? "next" : "go");
        row_->SetData(*info);
    }

    // The gestures report touches apart from the button, so its interactable state is tested here.
    // What is not an upgrade is ordered with one level, whatever Amount says.
    void OnButtonClick() {
        const SelectedGridCellBuildInfo* info = BuildInfo();
        if (!info || !button_->IsInteractable()) return;
        Order(*info, info->IsUpgrade ? info->Amount : 1);
        NoticeFastTaps();
    }

    /// What the player saw is worth one order a frame.
    void Order(const SelectedGridCellBuildInfo& info, int levels) {
        const int64_t frame = engine::Clock::Main().Frame();
        // The exchange stores the frame even when the order is dropped. Orders in frames 500, 500
        // and 501 give two commands; the start value of -1 lets frame 0 through as well.
        if (frame == std::exchange(lastOrder_, frame)) return;
        // Nothing is built or paid here; the order leaves as a new input entity.
        Contexts::sharedInstance().input->CreateEntity()->AddBuildInputCommand(info.Pos, info.Type, levels, false, 0);
        tutorial_->ManualClickHandler();
    }

    /// Who taps again and again does not know of the row yet.
    void NoticeFastTaps() {
        constexpr double kFast = 0.4;
        constexpr int kManyTaps = 5;
        const double now = engine::Clock::Main().PreciseTime();
        // Counts gaps, not taps: each one under 0.4 seconds adds one, and a longer one starts
        // again at 0. Taps 0.3 seconds apart give 0, 1, 2, 3, 4, 5, so the sixth brings up the
        // hint, unless the row is open already.
        fastTaps_ = now - std::exchange(lastTap_, now) < kFast ? fastTaps_ + 1 : 0;
        if (fastTaps_ >= kManyTaps && !row_->IsActiveAndEnabled()) hint_->Show();
    }

    // Long press and upward stroke both end here, and neither works before the tutorial is
    // complete. The row is filled at once, without waiting for the next UpdateUi.
    void OpenRow() {
        if (!CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance())) return;
        row_->Show();
        if (const SelectedGridCellBuildInfo* info = BuildInfo()) row_->SetData(*info);
    }

    void OnFlicked(engine::Vector2 stroke) {
        if (stroke.y > 0) OpenRow();
        if (stroke.y < 0 && CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance())) row_->Hide();
    }

    engine::Ref<engine::Button> button_{this, "upgrade"};
    engine::Ref<engine::Box> face_{this, "upgrade"};
    engine::Ref<engine::Label> text_{this, "upgrade/text"};
    engine::Ref<TutorialUiTarget> tutorial_{this, "upgrade"};
    engine::Ref<LongPressHintView> hint_{this, "hold"};
    engine::Ref<MultiUpgradeButtonView> row_{this, "levels"};
    int64_t lastOrder_ = -1;
    double lastTap_ = 0;
    int fastTaps_ = 0;
};
const engine::Registered<SelectedCellBuildInfoUpgradeButtonView> kSelectedCellBuildInfoUpgradeButtonView{
    "SelectedCellBuildInfoUpgradeButtonView"};

/// A sign on the button for an upgrade that ends right at the next tier.
class SelectedCellBuildInfoUpgradeButtonTierBoostSignal final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        // Equality is stricter than the test for the button's face: with the next tier at 25, an
        // upgrade to 25 shows the sign, one to 30 does not.
        sign_->SetActive(info && info->IsUpgrade && info->NextLevel == info->NextBoostLevel);
    }
    engine::Ref<engine::SceneObject> sign_{this, "upgrade/tier"};
};
const engine::Registered<SelectedCellBuildInfoUpgradeButtonTierBoostSignal>
    kSelectedCellBuildInfoUpgradeButtonTierBoostSignal{"SelectedCellBuildInfoUpgradeButtonTierBoostSignal"};

class SelectedCellBuildInfoUpgradeButtonCostText final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        cost_->SetText(info ? UpgradeTexts::Cost(Contexts::sharedInstance(), *info) : "");
    }
    engine::Ref<engine::Label> cost_{this, "upgrade/cost"};
};
const engine::Registered<SelectedCellBuildInfoUpgradeButtonCostText> kSelectedCellBuildInfoUpgradeButtonCostText{
    "SelectedCellBuildInfoUpgradeButtonCostText"};

class SelectedCellBuildInfoUpgradeButtonDiffTextView final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        // The selected cell is dereferenced whenever there is info, so info must not be handed
        // over without a cell.
        gain_->SetText(info ? UpgradeTexts::Gain(Contexts::sharedInstance(), *SelectedCell(), *info) : "");
    }
    engine::Ref<engine::Label> gain_{this, "upgrade/gain"};
};
const engine::Registered<SelectedCellBuildInfoUpgradeButtonDiffTextView>
    kSelectedCellBuildInfoUpgradeButtonDiffTextView{"SelectedCellBuildInfoUpgradeButtonDiffTextView"};

/// How much of the price is there. The line goes once all of it is, and where there is nothing to pay for.
class SelectedCellBuildInfoCanPayPercentSliderView final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        const float share = info ? EconomyUtils::CanPayPercent(info->BuildCost, info->ResourcesAvailable) : 0;
        slider_->SetSize(share);
        // Null info gives a share of 0, which by itself would count as unpaid and show the line;
        // hence the test for info.
        slider_->Object().SetActive(info && share < 1 &&
                                    !HasAll(info->State, IsBuildCommandExecutable_State::MaxLevelReached));
    }
    engine::Ref<engine::ScrollBar> slider_{this, "upgrade/payable"};
};
const engine::Registered<SelectedCellBuildInfoCanPayPercentSliderView> kSelectedCellBuildInfoCanPayPercentSliderView{
    "SelectedCellBuildInfoCanPayPercentSliderView"};

/// Chooses how many levels an upgrade buys.
class BuildAmountSelector final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { ChooseNext(); });
    }
    // The amount lives in the input context, not in this view, so the label is read anew each time
    // the view comes up.
    void OnEnabled() override { ShowAmount(); }

private:
    static constexpr int kMax = std::numeric_limits<int>::max();

    void ChooseNext() {
        // The closing 1 makes the list a ring: find stops at the first 1, so current[1] always
        // exists and kMax is followed by 1. An amount that is not in the list stays as it is.
        constexpr int kAmounts[] = {1, 10, 100, kMax, 1};
        InputContext& input = *Contexts::sharedInstance().input;
        const int* current = std::ranges::find(kAmounts, input.selectedUpgradeAmount().Amount);
        if (current != std::end(kAmounts)) input.ReplaceSelectedUpgradeAmount(current[1]);
        ShowAmount();
    }
    void ShowAmount() {
        InputContext& input = *Contexts::sharedInstance().input;
        if (!input.hasSelectedUpgradeAmount()) return;
        const int amount = input.selectedUpgradeAmount().Amount;
        label_->SetText(amount == kMax ? T("Label/Max") : std::to_string(amount) + "x");
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> label_{this, "label"};
};
const engine::Registered<BuildAmountSelector> kBuildAmountSelector{"BuildAmountSelector"};

}  // namespace game
