#include "game/lib/MainThreadDispatcher.h"

#include <algorithm>

#include "engine/time/Routines.h"

namespace game {

MainThreadDispatcher& MainThreadDispatcher::Main() {
    static MainThreadDispatcher dispatcher;
    return dispatcher;
}

void MainThreadDispatcher::Enqueue(Action action, bool isLog) {
    const std::scoped_lock lock(mutex_);
    queue_.push_back({std::move(action), isLog});
}

void MainThreadDispatcher::ProcessQueue() {
    for (;;) {
        Entry next;
        {
            const std::scoped_lock lock(mutex_);
            if (queue_.empty()) return;
            next = std::move(queue_.front());
            queue_.pop_front();
        }
        next.action();
    }
}

void MainThreadDispatcher::ProcessLogQueue() {
    std::vector<Action> logs;
    size_t seen;
    {
        const std::scoped_lock lock(mutex_);
        seen = queue_.size();
        for (const Entry& entry : queue_) {
            if (entry.isLog) logs.push_back(entry.action);
        }
    }
    for (const Action& log : logs) log();

    const std::scoped_lock lock(mutex_);
    const auto end = queue_.begin() + static_cast<std::ptrdiff_t>(std::min(seen, queue_.size()));
    queue_.erase(std::remove_if(queue_.begin(), end, [](const Entry& entry) { return entry.isLog; }), end);
}

size_t MainThreadDispatcher::GetQueueSize() const {
    const std::scoped_lock lock(mutex_);
    return queue_.size();
}

void MainThreadDispatcher::ExecuteRoutineOnMainThread(engine::Routine routine) {
    const std::scoped_lock lock(mutex_);
    routines_.push_back(std::move(routine));
}

void MainThreadDispatcher::StartRoutines() {
    std::deque<engine::Routine> starting;
    {
        const std::scoped_lock lock(mutex_);
        starting.swap(routines_);
    }
    for (engine::Routine& routine : starting) engine::Routines::Start(std::move(routine));
}

}  // namespace game
