#pragma once
#include <functional>
#include <stop_token>
#include <string>
#include <thread>

#include "engine/base/ResetEvent.h"

namespace engine {

/// A named thread that lives no longer than this object, whose end asks it to stop and waits for it. One that lets its
/// owner wait long is reported; what it throws is logged.
class Thread {
public:
    enum class Priority { Lowest, BelowNormal, Normal, AboveNormal, Highest };
    using Work = std::function<void(const std::stop_token& stop)>;

    /// The system shows the first 15 characters of the name. A priority that it refuses is ignored.
    Thread(std::string name, Work work, Priority priority = Priority::Normal);
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;
    ~Thread();

    void RequestStop() { thread_.request_stop(); }
    /// Answers whether the thread has come to its end, at the latest after so many seconds.
    bool WaitForEnd(std::chrono::duration<double> longest) { return ended_.WaitFor(longest); }
    /// The processor time that the thread has used so far; 0 once it has ended.
    double ProcessorSeconds();

private:
    const std::string name_;
    ResetEvent ended_{ResetEvent::Kind::Manual};
    std::jthread thread_;
};

}  // namespace engine
