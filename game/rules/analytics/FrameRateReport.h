#pragma once
#include <cstdint>

namespace game {

/// The time until the first game plays is told once by a program: nobody waits for the games after it.
inline bool isLoadTimeTold = false;

/// Tells every two minutes how many frames a second the player sees. A report covers the last five seconds before it.
class FrameRateReport {
public:
    enum class When { Due, Now };

    FrameRateReport() { BeginAfter(20); }
    /// Once a second.
    void Tick();
    /// Nothing is told before a second has been measured.
    void Report(When when);
    /// The game comes back from the background.
    void Resume() { BeginAfter(13); }

private:
    /// The next report comes in so many seconds.
    void BeginAfter(double seconds);
    void Reset();

    struct Moment {
        double time = 0;
        int64_t frame = 0;
    };
    static Moment Now();
    /// In frames a second.
    static double Between(const Moment& from, const Moment& to);

    double lastReport_ = 0;
    bool wasReset_ = false;
    Moment begin_, lastTick_;  // of what is measured
    double highest_ = 0, average_ = 0;
};

}  // namespace game
