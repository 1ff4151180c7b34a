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

constexpr double kMinute = 60, kDay = 24 * 3600;

/// Six in the evening, in so many days.
double SecondsUntilEvening(int days) {
    const auto now = engine::Clock::Main().Now().Local();
    return (days * 24 + 18 - now.hour) * 3600.0 - now.minute * 60 - now.second;
}

/// Only those who have just begun are told of their next land.
bool HasJustBegun(GameMetaStateContext& meta) {
    constexpr int kMostTiles = 14;
    return PrestigeExtension::GetCurrentPrestige(meta) == 0 &&
           !(meta.hasMaxLand() && meta.maxLand().Value > kMostTiles);
}

void TellPermission(LocalNotifications::Permission permission) {
    Logger::Debug(Format("Notifications: Permission to post {0}", NameOf(permission)));
    Analytics::SetUserProperty("notifyPerm", NameOf(permission));
}

void CancelAllNotifications() {
    Logger::Debug("Cancelling all notifications");
    engine::Reminders::Main().CancelAll();
}

}  // namespace

class LocalNotificationsSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    explicit LocalNotificationsSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        Group<AppStateEntity>* const suspended = contexts_.appState->GetGroup(AppStateMatcher::AppSuspended);
        leaves_ = suspended->Listen(GroupEvent::Added, [this] { ScheduleNotifications(); });
        returns_ = suspended->Listen(GroupEvent::Removed, CancelAllNotifications);
        TellPermission(LocalNotifications::GetPermission());
        CancelAllNotifications();
    }
    void TearDown() override { ScheduleNotifications(); }

private:
    void ScheduleNotifications() {
        if (!LocalNotifications::AreNotificationsAllowedInSystem()) return;
        for (LocalNotifications::Reminder& reminder : LocalNotifications::RemindersOf(contexts_))
            LocalNotifications::ScheduleNotification(std::move(reminder));
    }

    Contexts& contexts_;
    engine::Subscription leaves_, returns_;
};
SYSTEM(LocalNotificationsSystem)

std::vector<LocalNotifications::Reminder> LocalNotifications::RemindersOf(Contexts& contexts) {
    constexpr double kSoonest = 300, kSpare = 10, kYear = 365 * kDay;
    std::vector<Reminder> reminders;
    const auto add = [&reminders](int id, std::string text, double seconds) {
        reminders.push_back({id, T("Notification/Headline"), std::move(text), static_cast<int>(seconds)});
    };
    if (HasJustBegun(*contexts.gameMetaState)) {
        ViewModelContext& viewModel = *contexts.viewModel;
        const double eta = viewModel.hasNextSettlementCost() ? viewModel.nextSettlementCost().Eta : 0;
        if (std::isnan(eta)) add(DAY0_BUILD_FOODSTORE_ID, T("Notification/BuildAFoodStore"), kSoonest);
        if (eta < kDay)
            add(DAY0_CLAIM_ID, T("Notification/ClaimMoreLand"), std::trunc(std::max(kSoonest, eta)) + kSpare);
    } else {
        Logger::Debug("Skipping instant notification");
    }
    add(DAY1_INVEST_ID, T("Notification/InvestInFoodProduction"), SecondsUntilEvening(1));
    add(DAY7_COMEBACK_ID, T("Notification/SpendResources"), SecondsUntilEvening(7));

    AppStateContext& appState = *contexts.appState;
    const float boost = AdBoostHelper::GetNextAdBoostFinishedTimeSeconds(contexts);
    if (appState.hasSystemSettings() && appState.systemSettings().AdBoostNotifications && boost > kMinute)
        add(ADBOOST_STOPPED_ID, T("Notification/BoostEnded"), boost);
    const double research = ResearchProgress::GetActiveResearchTimeLeftSeconds(contexts);
    if (research > kMinute && research < kYear) add(RESEARCH_FINISHED_ID, "Your research has finished!", research);
    return reminders;
}

LocalNotifications::Permission LocalNotifications::GetPermission() {
    const int kept = engine::Preferences::Main().GetInt(kPermission);
    return kept == 1 ? Permission::Allowed : kept == 2 ? Permission::Denied : Permission::NotRequested;
}

void LocalNotifications::SetAllowed(bool allowed) {
    const Permission permission = allowed ? Permission::Allowed : Permission::Denied;
    engine::Preferences::Main().SetInt(kPermission, static_cast<int>(permission));
    engine::Preferences::Main().Save();
    TellPermission(permission);
}

bool LocalNotifications::AreNotificationsAllowedInSystem() { return GetPermission() == Permission::Allowed; }
bool LocalNotifications::CanWeAskForPermissions() { return GetPermission() == Permission::NotRequested; }

void LocalNotifications::AskForNotificationPermission() {
    Analytics::LogEvent("AskingForNotificationPermission");
    SetAllowed(true);
}

void LocalNotifications::ScheduleNotification(Reminder reminder) {
    if (!AreNotificationsAllowedInSystem()) return;
    engine::Reminders::Main().Schedule(reminder.id, {std::move(reminder.title), std::move(reminder.text)},
                                       std::chrono::seconds(reminder.secondsUntil));
}

void LocalNotifications::TestNotification() {
    ScheduleNotification({TEST_ID, "TEST", "Your Majesty! This is a test!", 15});
}

}  // namespace game
