#include "game/uplink/Uplink.h"

#include <cmath>

#include "engine/base/Guard.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/uplink/AccountHandler.h"

namespace game {
namespace {

constexpr float kFirstLook = 1, kBetweenLooks = 0.5f;
constexpr double kLoginAnswerHolds = 120;

engine::DateTimeOffset Now() { return engine::Clock::Main().Now(); }
/// A clock that was set back since makes a moment of what was long ago: only the distance tells.
double SecondsFromNow(engine::DateTimeOffset time) { return std::abs((Now() - time).TotalSeconds()); }

/// What goes to the thread of the call: no callback may end its life there.
std::shared_ptr<const RequestBundle> WithoutCallbacks(const RequestBundle& bundle) {
    auto copy = std::make_shared<RequestBundle>(bundle);
    for (Request& request : copy->Requests) request.Done = nullptr;
    return copy;
}

}  // namespace

void Uplink::OnCreated() {
    SceneSingleton::OnCreated();
    AwsUplink& link = *AwsUplink::Instance();
    Keep(link.InvokeCompleted.Subscribe([this](const auto& outcome) { OnInvokeCompleted(outcome); }));
    Keep(link.SaveIdChanged.Subscribe([this] { SendInitialLogin(true); }));
    CallRepeatedly(kFirstLook, kBetweenLooks, [this] { TrySendRequests(); });
    country_.Start(*this);
}

void Uplink::OnPaused(bool paused) {
    if (!paused) ResetErrorBackoff();
}

void Uplink::TrySendRequests() {
    AwsUplink& link = *AwsUplink::Instance();
    if (!AccountHandler::Instance()->IsSetUp() || currentBundle_ || queue_.IsEmpty() || !link.IsReady()) return;
    if (engine::Clock::Main().PreciseTime() < backoffUntil_ || !RequestTransmissionAllowed) return;

    currentBundle_ = queue_.FlushToBundle();
    currentBundle_->SaveId = link.SaveId();
    currentBundle_->Pw = link.SavePw();
    currentBundle_->Version = kAppPackageVersion;
    Logger::Debug(Format("Submitting request bundle: {0}", currentBundle_->Id));
    // The outcome never comes before the next frame.
    currentCall_ = link.EnqueueInvoke([bundle = WithoutCallbacks(*currentBundle_)] { return Messages::Pack(*bundle); });
}

void Uplink::OnInvokeCompleted(const AwsUplink::Outcome& outcome) {
    if (!currentBundle_ || outcome.call != currentCall_) return;
    // A callback may discard everything, or ask for more.
    RequestBundle bundle = std::move(*currentBundle_);
    currentBundle_.reset();
    if (outcome.error) {
        Logger::Debug("Bundle Failed: " + outcome.error.summary);
        return Fail(bundle, outcome.error);
    }
    ResponseBundle answer;
    try {
        answer = Messages::UnpackResponses(outcome.result);
    } catch (const std::exception&) {
        answer.Id = 0;  // told below, without what it was
    }
    const char* const problem = answer.Id == 0           ? "Couldn't deserialize responseBundle"
                                : answer.Id != bundle.Id ? "Unexpected response bundle"
                                : !answer.Responses      ? "No responses"
                                                         : nullptr;
    if (!problem) return Answer(std::move(bundle), std::move(answer));
    Logger::Error(Format("{0}, bundle {1}, {2} characters", problem, bundle.Id, outcome.result.size()));
    Fail(bundle, {problem, problem});
}

/// After a discard amid the answers the rest hears of that.
void Uplink::Tell(const Request& request, const RequestError& error, int discards) {
    if (!request.Done) return;
    const RequestError& told = discards == discards_ ? error : RequestError::Discarded();
    engine::Guarded("the answer to a request", [&] { request.Done(request, told); });
}

void Uplink::Fail(const RequestBundle& bundle, const RequestError& error) {
    const int discards = discards_;
    for (const Request& request : bundle.Requests) Tell(request, error, discards);
}

void Uplink::Answer(RequestBundle bundle, ResponseBundle answer) {
    const bool hasTime = answer.ServerTime != engine::DateTimeOffset();
    if (hasTime) {
        lastSeenServerTime_ = answer.ServerTime;
        lastSeenServerTime_.offsetMinutes = Now().offsetMinutes;
        serverTimeSeenAt_ = engine::Clock::Main().RealTimeNow();
    }
    const int discards = discards_;
    RequestError error;
    for (size_t i = 0; i < bundle.Requests.size(); ++i) {
        Request& request = bundle.Requests[i];
        if (!error && i >= answer.Responses->size()) error = {"not enough responses", "not enough responses"};
        if (!error && (*answer.Responses)[i].Id != request.Id) error = {"Unexpected response", "Unexpected response"};
        if (error) {
            Logger::Error(error.summary);
        } else {
            request.Response = (*answer.Responses)[i].Payload;
            Logger::Debug(Format("Request complete: {0}", request.Id));
        }
        Tell(request, error, discards);
    }
    Logger::Debug(Format("Bundle complete: {0}", bundle.Id));
    if (hasTime) ServerTimeUpdated.Raise(lastSeenServerTime_);
}

engine::DateTimeOffset Uplink::ServerTimeNow() const {
    const double passed = engine::Clock::Main().RealTimeNow() - serverTimeSeenAt_;
    return lastSeenServerTime_ + engine::TimeSpan::FromSeconds(passed);
}

void Uplink::DiscardTransmissions() {
    ++discards_;
    if (AwsUplink* const link = AwsUplink::Instance()) link->DiscardInvokes();  // it may go first when the game ends
    if (currentBundle_) {
        RequestBundle bundle = std::move(*currentBundle_);
        currentBundle_.reset();
        Fail(bundle, RequestError::Discarded());
    }
    queue_.DiscardRequests();
    loginInProgress_ = false;
    lastLogin_ = {};
}

void Uplink::SendInitialLogin(bool force, double reloginThresholdSeconds) {
    if (!force && (loginInProgress_ || SecondsFromNow(lastLogin_) < reloginThresholdSeconds)) return;
    AddLoginRequestToQueue();
    loginInProgress_ = true;
    TrySendRequests();
}

void Uplink::AddLoginRequestToQueue() {
    if (queue_.HasRequest(RequestType::Login)) return;
    auto data = std::make_shared<LoginRequestData>();
    data->AppVersion = kAppVersion;
    data->SentTimestamp = Now();
    queue_.AddRequest(RequestType::Login, std::move(data),
                      [this](const Request& request, const RequestError& error) { OnLoginResult(request, error); });
}

void Uplink::OnLoginResult(const Request& request, const RequestError& error) {
    loginInProgress_ = false;
    const auto* const answer = dynamic_cast<const LoginResponseData*>(request.Response.get());
    if (error || !answer) {
        AddLoginRequestToQueue();
        PerformErrorBackoff();
        return;
    }
    const auto& sent = static_cast<const LoginRequestData&>(*request.Payload);
    if (SecondsFromNow(sent.SentTimestamp) > kLoginAnswerHolds) return AddLoginRequestToQueue();
    ResetErrorBackoff();
    lastLogin_ = Now();
    lastLoginResponse_ = *answer;
    LoginSuccessful.Raise(*answer);
}

void Uplink::PerformErrorBackoff() {
    ++errorCount_;
    backoffUntil_ = engine::Clock::Main().PreciseTime() + std::pow(2.0, errorCount_);
}

void Uplink::ResetErrorBackoff() {
    errorCount_ = 0;
    backoffUntil_ = 0;
}

void Uplink::SendGetSlotListRequest(SlotListCallback done) {
    queue_.AddRequest(RequestType::GetSlotList, std::make_shared<RequestData>(),
                      [done = std::move(done)](const Request& request, const RequestError& error) {
                          if (error) Logger::Error("GetSlotList: " + error.summary);
                          if (done) done(dynamic_cast<const SlotListResponseData*>(request.Response.get()), error);
                      });
}

bool Uplink::ShouldShowNetworkActivityIndicator() const {
    const AwsUplink& link = *AwsUplink::Instance();
    if (!AwsUplink::DeviceIsOnline() || link.IsInErrorState()) return false;
    return link.IsBusyOrHasQueuedActions() || HasQueuedActions();
}

template class SceneSingleton<Uplink>;

}  // namespace game
