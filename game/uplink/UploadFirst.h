#pragma once
#include <functional>
#include <string>

#include "engine/base/Event.h"

namespace game {

class Contexts;

/// Brings the running game to the backend before another one may take its place.
class UploadFirst {
public:
    /// `then` hears what went wrong; nothing when the game is safe there. A tutorial is not worth keeping.
    void Start(Contexts& contexts, std::function<void(const std::string& problem)> then);
    /// `then` is not called any more.
    void Stop() { results_.End(); }
    bool IsRunning() const { return static_cast<bool>(results_); }

private:
    engine::Subscription results_;
};

}  // namespace game
