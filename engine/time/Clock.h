#pragma once
#include <atomic>
#include <cstdint>

#include "engine/time/DateTime.h"

namespace engine {

/// The one source of time. Below the application nobody asks the system; tests and runs with a fixed number of frames
/// drive the clock by hand, so that they can be repeated exactly.
class Clock {
public:
    static constexpr float kFixedStep = 0.02f;
    static constexpr float kLongestFrame = 0.33f;

    static Clock& Main();
    Clock();

    float Time() const { return static_cast<float>(time_); }  // scaled seconds since the start
    double PreciseTime() const { return time_; }
    float Delta() const { return delta_; }  // scaled length of this frame
    float UnscaledDelta() const { return unscaledDelta_; }
    double RealDelta() const { return realDelta_; }  // all of it, also of a frame that took longer than the longest
    double RealTimeSinceStart() const { return realTime_; }  // runs on while the game is in the background
    double RealTimeNow() const { return realTime_ + SecondsSinceFrameBegan(); }  // within a frame too, as Now does
    int64_t Frame() const { return frame_; }
    DateTimeOffset Now() const;  // local date and time

    float Scale() const { return scale_; }
    void SetScale(float scale) { scale_ = scale; }

    /// Begins a frame that lasts so many real seconds; the frame's delta is kept below the longest frame.
    void Advance(double realSeconds);
    /// The same, and the date goes along also when the system tells it: time that nobody wants to wait for.
    void Skip(double realSeconds);
    /// Brings the real time forward within a frame that has waited.
    void CatchUp();

    /// By how much the date is ahead of the system's. Whoever goes on with what was played then begins with it again.
    double SecondsAhead() const;
    void BeginAhead(double seconds) { skipped_ = seconds; }
    /// From now on only Advance moves the clock, the date too, which starts at the given moment.
    void DriveByHand(DateTimeOffset start);
    bool IsDrivenByHand() const { return drivenByHand_; }

    /// Real seconds since the last frame began (or the clock was made), read from the system: zero while driven by
    /// hand.
    double SecondsSinceFrameBegan() const;

private:
    double time_ = 0, realTime_ = 0, realDelta_ = 0;
    std::atomic<double> skipped_ = 0;  // real seconds by which the system's date is behind
    float delta_ = 0, unscaledDelta_ = 0, scale_ = 1;
    int64_t frame_ = 0;
    bool drivenByHand_ = false;
    DateTimeOffset handStart_;
    int64_t frameBegan_ = 0;  // the system's nanoseconds
};

}  // namespace engine
