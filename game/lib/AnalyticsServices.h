#pragma once
#include <functional>
#include <string_view>

#include "game/lib/Analytics.h"

namespace game::Analytics {

/// Who hears what the game tells. Those that are missing hear nothing. Any thread calls them.
struct Services {
    using Event = std::function<void(std::string_view name, const Parameters& parameters)>;
    using Pair = std::function<void(std::string_view name, std::string_view value)>;
    using Text = std::function<void(std::string_view text)>;

    Event event = nullptr, engineEvent = nullptr;
    Pair userProperty = nullptr;
    Text userId = nullptr;
    Text breadcrumb = nullptr, survivedException = nullptr;  // of the crash reporter
    Pair crashKey = nullptr;
};

/// The main thread sets them while no other thread runs.
void SetServices(Services services);
/// Whether anybody hears events. Who would compute much for one asks first.
bool IsHeard();

/// Why the services cannot be used: 0 when they can, 7 for a reason without a number. The engine's own always can.
constexpr int kAvailable = 0, kUnavailable = 7;
int DependencyStatus();
void SetDependencyStatus(int status);

/// For the log, on the main thread.
void LeaveBreadcrumb(std::string_view text);
void ReportSurvivedException(std::string_view details);

}  // namespace game::Analytics
