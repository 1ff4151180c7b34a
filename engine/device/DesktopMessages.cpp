#include "engine/device/DesktopMessages.h"

#include <cerrno>
#include <libnotify/notify.h>
#include <vector>

#include "engine/base/Log.h"

namespace engine {
namespace {

struct Release {
    void operator()(NotifyNotification* message) const { g_object_unref(message); }
};
using Shown = std::unique_ptr<NotifyNotification, Release>;

std::vector<Shown>& AllShown() {
    static std::vector<Shown> shown;
    return shown;
}

}  // namespace

void DesktopMessages::Show(const Reminders::Message& message) {
    if (notify_is_initted() || notify_init(program_invocation_short_name)) {
        Shown shown(notify_notification_new(message.title.c_str(), message.text.c_str(), nullptr));
        if (notify_notification_show(shown.get(), nullptr)) {
            AllShown().push_back(std::move(shown));
            return;
        }
    }
    Log::Information("Reminder: " + message.title + " " + message.text);
}

void DesktopMessages::TakeAway() {
    for (const Shown& shown : AllShown()) notify_notification_close(shown.get(), nullptr);
    AllShown().clear();
}

}  // namespace engine
