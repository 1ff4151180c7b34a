#pragma once
#include <functional>
#include <string>

#include "engine/time/DateTime.h"
#include "game/entities/Values.h"

namespace game {

/// Knows what time it is when the device's clock cannot be believed, and how many seconds of offline progress are still
/// owed. It keeps the last time that the game's backend has told, how fresh that is, and the moment up to which offline
/// time has been credited. Used by the main thread alone.
class IdleTimeCalculator {
public:
    enum class State { Untrusted, Trusted, TrustedAndCurrent };

    struct NtpTime {
        engine::DateTimeOffset Time;
        bool IsTrusted = false;        // told by the backend, in this run or one before
        double TimeStampRealTime = 0;  // when it came; 0: not in this run

        /// A time is current for a minute.
        State GetState(double realTime) const;
    };
    /// What a save holds of all this.
    struct SavedTime {
        engine::DateTimeOffset NetTime, WallTime;
        bool HasNetTime = false;
    };
    using Diagnostics = OrderedMap<std::string, AnyValue>;

    /// The device's clock, and real seconds since the start that run on in the background.
    IdleTimeCalculator(std::function<engine::DateTimeOffset()> now, std::function<double()> realTime);

    /// How much is credited at most for a time that began without a trusted clock.
    double MaxUntrustedDeltaSeconds = 24 * 3600;

    void SetNewTimeFromTrustedSource(engine::DateTimeOffset time);
    static bool ValidateTime(engine::DateTimeOffset time);
    const NtpTime& GetNtpTime() const { return ntpTime_; }
    State GetState() const { return ntpTime_.GetState(realTime_()); }

    /// The device's time, unless the backend's is current or later.
    engine::DateTimeOffset GetCurrentTime() const;
    /// The same for rewards: without a current time of the backend at most a day after the last one.
    engine::DateTimeOffset GetCurrentTimeClamped() const;
    engine::DateTimeOffset GetTimeClamp() const;
    bool IsCurrentTimeClamped() const;
    /// Whether the device shows a time for which everything has been credited already.
    bool IsClockBehind() const { return now_() < lastRewardTimeStamp_; }

    /// The seconds owed, which are credited from now on. They are below 0 when the game has played beyond the trusted
    /// time. `limited` says that a missing time of the backend has cut them short.
    double GenerateRewardDelta(bool& limited, double gameSecondsPlayed, Diagnostics* diagnostics = nullptr);

    /// Counts seconds as played that the game clock no longer tells.
    void NotePlayed(double seconds) {
        lastRewardTimeStamp_ = lastRewardTimeStamp_ + engine::TimeSpan::FromSeconds(seconds);
    }

    void FeedLastNtpTimeFromSaveGameIfLocalTimeUntrusted(const SavedTime& save);
    void SetLastRewardTimeFromSaveGame(const SavedTime& save);
    SavedTime WriteTimeInfoToSaveGame() const;

private:
    /// The backend's time with the seconds since it came.
    engine::DateTimeOffset NetworkNow() const;
    double CreditCurrent(engine::DateTimeOffset simulatedUpTo);
    double CreditClamped(engine::DateTimeOffset simulatedUpTo, bool& limited, Diagnostics* diagnostics);

    std::function<engine::DateTimeOffset()> now_;
    std::function<double()> realTime_;
    NtpTime ntpTime_;
    engine::DateTimeOffset lastRewardTimeStamp_;
    bool lastRewardTimeStampTrusted_ = false;
};

}  // namespace game
