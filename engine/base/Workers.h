#pragma once
#include <chrono>
#include <future>
#include <memory>
#include <string>
#include <type_traits>

#include "engine/base/Thread.h"

namespace engine {

/// Threads that nobody waits for: their result is fetched later, or their owner has given them up. The application asks
/// them to stop before it ends, so none runs on while the program is taken apart.
namespace Workers {

/// Owns the thread until it has ended.
void Keep(std::unique_ptr<Thread> thread);
/// For one that its owner can no longer wait for: it is asked to stop, too.
inline void GiveUp(std::unique_ptr<Thread> thread) {
    thread->RequestStop();
    Keep(std::move(thread));
}

/// Runs `work(stop)` on a thread of its own. What it answers or throws comes out of the future.
template <class Work>
auto Start(std::string name, Work work) {
    using Result = std::invoke_result_t<Work&, const std::stop_token&>;
    auto task = std::make_shared<std::packaged_task<Result(const std::stop_token&)>>(std::move(work));
    std::future<Result> result = task->get_future();
    Keep(std::make_unique<Thread>(std::move(name), [task](const std::stop_token& stop) { (*task)(stop); }));
    return result;
}

/// Asks all to stop. Answers whether they have, at the latest after so long.
bool End(std::chrono::duration<double> longest);

}  // namespace Workers
}  // namespace engine
