#pragma once
#include <exception>
#include <string_view>

namespace game {

/// The log of the game. A line goes to the engine's log at once, and to the crash reporter as a breadcrumb, so that a
/// report carries what happened before it. Any thread may log; breadcrumbs of other threads wait for the main thread.
namespace Logger {

void Debug(std::string_view text);
void Error(std::string_view text);
/// Logs the exception with all it has to tell and reports it as one that the game survived.
void Exception(const std::exception& exception);

/// As long as it lives its thread logs nothing: whoever reads a text of somebody else need not tell of each fault.
class Silence {
public:
    Silence();
    ~Silence();
    Silence(const Silence&) = delete;
    Silence& operator=(const Silence&) = delete;
};

/// Leaves a breadcrumb that is no line of the log. Main thread only.
void CrashlyticsLog(std::string_view text);
/// Hands over the breadcrumbs of other threads now, before a report is sent. Main thread only.
void FlushLogs();

}  // namespace Logger
}  // namespace game
