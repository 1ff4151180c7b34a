#include "game/services/LocalNotifications.h"

#include <algorithm>
#include <cmath>

#include "engine/device/Reminders.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/research/ResearchProgress.h"

namespace game {
namespace {

constexpr std::string_view kPermission = "NotificationPermission";

// Each kind of reminder has a number of its own.
constexpr int RESEARCH_FINISHED_ID = 133, ADBOOST_STOPPED_ID = 121, TEST_ID = 134;
constexpr int DAY0_CLAIM_ID = 99, DAY0_BUILD_FOODSTORE_ID = 91, DAY1_INVEST_ID = 103, DAY7_COMEBACK_ID = 115;

std::string_view NameOf(LocalNotifications::Permission permission) {
    static constexpr std::string_view kNames[] = {
        "NotRequested", "Allowed", "Denied", "DeniedDontAskAgain", "RequestPending", "NotificationsBlockedForApp",
    };
    return kNames[static_cast<size_t>(permission)];
}

void Remind(int id, std::string_view term, double seconds) {
    LocalNotifications::ScheduleNotification(id, T("Notification/Headline"), T(term), static_cast<int>(seconds));
}

/// Six in the evening, in so many days.
double SecondsUntilEvening(int days) {
    const auto now = engine::Clock::Main().Now().Local();
    return (days * 24 + 18 - now.hour) * 3600.0 - now.minute * 60 - now.second;
}

}  // namespace

class LocalNotificationsSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    explicit LocalNotificationsSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        Group<AppStateEntity>* const suspended = contexts_.appState->GetGroup(AppStateMatcher::AppSuspended);
        leaves_ = suspended->Listen(GroupEvent::Added, [this] { ScheduleNotifications(); });
        returns_ = suspended->Listen(GroupEvent::Removed, CancelAllNotifications);
        Analytics::SetUserProperty("notifyPerm", NameOf(LocalNotifications::GetPermission()));
        CancelAllNotifications();
    }
    void TearDown() override { ScheduleNotifications(); }

private:
    static void CancelAllNotifications() { engine::Reminders::Main().CancelAll(); }

    void ScheduleNotifications() {
        if (!LocalNotifications::AreNotificationsAllowedInSystem()) return;
        RemindOfLand();
        Remind(DAY1_INVEST_ID, "Notification/InvestInFoodProduction", SecondsUntilEvening(1));
        Remind(DAY7_COMEBACK_ID, "Notification/SpendResources", SecondsUntilEvening(7));
        RemindOfBoost();
        RemindOfResearch();
    }

    /// Only those who have just begun.
    void RemindOfLand() {
        constexpr int kMostTiles = 14;
        constexpr double kDay = 24 * 3600, kSoonest = 300, kSpare = 10;
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (PrestigeExtension::GetCurrentPrestige(*contexts_.gameMetaState) != 0 ||
            (meta.hasMaxLand() && meta.maxLand().Value > kMostTiles)) {
            Logger::Debug("Skipping instant notification");
            return;
        }
        ViewModelContext& viewModel = *contexts_.viewModel;
        const double eta = viewModel.hasNextSettlementCost() ? viewModel.nextSettlementCost().Eta : 0;
        if (std::isnan(eta)) {
            Remind(DAY0_BUILD_FOODSTORE_ID, "Notification/BuildAFoodStore", kSoonest);
        } else if (eta < kDay) {
            Remind(DAY0_CLAIM_ID, "Notification/ClaimMoreLand", std::trunc(std::max(kSoonest, eta)) + kSpare);
        }
    }

    void RemindOfBoost() {
        AppStateContext& appState = *contexts_.appState;
        if (!appState.hasSystemSettings() || !appState.systemSettings().AdBoostNotifications) return;
        const float left = AdBoostHelper::GetNextAdBoostFinishedTimeSeconds(contexts_);
        if (left > kMinute) Remind(ADBOOST_STOPPED_ID, "Notification/BoostEnded", left);
    }

    void RemindOfResearch() {
        constexpr double kYear = 365 * 24 * 3600.0;
        const double left = ResearchProgress::GetActiveResearchTimeLeftSeconds(contexts_);
        if (left > kMinute && left < kYear)
            LocalNotifications::ScheduleNotification(RESEARCH_FINISHED_ID, T("Notification/Headline"),
                                                     T("Notification/ResearchFinished"), static_cast<int>(left));
    }

    static constexpr float kMinute = 60;  // who is away for less needs no reminder
    Contexts& contexts_;
    engine::Subscription leaves_, returns_;
};
SYSTEM(LocalNotificationsSystem)

LocalNotifications::Permission LocalNotifications::GetPermission() {
    const int kept = engine::Preferences::Main().GetInt(kPermission);
    return kept == 1 ? Permission::Allowed : kept == 2 ? Permission::Denied : Permission::NotRequested;
}

void LocalNotifications::SetAllowed(bool allowed) {
    const Permission permission = allowed ? Permission::Allowed : Permission::Denied;
    engine::Preferences::Main().SetInt(kPermission, static_cast<int>(permission));
    engine::Preferences::Main().Save();
    Analytics::SetUserProperty("notifyPerm", NameOf(permission));
}

bool LocalNotifications::AreNotificationsAllowedInSystem() { return GetPermission() == Permission::Allowed; }
bool LocalNotifications::CanWeAskForPermissions() { return GetPermission() == Permission::NotRequested; }

void LocalNotifications::AskForNotificationPermission() {
    Analytics::LogEvent("AskingForNotificationPermission");
    SetAllowed(true);
}

void LocalNotifications::ScheduleNotification(int id, std::string title, std::string text, int secondsUntil) {
    if (!AreNotificationsAllowedInSystem()) return;
    engine::Reminders::Main().Schedule(id, {std::move(title), std::move(text)}, std::chrono::seconds(secondsUntil));
}

void LocalNotifications::TestNotification() {
    ScheduleNotification(TEST_ID, "TEST", "Your Majesty! This is a test!", 15);
}

}  // namespace game
