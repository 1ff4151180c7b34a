#pragma once
#include <string>
#include <string_view>

namespace game {

/// Reminds the player of his game while it waits in the background.
namespace LocalNotifications {

enum class Permission {
    NotRequested = 0,
    Allowed = 1,
    Denied = 2,
    DeniedDontAskAgain = 3,
    RequestPending = 4,
    NotificationsBlockedForApp = 5,
};
Permission GetPermission();
/// The player's own switch.
void SetAllowed(bool allowed);

bool AreNotificationsAllowedInSystem();
bool CanWeAskForPermissions();
/// A desktop asks nobody: the answer is yes.
void AskForNotificationPermission();

/// Does nothing without permission.
void ScheduleNotification(int id, std::string title, std::string text, int secondsUntil);
/// Comes in a quarter of a minute.
void TestNotification();

}  // namespace LocalNotifications
}  // namespace game
