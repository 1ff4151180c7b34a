#pragma once
#include <cstdint>

namespace engine {

/// Measures how long work takes, on any thread. What the game decides by time it asks the clock instead.
class Stopwatch {
public:
    Stopwatch() { Restart(); }
    void Restart();
    double Seconds() const;

    /// The processor time that the calling thread has used so far: waiting costs none.
    static double ThreadProcessorSeconds();

private:
    int64_t began_;  // nanoseconds
};

}  // namespace engine
