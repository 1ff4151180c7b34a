// When the governors on offer leave, and how the player moves that hour.
#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/widgets/DateText.h"
#include "game/widgets/UiController.h"

namespace game {

using namespace NeutralVillageQuestTools;

/// How long the governor of the selected village stays, or when the next one comes. A tap lets them come later.
class NeutralVillageQuestTimeRemainingView final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] { UiController::Instance()->ShowGovernorUserTimeOffsetView(); });
    }
    void OnEnabled() override { shown_.clear(); }
    void OnLateFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* const center = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!GameRules::IsNeutralVillageCenter(center)) return;
        std::string text = Text(contexts, *center);
        if (text != shown_) text_->SetText(shown_ = std::move(text));
    }

private:
    static std::string Text(Contexts& contexts, const GameEntity& center) {
        const bool isOver = IsQuestTimeover(contexts, center, 0), isLooted = IsGovernorLooted(contexts, center);
        if (!isLooted && IsQuestComplete(contexts, center)) return T("Label/Quest/Ready");
        if (!isLooted && isOver) return T("Label/Quest/Timeout");
        const std::string head = T(isLooted ? "Label/Quest/NextGovernor" : "Label/Quest/EndOfTerm") + ": ";
        if (isOver) return head + T("Label/Quest/Ready");

        const int64_t left = GetSlotTimeLeft(contexts, center);
        const bool isTooSlow = IsQuestActive(center) &&
                               GetQuestTimeNeededWithCurrentRateSeconds(contexts, center) > static_cast<double>(left);
        return head + (isTooSlow ? "<color=warning>" : "") + Duration(left);
    }
    static std::string Duration(int64_t seconds) {
        constexpr int64_t kMinute = 60, kHour = 3600;
        if (seconds < kHour) return Format("{0:00}:{1:00}:{2:00}", 0, seconds / kMinute, seconds % kMinute);
        return TimeSpanExtension::ToNiceShortTimeString(engine::TimeSpan::FromSeconds(static_cast<double>(seconds)));
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> text_{this};
    std::string shown_;
};
const engine::Registered<NeutralVillageQuestTimeRemainingView> kNeutralVillageQuestTimeRemainingView{
    "NeutralVillageQuestTimeRemainingView"};

/// Until when nobody is on offer.
class NeutralVillageUserOffsetTimeShiftActiveView final : public engine::View {
public:
    void OnLateFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        const int64_t end = GovernorTime::GetActiveGovernorUserOffsetShiftInfo(*contexts.gameMetaState).End();
        const int64_t left = std::max<int64_t>(0, end - GovernorTime::GetGovernorGameTimeSeconds(contexts));
        if (left == shownLeft_) return;
        shownLeft_ = left;
        const auto at = engine::DateTimeOffset::FromUnixSeconds(end);
        message_->SetText(T("Governor/Label/WaitingForNewTermToBegin", DateText(at)));
        constexpr int64_t kMinute = 60, kHour = 3600;
        timeleft_->SetText(Format("{0:00}:{1:00}:{2:00}", left / kHour, left / kMinute % 60, left % kMinute));
    }

private:
    engine::Ref<engine::Label> message_{this, "message"}, timeleft_{this, "timeleft"};
    int64_t shownLeft_ = -1;
};
const engine::Registered<NeutralVillageUserOffsetTimeShiftActiveView> kNeutralVillageUserOffsetTimeShiftActiveView{
    "NeutralVillageUserOffsetTimeShiftActiveView"};

/// Lets the player choose an hour at which new governors come. That takes gems, and rests for some days.
class GovernorUserTimeOffsetView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(plusButton_->Clicked(), [this] { Change(1); });
        Listen(minusButton_->Clicked(), [this] { Change(-1); });
        Listen(setButton_->Clicked(), [this] {
            Contexts& contexts = Contexts::sharedInstance();
            if (!ContextsExt::AreTransactionsPossible(contexts)) return;
            GovernorTime::CreateGovernorUserOffsetShift(contexts, std::exchange(offsetHours_, 0));
            Refresh();
        });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        offsetHours_ = 0;
        descText_->SetText(T("Governor/Label/AdjustGovernorTimeDesc", "<size=-3><alpha=#cc>"));
        Refresh();
    }

private:
    static constexpr int kMost = 23;

    void Change(int step) {
        offsetHours_ = std::clamp(offsetHours_ + step, 0, kMost);
        Refresh();
    }

    void Refresh() {
        Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateContext& meta = *contexts.gameMetaState;
        const bool isPossible =
            BalanceTools::Data().DataVersion >= ContentVersionManager::CONTENT_VERSION_ALLOW_GOVERNOR_USERTIME_SHIFT &&
            TimeTools::TimeSystemAvailable(contexts) && GovernorTime::IsGovernorTimeInitialized(meta) &&
            GovernorTime::GetActiveGovernorUserOffsetShiftInfo(meta).start == 0;
        const int price = TransactionTools::GetPriceForGovernorUserTimeShift(meta);
        const bool canPay = TransactionTools::GetGemTotal(meta) >= price;
        blocker_->SetActive(!isPossible);
        minusButton_->SetInteractable(isPossible && offsetHours_ > 0);
        plusButton_->SetInteractable(isPossible && offsetHours_ < kMost);
        setButton_->SetInteractable(isPossible && canPay && offsetHours_ > 0);
        for (Label* text : {buttonText_.Get(), questionPrice_.Get()}) {
            text->SetText(price == 0 ? T("Label/FREE")
                                     : (canPay ? "" : "<style=missingresource>") + std::to_string(price) +
                                           " <sprite name=premium>");
        }

        const engine::DateTimeOffset end = GovernorTime::GetGovernorTermEndIncludingPendingShifts(contexts);
        const bool isKnown = end != engine::DateTimeOffset{};
        const auto at = AtDevice(end + engine::TimeSpan::FromSeconds(offsetHours_ * 3600.0));
        dateText_->SetText(isKnown ? DayText(at) : "");
        timeText_->SetText(isKnown ? ClockText(at) : "");
    }

    Ref<Button> plusButton_{this, "plus"}, minusButton_{this, "minus"}, setButton_{this, "set"};
    Ref<Label> buttonText_{this, "set/label"}, questionPrice_{this, "set/confirm/price"},
        descText_{this, "description"}, dateText_{this, "date"}, timeText_{this, "time"};
    Ref<SceneObject> blocker_{this, "blocker"};
    int offsetHours_ = 0;
};
const engine::Registered<GovernorUserTimeOffsetView, UiViewBehaviour> kGovernorUserTimeOffsetView{
    "GovernorUserTimeOffsetView"};

}  // namespace game
