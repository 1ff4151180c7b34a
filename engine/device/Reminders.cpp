#include "engine/device/Reminders.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>

#include "engine/base/Guard.h"
#include "engine/base/Workers.h"
#include "engine/device/DesktopMessages.h"

namespace engine {

using WallClock = std::chrono::system_clock;

struct Reminders::State {
    explicit State(Desktop made) : desktop(std::move(made)) {}

    struct Due {
        Message message;
        WallClock::time_point at;
    };

    /// Shows what is due, until nothing is left to wait for.
    void Run(const std::stop_token& stop);
    void ShowNext(std::unique_lock<std::mutex>& lock, const std::stop_token& stop);

    const Desktop desktop;
    std::mutex mutex;
    std::condition_variable_any changed;
    // Guarded by the mutex.
    std::map<int, Due> due;
    int changes = 0;
    bool isWorking = false, hasShown = false, takesAway = false;
};

void Reminders::State::Run(const std::stop_token& stop) {
    std::unique_lock lock(mutex);
    while (!stop.stop_requested() && (takesAway || !due.empty())) {
        if (std::exchange(takesAway, false)) {
            lock.unlock();
            Guarded("taking reminders away", desktop.takeAway);
            lock.lock();
        } else {
            ShowNext(lock, stop);
        }
    }
    isWorking = false;
}

/// Unless something changes before it is due.
void Reminders::State::ShowNext(std::unique_lock<std::mutex>& lock, const std::stop_token& stop) {
    const auto next = std::ranges::min_element(due, {}, [](const auto& entry) { return entry.second.at; });
    const auto hasChanged = [this, seen = changes] { return changes != seen; };
    const WallClock::time_point at = next->second.at;  // the entry may go while the thread waits
    if (changed.wait_until(lock, stop, at, hasChanged) || stop.stop_requested()) return;
    const Message message = std::move(next->second.message);
    due.erase(next);
    hasShown = true;
    lock.unlock();
    Guarded("a reminder", [&] { desktop.show(message); });
    lock.lock();
}

Reminders& Reminders::Main() {
    static Reminders reminders({DesktopMessages::Show, DesktopMessages::TakeAway});
    return reminders;
}

Reminders::Reminders(Desktop desktop) : state_(std::make_shared<State>(std::move(desktop))) {}

void Reminders::Schedule(int id, Message message, std::chrono::seconds after) {
    const std::lock_guard lock(state_->mutex);
    state_->due[id] = {std::move(message), WallClock::now() + after};
    Work();
}

void Reminders::CancelAll() {
    const std::lock_guard lock(state_->mutex);
    if (state_->due.empty() && !state_->hasShown) return;
    state_->due.clear();
    state_->takesAway = std::exchange(state_->hasShown, false);
    Work();
}

/// With the mutex held. The thread may outlive this object.
void Reminders::Work() {
    ++state_->changes;
    state_->changed.notify_all();
    if (std::exchange(state_->isWorking, true)) return;
    Workers::Start("reminders", [state = state_](const std::stop_token& stop) { state->Run(stop); });
}

}  // namespace engine
