// The calendar of daily rewards, and who opens it.

#include <algorithm>
#include <ranges>

#include "engine/audio/Audio.h"
#include "engine/ui/Animator.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Text.h"
#include "game/rules/frame/System.h"
#include "game/rules/stash/DailyReward.h"
#include "game/screens/stash/FlyingUiResourceController.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"

namespace game {

/// One day with what it brings.
class DailyRewardElement final : public engine::View {
public:
    // The day is counted from one and is only shown. Each part is set on every call, so an element
    // can be shown again in another state. Gems keep their number even when it is 1, unlike the
    // rewards that go through ShowCount.
    void SetReward(int day, const DailyRewardEntry& entry, bool isCollected) {
        checkedOffOverlay_->SetActive(isCollected);
        rewards_->SetAlpha(isCollected ? 0.25f : 1);
        dayText_->SetText(Format("{0} {1}", T("Label/Day"), day));
        gemReward_->SetActive(entry.Gems > 0);
        gemRewardText_->SetText(std::to_string(entry.Gems));
        ShowCount(*boostReward_, *boostRewardText_, entry.Boosts);
        ShowCount(*chestReward1_, *chestReward1Text_, entry.GreenChests);
        ShowCount(*chestReward2_, *chestReward2Text_, entry.BlueChests);
    }
    void SetIsNext(bool isNext) {
        // The variant "done" marks the day that can be collected now, not one that has been.
        card_->SetVariant(isNext ? "done" : "");
        animator_->SetBool("NextReward", isNext);
        dayText_->SetColor(isNext ? engine::Color::Hex(0xFFC93C) : engine::Color::Hex(0xDCC9B6));
    }

private:
    /// One needs no number.
    static void ShowCount(engine::SceneObject& reward, engine::Label& text, int count) {
        // None hides the whole reward, one shows it without a number, and three shows "3x".
        reward.SetActive(count > 0);
        text.Object().SetActive(count > 1);
        text.SetText(Format("{0}x", count));
    }

    engine::Ref<engine::Box> card_{this};
    engine::Ref<engine::Animator> animator_{this};
    engine::Ref<engine::CanvasGroup> rewards_{this, "rewards"};
    engine::Ref<engine::Label> dayText_{this, "day"}, gemRewardText_{this, "gems/text"},
        boostRewardText_{this, "boosts/text"};
    engine::Ref<engine::Label> chestReward1Text_{this, "green/text"}, chestReward2Text_{this, "blue/text"};
    engine::Ref<engine::SceneObject> gemReward_{this, "gems"}, boostReward_{this, "boosts"},
        chestReward1_{this, "green"};
    engine::Ref<engine::SceneObject> chestReward2_{this, "blue"}, checkedOffOverlay_{this, "collected"};
};
const engine::Registered<DailyRewardElement> kDailyRewardElement{"DailyRewardElement"};

class DailyRewardView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(collectButton_->Clicked(), [this] { CollectButtonPressed(); });
    }
    // Reads the state anew at each showing; the view itself remembers no day. The same test of
    // time and eligibility decides the highlight and the text of the button.
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Contexts& contexts = Contexts::sharedInstance();
        const int next = NextDay();
        // Without a handler of network time eligibility is not even asked: no day is marked and
        // the button says that it closes.
        const bool isDue =
            contexts.appState->hasNtpTimeHandler() && TransactionTools::IsEligibleForDailyReward(contexts);
        const std::vector<DailyRewardEntry>& rewards = BalanceTools::Data().DailyRewardData;
        const auto show = [&](DailyRewardElement& element, int day) {
            // Days count from zero here and from one on the card. With next at 4, days 1 to 4 are
            // dimmed and day 5 is marked if it is due. The check in at() throws when the content
            // has fewer rewards than the calendar has days.
            element.SetReward(day + 1, rewards.at(static_cast<size_t>(day)), day < next);
            element.SetIsNext(isDue && day == next);
        };
        // The grid takes the indices 0 to 27; 28 and 29 go to the two cards that stand apart, as
        // days 29 and 30.
        days_.Show(std::views::iota(0, kDaysInTheGrid), show);
        show(*day29_, kDaysInTheGrid);
        show(*day30_, kDaysInTheGrid + 1);
        collectText_->SetText(T(isDue ? "Button/Collect" : "Button/Close"));
    }
    void OnPostShow() override { StartRoutine(ScrollToNextDay()); }

private:
    static constexpr int kDaysInTheGrid = 28;

    static int NextDay() {
        const uint32_t bitmap = TransactionTools::GetDailyRewardBitmap(*Contexts::sharedInstance().gameMetaState);
        return TransactionTools::GetNextDailyRewardIndex(bitmap);
    }

    /// Low windows show only some of the weeks.
    engine::Routine ScrollToNextDay() {
        // Gives the layout a frame to place the cards that were just filled, since the scrolling
        // depends on where they are.
        co_await engine::NextFrame();
        const int day = NextDay();
        // Index 28 is day 29, and whatever lies beyond it goes to day 30.
        const DailyRewardElement& element = day < kDaysInTheGrid    ? days_.At(static_cast<size_t>(day))
                                            : day == kDaysInTheGrid ? *day29_
                                                                    : *day30_;
        if (auto* const list = element.Object().GetInParents<engine::ScrollView>())
            ScrollViewExt::CenterOnItem(*list, element.Transform(), 0);
    }

    void CollectButtonPressed() {
        Contexts& contexts = Contexts::sharedInstance();
        // While no transaction is possible a press changes nothing and the view stays open.
        if (!ContextsExt::AreTransactionsPossible(contexts)) return;
        // Asked whatever the button says. The result decides, not what was due when the calendar
        // opened: without time or a reward it is empty, and the view just closes.
        const auto entry =
            contexts.appState->hasNtpTimeHandler() ? TransactionTools::ProcessDailyReward(contexts) : std::nullopt;
        if (entry) {
            engine::Audio::Play("collect_reward");
            // The sound goes with any reward, but icons fly only for gems, and only in a scene
            // that has the controller.
            if (auto* flying = FlyingUiResourceController::Find(); flying && entry->Gems > 0)
                flying->FlyGems(collectButton_->Transform());
        }
        if (UiController* ui = UiController::Instance()) ui->Close(*this);
    }

    engine::Rows<DailyRewardElement> days_{this, "day1"};
    Ref<DailyRewardElement> day29_{this, "day29"}, day30_{this, "day30"};
    Ref<Button> collectButton_{this, "collect"};
    Ref<Label> collectText_{this, "collect/label"};
};
const engine::Registered<DailyRewardView, UiViewBehaviour> kDailyRewardView{"DailyRewardView"};

/// There once the player has taken a reward: by then he knows what it opens.
class HideDailyRewardButtonOnDay0 final : public engine::View {
public:
    // Set up at creation because OnEnabled may switch the object off: it must hear of the first
    // reward while it is hidden.
    void OnCreated() override {
        Listen(Contexts::sharedInstance().gameMetaState->GetGroup(GameMetaStateMatcher::TxDailyReward)->OnEntityAdded,
               [this](auto&&...) { Object().SetActive(true); });
    }
    // Runs again when the first reward switches the object on. By then a latest reward exists, so
    // it stays.
    void OnEnabled() override {
        if (!TransactionTools::GetLatestDailyReward(*Contexts::sharedInstance().gameMetaState))
            Object().SetActive(false);
    }
};
const engine::Registered<HideDailyRewardButtonOnDay0> kHideDailyRewardButton{"HideDailyRewardButtonOnDay0"};

/// Opens the calendar when the player comes back and a reward is due. He has no button for his first one: that also
/// shows when it falls due while he plays, as soon as no view is open.
class ShowDailyRewardWindowSystem final : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit ShowDailyRewardWindowSystem(Contexts& contexts) : contexts_(contexts) {}

    // The listeners only set flags; the calendar is opened in Execute alone. The result of the
    // time away counts when its event is removed, so the calendar comes after it.
    void Initialize() override {
        GameEventsContext& events = *contexts_.gameEvents;
        listening_[0] =
            events.GetGroup(GameEventsMatcher::ApplyFastforwardResultEvent)->Listen(GroupEvent::Removed, [this] {
                hasReturned_ = true;
            });
        listening_[1] =
            events.GetGroup(GameEventsMatcher::TickEvent)->Listen(GroupEvent::Added, [this] { LookForTheFirst(); });
    }
    void TearDown() override { listening_ = {}; }

    void Execute() override {
        // A return is used up by this one call, whatever comes of it. The wait for the first
        // reward lasts until a call finds no view open.
        const bool hasReturned = std::exchange(hasReturned_, false);
        if (!hasReturned && !waitsForTheFirst_) return;
        auto* const ui = engine::Scenes::FindFirst<UiController>();
        // After a return the calendar opens even over another view; the first reward waits for its
        // turn.
        if (!ui || (!hasReturned && ui->CurrentView())) return;
        // Ended before the test below, since the reward may no longer be due after the wait.
        waitsForTheFirst_ = false;
        if (!IsDue()) return;
        // Keeps the next tick from taking this reward for one that has just fallen due and opening
        // the calendar again.
        wasDue_ = true;
        ui->StopDelayedView();
        ui->ShowDailyRewardView();
    }

private:
    bool IsDue() const {
        return contexts_.appState->hasNtpTimeHandler() && TransactionTools::IsEligibleForDailyReward(contexts_);
    }
    // Runs at each tick and acts only on the change from not due to due. If the player closes the
    // calendar without taking his first reward, it does not come back at the next tick, but only
    // after a return or after a time when nothing was due.
    void LookForTheFirst() {
        if (TransactionTools::GetLatestDailyReward(*contexts_.gameMetaState)) return;
        const bool isDue = IsDue();
        if (isDue && !wasDue_) waitsForTheFirst_ = true;
        wasDue_ = isDue;
    }

    Contexts& contexts_;
    std::array<engine::Subscription, 2> listening_;
    bool hasReturned_ = false, waitsForTheFirst_ = false, wasDue_ = false;
};
SYSTEM(ShowDailyRewardWindowSystem)

}  // namespace game
