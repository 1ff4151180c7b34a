#pragma once
#include <string>
#include <vector>

namespace game {

class Contexts;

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

struct Reminder {
    int id;  // each kind has its own
    std::string title, text;
    int secondsUntil;
};
/// Of what the player should hear if he left the game now.
std::vector<Reminder> RemindersOf(Contexts& contexts);

/// Does nothing without permission.
void ScheduleNotification(Reminder reminder);
/// Comes in a quarter of a minute.
void TestNotification();

}  // namespace LocalNotifications
}  // namespace game
