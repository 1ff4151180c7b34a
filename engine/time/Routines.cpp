#include "engine/time/Routines.h"

#include "engine/base/Guard.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

using For = Routine::Wait::For;

struct Entry {
    uint64_t id;
    Routine::Coroutine coroutine;  // none once the routine has ended
    const Component* owner;
    int64_t waitingSince = 0;  // frame number
    bool running = false, stopped = false;
};

struct Runner {
    std::vector<Entry> entries;  // by rising id
    uint64_t lastId = 0;
    int passes = 0;  // entries keep their places while one of them runs
    bool someEnded = false;
};

Runner& TheRunner() {
    static Runner& runner = *new Runner;  // outlives everything that could still stop a routine
    return runner;
}

Entry* FindEntry(uint64_t id) {
    auto& entries = TheRunner().entries;
    const auto found = std::ranges::lower_bound(entries, id, {}, &Entry::id);
    return found != entries.end() && found->id == id && found->coroutine && !found->stopped ? &*found : nullptr;
}

/// Destroys a routine that is suspended. Its locals may start and stop others while they go.
void End(size_t index) {
    Runner& runner = TheRunner();
    const Routine::Coroutine coroutine = std::exchange(runner.entries[index].coroutine, nullptr);
    runner.someEnded = true;
    if (coroutine.promise().failure) LogException("a routine", coroutine.promise().failure);
    coroutine.destroy();
}

void Resume(size_t index) {
    Runner& runner = TheRunner();
    const Routine::Coroutine coroutine = runner.entries[index].coroutine;
    runner.entries[index].running = true;
    coroutine.resume();
    Entry& entry = runner.entries[index];
    entry.running = false;
    entry.waitingSince = Clock::Main().Frame();
    if (entry.stopped || coroutine.done()) End(index);
}

bool IsOver(const Routine::Wait& wait) {
    const Clock& clock = Clock::Main();
    switch (wait.what) {
        case For::Frame:
            return static_cast<double>(clock.Frame()) >= wait.until;
        case For::Seconds:
            return clock.PreciseTime() >= wait.until;
        case For::RealSeconds:
            return clock.RealTimeSinceStart() >= wait.until;
        case For::Condition:
            return wait.ready(wait.self);
        case For::Routine:
            return !FindEntry(static_cast<uint64_t>(wait.until));
        case For::EndOfFrame:
            return false;
    }
    return false;
}

/// Resumes each of the entries that are there now and fit, once.
template <class Fits>
void Pass(Fits&& fits) {
    Runner& runner = TheRunner();
    if (runner.passes == 0) std::erase_if(runner.entries, [](const Entry& entry) { return !entry.coroutine; });
    ++runner.passes;
    const size_t count = runner.entries.size();
    for (size_t i = 0; i < count; ++i) {
        const Entry& entry = runner.entries[i];
        if (!entry.coroutine || entry.running || entry.stopped) continue;
        bool over = false;
        if (!Guarded("the condition of a routine", [&] { over = fits(entry); })) {
            End(i);
        } else if (over) {
            Resume(i);
        }
    }
    --runner.passes;
}

/// A routine that waits for another one goes on in the frame in which that one ends.
void ResumeWaitingForRoutines() {
    Runner& runner = TheRunner();
    while (std::exchange(runner.someEnded, false)) {
        Pass([](const Entry& entry) {
            const Routine::Wait& wait = entry.coroutine.promise().wait;
            return wait.what == For::Routine && IsOver(wait);
        });
    }
}

}  // namespace

RoutineId Routines::Start(Routine routine, const Component* owner) {
    const Routine::Coroutine coroutine = routine.Release();
    if (!coroutine) return {};
    Runner& runner = TheRunner();
    const uint64_t id = ++runner.lastId;
    runner.entries.push_back({id, coroutine, owner});
    ++runner.passes;
    Resume(runner.entries.size() - 1);
    --runner.passes;
    return {id};
}

void Routines::Stop(RoutineId routine) {
    Entry* entry = FindEntry(routine.value);
    if (!entry) return;
    entry->stopped = true;
    if (!entry->running) End(static_cast<size_t>(entry - TheRunner().entries.data()));
}

void Routines::StopAll(const Component* owner) {
    Runner& runner = TheRunner();
    for (size_t i = 0; i < runner.entries.size(); ++i)
        if (runner.entries[i].owner == owner) Stop({runner.entries[i].id});
}

bool Routines::IsRunning(RoutineId routine) { return FindEntry(routine.value) != nullptr; }

void Routines::RunFrame() {
    const int64_t frame = Clock::Main().Frame();
    Pass([frame](const Entry& entry) { return entry.waitingSince < frame && IsOver(entry.coroutine.promise().wait); });
    ResumeWaitingForRoutines();
}

void Routines::RunEndOfFrame() {
    Pass([](const Entry& entry) { return entry.coroutine.promise().wait.what == For::EndOfFrame; });
    ResumeWaitingForRoutines();
}

bool Awaiter::await_ready() const noexcept { return wait.what == For::Routine && IsOver(wait); }

Awaiter Frames(int count) { return Awaiter({For::Frame, static_cast<double>(Clock::Main().Frame() + count)}); }
Awaiter Seconds(float seconds) { return Awaiter({For::Seconds, Clock::Main().PreciseTime() + seconds}); }
Awaiter RealSeconds(float seconds) { return Awaiter({For::RealSeconds, Clock::Main().RealTimeSinceStart() + seconds}); }
Awaiter Finished(RoutineId routine) { return Awaiter({For::Routine, static_cast<double>(routine.value)}); }

}  // namespace engine
