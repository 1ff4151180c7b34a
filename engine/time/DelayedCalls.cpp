#include "engine/time/DelayedCalls.h"

#include "engine/base/Guard.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

struct Call {
    const Component* owner;
    std::optional<float> interval;
    std::function<void()> function;
    int64_t round;  // the last run in which it came or was called
};

struct Schedule {
    std::multimap<double, Call> calls;  // by the moment at which they are due
    int64_t round = 0;
    const Call* running = nullptr;
    bool runningCancelled = false;
};

Schedule& TheSchedule() {
    static Schedule& schedule = *new Schedule;  // outlives every component
    return schedule;
}

double NextBeat(double last, double interval, double now) {
    return interval > 0 ? last + (std::floor((now - last) / interval) + 1) * interval : now;
}

}  // namespace

void DelayedCalls::Add(const Component* owner, float after, std::optional<float> interval, std::function<void()> call) {
    Schedule& schedule = TheSchedule();
    schedule.calls.emplace(Clock::Main().PreciseTime() + after, Call{owner, interval, std::move(call), schedule.round});
}

void DelayedCalls::Cancel(const Component* owner) {
    Schedule& schedule = TheSchedule();
    std::erase_if(schedule.calls, [owner](const auto& entry) { return entry.second.owner == owner; });
    if (schedule.running && schedule.running->owner == owner) schedule.runningCancelled = true;
}

void DelayedCalls::Run() {
    Schedule& schedule = TheSchedule();
    const double now = Clock::Main().PreciseTime();
    const int64_t round = schedule.round++;
    for (auto next = schedule.calls.begin(); next != schedule.calls.end() && next->first <= now;) {
        if (next->second.round > round) {
            ++next;
            continue;
        }
        auto node = schedule.calls.extract(next);
        Call& call = node.mapped();
        call.round = schedule.round;
        schedule.running = &call;
        schedule.runningCancelled = false;
        Guarded("a delayed call", call.function);
        schedule.running = nullptr;
        if (call.interval && !schedule.runningCancelled) {
            node.key() = NextBeat(node.key(), *call.interval, now);
            schedule.calls.insert(std::move(node));
        }
        next = schedule.calls.begin();  // the call may have added and cancelled others
    }
}

}  // namespace engine
