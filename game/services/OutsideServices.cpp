#include "game/services/OutsideServices.h"

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/Logger.h"

namespace game {

OutsideServices& OutsideServices::Main() {
    static OutsideServices services{[](auto&&) { return false; }, [](auto&) { return false; }};
    return services;
}

engine::Routine RemoteMessageHandler::Subscribe() {
    while (Analytics::DependencyStatus() != Analytics::kAvailable) co_await engine::Seconds(5);
    const bool isAvailable = OutsideServices::Main().subscribeToMessages(
        [](std::string_view token) { Logger::Debug("Registration token: " + std::string(token)); });
    if (!isAvailable) Logger::Debug("Messages from afar are not available");
}

void TenjinController::OnPaused(bool paused) {
    constexpr double kLongAbsence = 1800;
    if (!paused && engine::Clock::Main().RealTimeSinceStart() - lastTenjinTime_ > kLongAbsence) Connect();
}

void TenjinController::Connect() {
    lastTenjinTime_ = engine::Clock::Main().RealTimeSinceStart();
    const std::string key = engine::Preferences::Main().GetString("AttributionKey");
    if (!OutsideServices::Main().connectAttribution(key)) Logger::Debug("Attribution is not available");
}

}  // namespace game
