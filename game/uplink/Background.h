#pragma once
#include <functional>
#include <memory>
#include <string>

#include "engine/base/Workers.h"
#include "engine/time/Clock.h"
#include "game/lib/MainThreadDispatcher.h"

namespace game {

/// Work on threads of their own, whose answers come back to the main thread at the top of a later frame. An answer that
/// finds this object gone is dropped.
class Background {
public:
    /// `work(stop)` captures nothing that belongs to the main thread, and throws nothing; `then(answer)` runs there.
    template <class Work, class Then>
    void Start(std::string name, Work work, Then then) {
        const auto done =
            engine::Workers::Start(std::move(name), [work = std::move(work), then = std::move(then),
                                                     alive = std::weak_ptr(alive_)](const std::stop_token& stop) {
                MainThreadDispatcher::Main().Enqueue([then, alive, answer = work(stop)] {
                    if (!alive.expired()) then(answer);
                });
            });
        if (AnswersInTheNextFrame()) done.wait();
    }

    /// Runs that must be repeatable wait for every answer. A test whose backend keeps silent turns that off.
    static bool& AnswersInTheNextFrame() {
        static bool does = engine::Clock::Main().IsDrivenByHand();
        return does;
    }

private:
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();
};

}  // namespace game
