#include "game/lib/Analytics.h"

#include <atomic>

#include "game/lib/AnalyticsServices.h"
#include "game/lib/DetailedException.h"
#include "game/lib/Logger.h"

namespace game {
namespace {

using Analytics::Parameters;

std::atomic<int> dependencyStatus = Analytics::kUnavailable;

Analytics::Services& Heard() {
    static Analytics::Services services;
    return services;
}

bool IsReady() { return dependencyStatus == Analytics::kAvailable; }

/// What reports cannot report its own failure.
template <class Service, class... Arguments>
void TellQuietly(const Service& service, const Arguments&... arguments) {
    if (!service) return;
    try {
        service(arguments...);
    } catch (...) {
    }
}

template <class Service, class... Arguments>
void Tell(const Service& service, const Arguments&... arguments) {
    if (!service) return;
    try {
        service(arguments...);
    } catch (const std::exception& exception) {
        Analytics::LogException(exception);
    }
}

/// The parameters as they can be sent, if they cannot go as they are.
bool HasNone(const Parameters& parameters) {
    for (const auto& [key, value] : parameters)
        if (value == Analytics::Value()) return true;
    return false;
}

Parameters WithoutNone(std::string_view event, Parameters parameters) {
    for (auto& [key, value] : parameters) {
        if (!(value == Analytics::Value())) continue;
        Logger::Error("Invalid param in event " + std::string(event) + ": " + key);
        value = 0;
    }
    return parameters;
}

}  // namespace

void Analytics::LogEvent(std::string_view name, const Parameters& parameters) {
    constexpr size_t kMostParameters = 25;
    if (!IsReady() || !Heard().event) return;
    if (HasNone(parameters)) return LogEvent(name, WithoutNone(name, parameters));
    if (parameters.size() > kMostParameters) LogException(std::length_error("Too many analytics params"));
    Tell(Heard().event, name, parameters);
}

void Analytics::LogEvent(std::string_view name, std::string_view parameter, Value value) {
    if (IsReady() && Heard().event) LogEvent(name, {{std::string(parameter), std::move(value)}});
}

void Analytics::SetUserProperty(std::string_view name, std::string_view value) {
    if (IsReady()) Tell(Heard().userProperty, name, value);
}

void Analytics::SetUserId(std::string_view id) {
    if (IsReady()) Tell(Heard().userId, id);
}

void Analytics::SetScreen(std::string_view name) {
    if (IsReady() && Heard().event) LogEvent("screen_view", {{"screen_name", name}, {"screen_class", name}});
}

void Analytics::LogException(const std::exception& exception) {
    if (IsReady() && Heard().survivedException)
        ReportSurvivedException(ExceptionExtensions::ToDetailedString(exception));
}

void Analytics::CrashlyticsSetUserId(std::string_view userId, std::string_view saveId) {
    if (!IsReady()) return;
    TellQuietly(Heard().crashKey, "userid", userId);
    TellQuietly(Heard().crashKey, "saveid", saveId);
}

void Analytics::LogEngineEvent(std::string_view name, const Parameters& parameters) {
    Tell(Heard().engineEvent, name, parameters);
}

void Analytics::SetCrashMetadata(std::string_view key, std::string_view value) {
    TellQuietly(Heard().crashKey, key, value);
}

void Analytics::LeaveBreadcrumb(std::string_view text) {
    if (IsReady()) TellQuietly(Heard().breadcrumb, text);
}

void Analytics::ReportSurvivedException(std::string_view details) {
    if (IsReady()) TellQuietly(Heard().survivedException, details);
}

void Analytics::SetServices(Services services) { Heard() = std::move(services); }
bool Analytics::IsHeard() { return (IsReady() && Heard().event) || Heard().engineEvent; }
int Analytics::DependencyStatus() { return dependencyStatus; }
void Analytics::SetDependencyStatus(int status) { dependencyStatus = status; }

}  // namespace game
