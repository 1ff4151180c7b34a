#pragma once
#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "engine/time/Routine.h"

namespace game {

/// Hands work of other threads to the main thread, which runs it at the top of its next frame. Any thread may enqueue.
/// Everything that touches the engine, the entities or the platform runs on the main thread.
class MainThreadDispatcher {
public:
    using Action = std::function<void()>;

    static MainThreadDispatcher& Main();

    /// The calling thread is the main thread from now on. Until the first call no thread is.
    void InitFromMainThread() { mainThread_ = std::this_thread::get_id(); }
    bool IsMainThread() const { return mainThread_.load() == std::this_thread::get_id(); }

    /// `isLog` marks lines for the crash reporter, which can be run early and alone.
    void Enqueue(Action action, bool isLog = false);
    /// Runs actions until there are none, those that come meanwhile too. One that throws ends the run; the rest stays.
    void ProcessQueue();
    /// Runs the log actions and leaves the others where they are. When one throws, all of them stay.
    void ProcessLogQueue();
    size_t GetQueueSize() const;

    /// The routine starts at the next StartRoutines. One that comes after the last frame never runs.
    void ExecuteRoutineOnMainThread(engine::Routine routine);
    void StartRoutines();

private:
    struct Entry {
        Action action;
        bool isLog;
    };
    std::atomic<std::thread::id> mainThread_;
    mutable std::mutex mutex_;
    std::deque<Entry> queue_;               // guarded by the mutex
    std::deque<engine::Routine> routines_;  // guarded by the mutex
};

}  // namespace game
