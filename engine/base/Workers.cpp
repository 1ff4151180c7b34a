#include "engine/base/Workers.h"

#include <mutex>
#include <vector>

namespace engine {
namespace {

struct Kept {
    std::mutex mutex;
    std::vector<std::unique_ptr<Thread>> threads;  // guarded by the mutex
};

Kept& AllKept() {
    static Kept& kept = *new Kept;  // one that does not end must not be waited for at the program's end
    return kept;
}

}  // namespace

void Workers::Keep(std::unique_ptr<Thread> thread) {
    Kept& kept = AllKept();
    const std::scoped_lock lock(kept.mutex);
    std::erase_if(kept.threads, [](const auto& old) { return old->WaitForEnd(std::chrono::seconds(0)); });
    kept.threads.push_back(std::move(thread));
}

bool Workers::End(std::chrono::duration<double> longest) {
    Kept& kept = AllKept();
    const std::scoped_lock lock(kept.mutex);
    for (const auto& thread : kept.threads) thread->RequestStop();
    const auto deadline = std::chrono::steady_clock::now() + longest;
    std::erase_if(kept.threads,
                  [&](const auto& thread) { return thread->WaitForEnd(deadline - std::chrono::steady_clock::now()); });
    return kept.threads.empty();
}

}  // namespace engine
