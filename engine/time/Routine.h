#pragma once
#include <coroutine>
#include <cstdint>
#include <exception>
#include <type_traits>
#include <utility>

#include "engine/base/Handle.h"

namespace engine {

/// A step function that resumes in later frames:
///
///     Routine Blink(Handle<Image> image) {
///         for (;;) {
///             co_await Seconds(0.5f);
///             image->SetVisible(!image->IsVisible());
///         }
///     }
///
/// `component.StartRoutine(Blink(image))` runs the first step at once. A routine ends with its component, and for good
/// when the component's object is deactivated. A routine that is never started never runs.
///
/// The compiler destroys some temporaries inside co_await twice. So awaiters hold only plain values, and
/// `co_await` never stands inside `?:`.
class [[nodiscard]] Routine {
public:
    struct promise_type;
    using Coroutine = std::coroutine_handle<promise_type>;

    /// What a suspended routine waits for. A wait never ends in the frame in which it began, but for those for the end
    /// of the frame and for another routine.
    struct Wait {
        enum class For { Frame, EndOfFrame, Seconds, RealSeconds, Condition, Routine };
        For what = For::Frame;
        double until = 0;                           // frame number, moment or routine id
        bool (*ready)(const void* self) = nullptr;  // for Condition
        const void* self = nullptr;
    };

    struct promise_type {
        Wait wait;
        std::exception_ptr failure;
        Routine get_return_object() { return Routine(Coroutine::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { failure = std::current_exception(); }
    };

    Routine() = default;
    explicit Routine(Coroutine coroutine) : coroutine_(coroutine) {}
    Routine(Routine&& other) noexcept : coroutine_(std::exchange(other.coroutine_, nullptr)) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(coroutine_, other.coroutine_);
        return *this;
    }
    ~Routine() {
        if (coroutine_) coroutine_.destroy();
    }

    Coroutine Release() { return std::exchange(coroutine_, nullptr); }

private:
    Coroutine coroutine_;
};

/// Names a started routine: to stop it, to ask whether it still runs, to wait for it from another one.
/// Keeps nothing alive, and may outlive the routine.
struct RoutineId {
    uint64_t value = 0;
    friend bool operator==(RoutineId, RoutineId) = default;
    explicit operator bool() const { return value != 0; }
};

/// Suspends a routine for the wait it was made with.
struct Awaiter {
    Routine::Wait wait;
    constexpr explicit Awaiter(Routine::Wait what) : wait(what) {}
    bool await_ready() const noexcept;  // only when the routine that is waited for has ended already
    void await_suspend(Routine::Coroutine coroutine) const noexcept { coroutine.promise().wait = wait; }
    void await_resume() const noexcept {}
};
static_assert(std::is_trivially_destructible_v<Awaiter>);

inline Awaiter NextFrame() { return Awaiter({}); }
Awaiter Frames(int count);
/// Resumes after everything else of this frame, drawing included.
inline Awaiter EndOfFrame() { return Awaiter({Routine::Wait::For::EndOfFrame}); }
/// Seconds of game time, which follows the clock's scale.
Awaiter Seconds(float seconds);
Awaiter RealSeconds(float seconds);
/// Resumes when that routine has ended, however it ended.
Awaiter Finished(RoutineId routine);

/// Waits until the condition holds: it is tested at once, then once a frame.
template <class Condition>
struct UntilAwaiter {
    Condition condition;
    static_assert(std::is_trivially_destructible_v<Condition>, "a condition captures only pointers and plain values");
    explicit UntilAwaiter(Condition test) : condition(test) {}
    bool await_ready() const { return condition(); }
    void await_suspend(Routine::Coroutine coroutine) const noexcept {
        coroutine.promise().wait = {
            Routine::Wait::For::Condition, 0,
            [](const void* self) { return static_cast<const UntilAwaiter*>(self)->condition(); }, this};
    }
    void await_resume() const noexcept {}
};
template <class Condition>
UntilAwaiter<Condition> Until(Condition condition) {
    return UntilAwaiter<Condition>(condition);
}

}  // namespace engine
