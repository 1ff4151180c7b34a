#pragma once
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

namespace engine {

/// A flag that threads wait for. An automatic one lets a single waiter through and is then unset again.
class ResetEvent {
public:
    enum class Kind { Manual, Automatic };
    explicit ResetEvent(Kind kind, bool set = false) : kind_(kind), set_(set) {}

    void Set();
    void Reset();
    /// Each answers true when the event was set, and false when the time was up or a stop was asked for.
    bool Wait(const std::stop_token& stop = {});
    bool WaitFor(std::chrono::duration<double> longest, const std::stop_token& stop = {});

private:
    const Kind kind_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    bool set_;
};

}  // namespace engine
