#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/Event.h"
#include "engine/time/DateTime.h"
#include "game/lib/SceneSingleton.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/CountryLookup.h"
#include "game/uplink/RequestQueue.h"

namespace game {

/// Brings what the game asks to its backend, and the answers back. One bundle is under way at a time; each of its
/// callbacks is called once, with the answer or with an error.
class Uplink final : public SceneSingleton<Uplink> {
public:
    engine::Event<engine::DateTimeOffset> ServerTimeUpdated;
    engine::Event<const LoginResponseData&> LoginSuccessful;

    void OnCreated() override;
    void OnPaused(bool paused) override;

    RequestQueue& Queue() { return queue_; }
    const CountryLookup& Country() const { return country_; }

    /// Nothing is sent before, and after the game has ended.
    bool RequestTransmissionAllowed = false;
    /// The backend keeps the game of a later version: until the next start nothing is uploaded without being asked for.
    bool IsClientTooOld = false;
    /// Sends what is queued, if it may be sent now.
    void TrySendRequests();
    /// Whoever waits for an answer hears "Discarded.", and the next SendInitialLogin logs in again.
    void DiscardTransmissions();
    /// The next try need not wait until the last failures are forgotten.
    void ResetErrorBackoff();

    /// Unless it is forced, only when no login runs and the last one is so old.
    void SendInitialLogin(bool force, double reloginThresholdSeconds = kUsualThreshold);
    static constexpr double kUsualThreshold = 1800;
    /// None after a discard: it may have told of another save.
    const LoginResponseData* LastLoginResponse() const {
        return lastLogin_ != engine::DateTimeOffset() ? &*lastLoginResponse_ : nullptr;
    }
    int ServerReportedCurrentPackageVersion() const {
        return lastLoginResponse_ ? lastLoginResponse_->LatestGameVersion : 0;
    }
    bool ServerReportedUpdateRequired() const { return lastLoginResponse_ && lastLoginResponse_->UpdateRequired; }
    /// -1 before any login.
    int GetDiscordPresence() const { return lastLoginResponse_ ? lastLoginResponse_->DiscordPresence : -1; }

    /// The answer is none where there is an error.
    using SlotListCallback = std::function<void(const SlotListResponseData* slots, const RequestError& error)>;
    void SendGetSlotListRequest(SlotListCallback done);

    /// In the device's own offset.
    engine::DateTimeOffset LastSeenServerTime() const { return lastSeenServerTime_; }
    /// With the time that has passed since.
    engine::DateTimeOffset ServerTimeNow() const;
    bool HasLastSeenServerTime() const { return lastSeenServerTime_ != engine::DateTimeOffset(); }
    bool HasQueuedActions() const { return !queue_.IsEmpty(); }
    std::string AccountId() const { return AwsUplink::Instance()->SaveId(); }
    /// Whether something waits for the backend. Not when there is no network, or no hope.
    bool ShouldShowNetworkActivityIndicator() const;

private:
    void OnInvokeCompleted(const AwsUplink::Outcome& outcome);
    void Answer(RequestBundle bundle, ResponseBundle answer);
    void Fail(const RequestBundle& bundle, const RequestError& error);
    void Tell(const Request& request, const RequestError& error, int discards);

    void AddLoginRequestToQueue();
    void OnLoginResult(const Request& request, const RequestError& error);
    void PerformErrorBackoff();

    RequestQueue queue_;
    CountryLookup country_;
    std::optional<RequestBundle> currentBundle_;  // under way
    int currentCall_ = 0;                         // the one that carries it
    int discards_ = 0;

    engine::DateTimeOffset lastSeenServerTime_, lastLogin_;
    double serverTimeSeenAt_ = 0;  // real seconds since the start
    std::optional<LoginResponseData> lastLoginResponse_;
    bool loginInProgress_ = false;
    double backoffUntil_ = 0;
    int errorCount_ = 0;
};

extern template class SceneSingleton<Uplink>;

}  // namespace game
