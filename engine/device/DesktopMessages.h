#pragma once
#include "engine/device/Reminders.h"

namespace engine {

/// Messages that the desktop shows beside its windows. One thread at a time.
namespace DesktopMessages {

/// Without a desktop that shows any, the message is written to the log.
void Show(const Reminders::Message& message);
/// All that were shown.
void TakeAway();

}  // namespace DesktopMessages
}  // namespace engine
