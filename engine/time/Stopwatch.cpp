#include "engine/time/Stopwatch.h"

#include <time.h>

namespace engine {
namespace {

int64_t Nanoseconds(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return int64_t{now.tv_sec} * 1'000'000'000 + now.tv_nsec;
}

}  // namespace

void Stopwatch::Restart() { began_ = Nanoseconds(CLOCK_MONOTONIC); }
double Stopwatch::Seconds() const { return static_cast<double>(Nanoseconds(CLOCK_MONOTONIC) - began_) / 1e9; }
double Stopwatch::ThreadProcessorSeconds() { return static_cast<double>(Nanoseconds(CLOCK_THREAD_CPUTIME_ID)) / 1e9; }

}  // namespace engine
