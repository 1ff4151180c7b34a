#include <algorithm>

#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"
#include "game/lib/Text.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/BackendChoice.h"

namespace game {
namespace {

std::string DataOf(const std::string& body) {
    try {
        return StringSerializationApi::Deserialize<JsonEnvelope>(body).D;
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

void AwsUplink::Call(std::string name, std::string_view path, std::function<std::string()> body,
                     std::function<void(const BackendReply&)> then) {
    background_.Start(
        std::move(name),
        [credentials = credentials_, backend = BackendChoice::Current(), now = engine::Clock::Main().Now(), path,
         body = std::move(body)](const std::stop_token& stop) {
            try {
                return credentials->Call(backend, now, {.path = path, .credentials = {}, .body = body(), .stop = stop});
            } catch (const std::exception& failure) {
                return BackendReply{BackendReply::kNoAnswer, failure.what()};
            }
        },
        std::move(then));
}

int AwsUplink::EnqueueInvoke(std::function<std::string()> pack) {
    invokes_.push_back({++lastInvoke_, std::move(pack)});
    ProcessFromInvokeQueue();
    return lastInvoke_;
}

void AwsUplink::DiscardInvokes() {
    if (!invoking_) return invokes_.clear();
    invokes_.erase(invokes_.begin() + 1, invokes_.end());
    invokes_.front().discarded = true;
}

void AwsUplink::ProcessFromInvokeQueue() {
    if (!IsReady() || saveId_.empty() || invokes_.empty() || invoking_) return;
    const bool isQueued =
        std::ranges::any_of(actions_, [](const auto& a) { return a.run == &AwsUplink::PerformInvoke; });
    if (!isQueued) ExecuteOrEnqueueAction({"Invoke", &AwsUplink::PerformInvoke});
}

void AwsUplink::PerformInvoke() {
    if (invokes_.empty() || !IsReady()) return EndAction();  // discarded, or no longer possible, while it waited
    invoking_ = true;
    invokedAt_ = engine::Clock::Main().Time();
    ++attempt_;
    Logger::Debug(Format("Invoking id: {0}", attempt_));
    Call(
        "Invoke", BackendPaths::kFunction, [pack = invokes_.front().pack] { return Messages::Envelope(pack()); },
        [this, attempt = attempt_](const BackendReply& reply) { OnInvoked(attempt, reply); });
}

void AwsUplink::OnInvoked(int attempt, const BackendReply& reply) {
    if (attempt != attempt_) {
        Logger::Debug(
            Format("Ignoring invoke call result {0} because it has been superseeded by {1}", attempt, attempt_));
        return;
    }
    invoking_ = false;
    Logger::Debug(Format("Payload Response handling cntd id {0} size {1}", attempt, reply.body.size()));
    const std::string length = Format("status {0}, {1} bytes", reply.status, reply.body.size());
    if (reply.status == BackendReply::kOk) {
        ResetAuthErrors();
        OnAnswer();
        std::string data = DataOf(reply.body);
        if (!data.empty()) {
            Logger::Debug(Format("Received payload: {0}", data.size()));
            Report({}, std::move(data));
        } else if (reply.body.find("Task timed out after") != std::string::npos) {
            Report({"Lambda timeout", "Lambda timeout"});
        } else {
            const std::string words = "Received empty or invalid response: ";
            Report({words + reply.body, words + length});
        }
        return EndAction();
    }
    Logger::Debug("Invoke Error: " + length);
    if (reply.status == BackendReply::kNotAuthorized || reply.status == BackendReply::kNotFound) {
        // Made again, with the same content, once the link is ready again.
        invokes_.front().refused = true;
        if (invokes_.front().discarded) invokes_.pop_front();
        HandleAuthError();
        Logger::Exception(std::runtime_error("AuthorizationLostDuringInvoke, " + length));
        return EndAction();
    }
    if (reply.status == BackendReply::kNoAnswer) OnNoAnswer();
    const bool isHandled = HandleExpiredCredentials(reply);
    Report({reply.body.empty() ? length : reply.body, "The call failed: " + length});
    if (!isHandled) EndAction();
}

/// The call is over: its outcome is told, unless nobody wants it any more.
void AwsUplink::Report(RequestError error, std::string result) {
    const InvokeData call = std::move(invokes_.front());
    invokes_.pop_front();
    if (call.discarded) return;
    if (error) Logger::Exception(std::runtime_error(error.summary));
    InvokeCompleted.Raise({call.number, std::move(result), std::move(error)});
}

/// It has never come back. It is sent again, and an answer that still comes is too late.
void AwsUplink::AbandonInvoke() {
    Logger::Debug(Format("Custom invoke timout - result for {0} will be discarded. Time since invoke {1} sec.",
                         attempt_, engine::Clock::Main().Time() - invokedAt_));
    invoking_ = false;
    ++attempt_;
    if (invokes_.front().discarded) invokes_.pop_front();
    EndAction();
    ProcessFromInvokeQueue();
}

void AwsUplink::WarmUp() {
    Call(
        "Warm-up", BackendPaths::kFunction, [] { return std::string("{}"); }, [](const BackendReply&) {});
}

}  // namespace game
