#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "game/uplink/Messages.h"

namespace game {

/// What the game wants to ask its backend, until the next bundle takes it along.
class RequestQueue {
public:
    /// Sends nothing by itself. Without a callback nobody hears of the answer.
    void AddRequest(RequestType type, std::shared_ptr<RequestData> data, Request::Callback done = {});
    bool HasRequest(RequestType type) const;
    bool IsEmpty() const { return requests_.empty(); }
    /// All requests in their order; none without any.
    std::optional<RequestBundle> FlushToBundle();
    /// Every callback hears "Discarded."; what they ask for meanwhile is dropped.
    void DiscardRequests();

private:
    int nextRequestId_ = 1, nextBundleId_ = 1;
    std::vector<Request> requests_;
    bool discarding_ = false;
};

}  // namespace game
