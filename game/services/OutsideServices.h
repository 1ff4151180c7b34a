#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "game/lib/SceneSingleton.h"

namespace game {

/// Services that only a phone has. Each answers whether it is available, and on a desktop none is.
struct OutsideServices {
    /// Hands over the token under which this device can be reached.
    std::function<bool(std::function<void(std::string_view token)>)> subscribeToMessages;
    /// Tells where a player comes from.
    std::function<bool(const std::string& key)> connectAttribution;

    static OutsideServices& Main();
};

/// Joins the service for messages from afar, once the other services are ready.
class RemoteMessageHandler final : public SceneSingleton<RemoteMessageHandler> {
public:
    void OnStarted() override { StartRoutine(Subscribe()); }

private:
    engine::Routine Subscribe();
};

/// Tells the attribution service of each start, and of each return after half an hour.
class TenjinController final : public SceneSingleton<TenjinController> {
public:
    void Init() { Connect(); }
    void OnPaused(bool paused) override;

private:
    void Connect();
    double lastTenjinTime_ = 0;  // real seconds since the start
};

}  // namespace game
