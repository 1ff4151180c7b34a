#include "engine/base/ResetEvent.h"

namespace engine {

void ResetEvent::Set() {
    {
        const std::scoped_lock lock(mutex_);
        set_ = true;
    }
    if (kind_ == Kind::Manual) {
        changed_.notify_all();
    } else {
        changed_.notify_one();
    }
}

void ResetEvent::Reset() {
    const std::scoped_lock lock(mutex_);
    set_ = false;
}

bool ResetEvent::Wait(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait(lock, stop, [this] { return set_; })) return false;
    set_ = kind_ == Kind::Manual;
    return true;
}

bool ResetEvent::WaitFor(std::chrono::duration<double> longest, const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait_for(lock, stop, longest, [this] { return set_; })) return false;
    set_ = kind_ == Kind::Manual;
    return true;
}

}  // namespace engine
