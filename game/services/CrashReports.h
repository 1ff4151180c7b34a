#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace game {

/// Tells in a file what went wrong: what the log said last, who played which save, and after a crash where in the
/// program it happened. The file never grows beyond a megabyte. There is one for the whole process, since a crash asks
/// nobody.
namespace CrashReports {

/// From here on crashes are written there. The log names the file when there are reports in it that are new.
void Begin(const std::filesystem::path& file);

// Any thread.
void AddLine(std::string_view line);
void SetKey(std::string_view key, std::string_view value);
void ReportSurvived(std::string_view details);
/// The last of those that were added, for reports that players write.
std::string LastLines();

constexpr size_t kMostBytes = 1 << 20;
/// The message of what is reported when the player himself has written a report. It is no news to him.
constexpr std::string_view kUserReport = "User Report";

}  // namespace CrashReports
}  // namespace game
