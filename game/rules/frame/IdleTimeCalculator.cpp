/*
 * Works out how many seconds the simulated world lags behind real time, and so how far it must
 * leap. It keeps the last network time with the real-time reading at which that came, and the
 * moment up to which time has been credited. GenerateRewardDelta moves that moment on, so a later
 * call does not pay the same time again. A fresh network time is followed directly; otherwise the
 * device's clock is used within limits. Both moments go into a save and come back from it.
 */
#include "game/rules/frame/IdleTimeCalculator.h"

#include <algorithm>

#include "game/lib/Text.h"

namespace game {

using engine::DateTimeOffset;
using engine::TimeSpan;

namespace {

const TimeSpan kDay = TimeSpan::FromSeconds(24 * 3600);
constexpr double kSecondsOfFreshness = 60;

double SecondsBetween(DateTimeOffset from, DateTimeOffset to) { return (to - from).TotalSeconds(); }

/// "3/1/2025 5:05:00 PM +01:00"
std::string DateText(DateTimeOffset time) {
    const DateTimeOffset::Fields at = time.Local();
    const int offset = std::abs(time.offsetMinutes);
    // Hour 0 becomes 12 and hour 13 becomes 1. The sign is written apart from the absolute offset,
    // so that -90 minutes reads -01:30.
    return Format("{0}/{1}/{2} {3}:{4:00}:{5:00} {6} {7}{8:00}:{9:00}", at.month, at.day, at.year,
                  (at.hour + 11) % 12 + 1, at.minute, at.second, at.hour < 12 ? "AM" : "PM",
                  time.offsetMinutes < 0 ? "-" : "+", offset / 60, offset % 60);
}

const char* NameOf(IdleTimeCalculator::State state) {
    // Indexed by the value of the state, so the order here has to be that of the enum.
    static constexpr const char* kNames[] = {"Untrusted", "Trusted", "TrustedAndCurrent"};
    return kNames[static_cast<size_t>(state)];
}

}  // namespace

IdleTimeCalculator::State IdleTimeCalculator::NtpTime::GetState(double realTime) const {
    if (!IsTrusted) return State::Untrusted;
    // A reading of 0 marks a time that did not arrive in this session. Any other is fresh below 60
    // seconds and old from 60 on.
    const bool isOld = TimeStampRealTime == 0 || realTime - TimeStampRealTime >= kSecondsOfFreshness;
    return isOld ? State::Trusted : State::TrustedAndCurrent;
}

// Both moments begin at the same reading of the device's clock, so nothing is owed at first.
IdleTimeCalculator::IdleTimeCalculator(std::function<DateTimeOffset()> now, std::function<double()> realTime)
    : now_(std::move(now)), realTime_(std::move(realTime)), ntpTime_{now_()}, lastRewardTimeStamp_(ntpTime_.Time) {}

bool IdleTimeCalculator::ValidateTime(DateTimeOffset time) {
    return time > DateTimeOffset::FromUnixSeconds(1'735'689'600);  // the first moment of 2025
}

void IdleTimeCalculator::SetNewTimeFromTrustedSource(DateTimeOffset time) {
    // A time that fails the check is dropped, and the one known before stays in force.
    if (ValidateTime(time)) ntpTime_ = {time, true, realTime_()};
}

DateTimeOffset IdleTimeCalculator::NetworkNow() const {
    // Without a reading there is nothing to measure the time since by, so the stored time is
    // returned unmoved.
    if (ntpTime_.TimeStampRealTime <= 0) return ntpTime_.Time;
    // Counts on by real time, not by the device's clock: a time received at reading 100 has 30
    // seconds added at reading 130.
    return ntpTime_.Time + TimeSpan::FromSeconds(realTime_() - ntpTime_.TimeStampRealTime);
}

DateTimeOffset IdleTimeCalculator::GetCurrentTime() const {
    const DateTimeOffset local = now_();
    // A device clock that is behind the last network time must be wrong, so it is not used even
    // when that time is old.
    return GetState() == State::TrustedAndCurrent || ntpTime_.Time > local ? NetworkNow() : local;
}

DateTimeOffset IdleTimeCalculator::GetCurrentTimeClamped() const {
    const DateTimeOffset local = now_();
    if (GetState() == State::TrustedAndCurrent || local < ntpTime_.Time) return NetworkNow();
    return std::min(local, GetTimeClamp());
}

DateTimeOffset IdleTimeCalculator::GetTimeClamp() const { return ntpTime_.Time + kDay; }

bool IdleTimeCalculator::IsCurrentTimeClamped() const {
    // The two calls read the clocks one after the other, so differences of up to a second do not
    // count.
    return std::abs(SecondsBetween(GetCurrentTimeClamped(), GetCurrentTime())) > 1;
}

double IdleTimeCalculator::GenerateRewardDelta(bool& limited, double gameSecondsPlayed, Diagnostics* diagnostics) {
    // The seconds played have been simulated already, so only what lies beyond them is still owed.
    const DateTimeOffset simulatedUpTo = lastRewardTimeStamp_ + TimeSpan::FromSeconds(gameSecondsPlayed);
    const State state = GetState();
    if (diagnostics) {
        (*diagnostics)["GtPassed"] = gameSecondsPlayed;
        (*diagnostics)["RealTime"] = realTime_();
        (*diagnostics)["LastRwTsBefore"] = DateText(lastRewardTimeStamp_);
        (*diagnostics)["LastRwTsBeforeAdj"] = DateText(simulatedUpTo);
        (*diagnostics)["CurNtpTime"] = DateText(ntpTime_.Time);
        (*diagnostics)["CurNtpTimeStamp"] = ntpTime_.TimeStampRealTime;
        (*diagnostics)["CurNtpTimeTrust"] = std::string(NameOf(state));
    }
    limited = false;
    const double owed = state == State::TrustedAndCurrent ? CreditCurrent(simulatedUpTo)
                                                          : CreditClamped(simulatedUpTo, limited, diagnostics);
    if (diagnostics) {
        (*diagnostics)["LastRwTsAfter"] = DateText(lastRewardTimeStamp_);
        (*diagnostics)["LeapTime"] = owed;
        (*diagnostics)["LeapTimeLtd"] = limited;
    }
    return owed;
}

/// A game that is ahead of the trusted time works that off in later leaps, a day of it at most.
double IdleTimeCalculator::CreditCurrent(DateTimeOffset simulatedUpTo) {
    const DateTimeOffset now = NetworkNow();
    // Credited up to 12:00 with 600 seconds played, at 13:00 the game is owed 3000. The result is
    // negative if the game is ahead.
    double owed = SecondsBetween(simulatedUpTo, now);
    if (!lastRewardTimeStampTrusted_) owed = std::min(owed, MaxUntrustedDeltaSeconds);
    // A game 3 hours ahead keeps its moment, and one 30 hours ahead is set back to 24.
    lastRewardTimeStamp_ = now < simulatedUpTo ? std::min(simulatedUpTo, now + kDay) : now;
    lastRewardTimeStampTrusted_ = true;
    return owed;
}

double IdleTimeCalculator::CreditClamped(DateTimeOffset simulatedUpTo, bool& limited, Diagnostics* diagnostics) {
    const bool isTrusted = ntpTime_.IsTrusted;
    const DateTimeOffset local = now_();
    const DateTimeOffset latest = std::max({ntpTime_.Time, local, simulatedUpTo});
    if (diagnostics) {
        (*diagnostics)["LocalTime"] = DateText(local);
        (*diagnostics)["LocalTimeChecked"] = DateText(latest);
    }
    // The outer max keeps the result from falling below 0. With network time Monday 12:00, a game
    // simulated up to Monday 13:00 and a device showing Wednesday 12:00, the moment becomes
    // Tuesday 12:00 and 23 hours are owed.
    lastRewardTimeStamp_ = std::max(simulatedUpTo, std::min(latest, GetTimeClamp()));
    double owed = SecondsBetween(simulatedUpTo, lastRewardTimeStamp_);
    // Applies only when the previous moment was untrusted and the network time is trusted now, as
    // that gap rests on the device's clock.
    if (isTrusted && !lastRewardTimeStampTrusted_) owed = std::min(owed, MaxUntrustedDeltaSeconds);
    lastRewardTimeStampTrusted_ = isTrusted;
    // Also true when the device's clock lies behind what has been simulated, not only when some of
    // its time was cut off.
    limited = local > lastRewardTimeStamp_ || local < simulatedUpTo;
    return owed;
}

void IdleTimeCalculator::FeedLastNtpTimeFromSaveGameIfLocalTimeUntrusted(const SavedTime& save) {
    // A trusted time that arrived in this session is better than the one in the save.
    if (ntpTime_.IsTrusted && ntpTime_.TimeStampRealTime != 0) return;
    // The reading of 0 keeps this time from counting as current, however recent the save.
    ntpTime_ = {save.NetTime, save.HasNetTime, 0};
}

void IdleTimeCalculator::SetLastRewardTimeFromSaveGame(const SavedTime& save) {
    lastRewardTimeStamp_ = save.WallTime;
    lastRewardTimeStampTrusted_ = save.HasNetTime;
}

IdleTimeCalculator::SavedTime IdleTimeCalculator::WriteTimeInfoToSaveGame() const {
    // The network time is written as it was received, not counted on to the present.
    return {ntpTime_.Time, lastRewardTimeStamp_, ntpTime_.IsTrusted};
}

}  // namespace game
