#include "game/uplink/RequestQueue.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"

namespace game {

void RequestQueue::AddRequest(RequestType type, std::shared_ptr<RequestData> data, Request::Callback done) {
    if (discarding_) return;
    Logger::Debug(
        Format("Scheduling request [{0}] id {1} for bundle {2}", NameOf(type), nextRequestId_, nextBundleId_));
    requests_.push_back(
        {.Type = type, .Id = nextRequestId_++, .Payload = std::move(data), .Response = {}, .Done = std::move(done)});
}

bool RequestQueue::HasRequest(RequestType type) const {
    return std::ranges::find(requests_, type, &Request::Type) != requests_.end();
}

std::optional<RequestBundle> RequestQueue::FlushToBundle() {
    if (requests_.empty()) return {};
    RequestBundle bundle;
    bundle.Id = nextBundleId_++;
    bundle.Requests = std::exchange(requests_, {});
    return bundle;
}

void RequestQueue::DiscardRequests() {
    discarding_ = true;
    for (const Request& request : std::exchange(requests_, {})) {
        if (!request.Done) continue;
        engine::Guarded("a discarded request", [&] { request.Done(request, RequestError::Discarded()); });
    }
    discarding_ = false;
}

}  // namespace game
