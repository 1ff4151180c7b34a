#pragma once
#include <functional>
#include <string>

#include "engine/base/Event.h"
#include "engine/time/Routines.h"

namespace game {

class Contexts;

/// Brings the running game to the backend before another one may take its place.
class UploadFirst {
public:
    ~UploadFirst() { Stop(); }
    /// `then` hears what went wrong; nothing when the game is safe there. A tutorial is not worth keeping.
    void Start(Contexts& contexts, std::function<void(const std::string& problem)> then);
    /// `then` is not called any more.
    void Stop();
    bool IsRunning() const { return static_cast<bool>(results_) || engine::Routines::IsRunning(waiting_); }

private:
    engine::Routine WaitForLast(Contexts& contexts, std::function<void(const std::string& problem)> then);
    void Send(Contexts& contexts, std::function<void(const std::string& problem)> then);

    engine::Subscription results_;
    engine::RoutineId waiting_;
};

}  // namespace game
