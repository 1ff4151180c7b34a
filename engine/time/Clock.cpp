#include "engine/time/Clock.h"

#include <time.h>

namespace engine {
namespace {

/// Runs on while the machine sleeps.
int64_t SystemNanoseconds() {
    timespec now;
    clock_gettime(CLOCK_BOOTTIME, &now);
    return int64_t{now.tv_sec} * 1'000'000'000 + now.tv_nsec;
}

DateTimeOffset SystemDate() {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    tm local;
    localtime_r(&now.tv_sec, &local);
    DateTimeOffset date = DateTimeOffset::FromUnixSeconds(now.tv_sec);
    date.utcTicks += now.tv_nsec / 100;
    date.offsetMinutes = static_cast<int16_t>(local.tm_gmtoff / 60);
    return date;
}

}  // namespace

Clock::Clock() : frameBegan_(SystemNanoseconds()) {}

Clock& Clock::Main() {
    static Clock clock;
    return clock;
}

void Clock::Advance(double realSeconds) {
    ++frame_;
    realTime_ += realSeconds;
    realDelta_ = realSeconds;
    unscaledDelta_ = static_cast<float>(std::min<double>(realSeconds, kLongestFrame));
    delta_ = unscaledDelta_ * scale_;
    time_ += delta_;
    frameBegan_ = SystemNanoseconds();
}

void Clock::Skip(double realSeconds) {
    skipped_ += realSeconds;
    Advance(realSeconds);
}

void Clock::CatchUp() {
    realTime_ += SecondsSinceFrameBegan();
    frameBegan_ = SystemNanoseconds();
}

double Clock::SecondsAhead() const { return (Now() - SystemDate()).TotalSeconds(); }

void Clock::DriveByHand(DateTimeOffset start) {
    drivenByHand_ = true;
    handStart_ = start - TimeSpan::FromSeconds(realTime_);
}

/// Threads that talk to others ask, too.
DateTimeOffset Clock::Now() const {
    if (drivenByHand_) return handStart_ + TimeSpan::FromSeconds(realTime_);
    return SystemDate() + TimeSpan::FromSeconds(skipped_);
}

double Clock::SecondsSinceFrameBegan() const {
    return drivenByHand_ ? 0 : static_cast<double>(SystemNanoseconds() - frameBegan_) / 1e9;
}

}  // namespace engine
