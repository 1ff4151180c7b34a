/*
 * Drives IdleTimeCalculator with two clocks set by hand and checks how many seconds of absence it
 * credits. A test loads a saved state, moves the local clock or reports a trusted time, then asks
 * for the reward. That call also moves the mark up to which time counts as rewarded, so a second
 * call in the same test starts from the first one's result.
 */
#include <gtest/gtest.h>

#include "game/rules/frame/IdleTimeCalculator.h"

namespace game {
namespace {

using engine::DateTimeOffset;
using engine::TimeSpan;

constexpr double kHour = 3600, kDay = 24 * kHour;

/// Hours from a day in 2026.
DateTimeOffset At(double hours) {
    return DateTimeOffset::FromUnixSeconds(1'780'000'000) + TimeSpan::FromSeconds(hours * kHour);
}

class OfflineTime : public testing::Test {
protected:
    // Besides returning the seconds, the call sets limited, which tells whether the credit was cut
    // for want of a trusted time.
    double Owed(double gameSeconds = 0) { return calculator.GenerateRewardDelta(limited, gameSeconds); }
    void Load(double netTime, double rewardedUpTo, bool trusted) {
        const IdleTimeCalculator::SavedTime save{At(netTime), At(rewardedUpTo), trusted};
        calculator.FeedLastNtpTimeFromSaveGameIfLocalTimeUntrusted(save);
        calculator.SetLastRewardTimeFromSaveGame(save);
    }
    void Hear(double time) { calculator.SetNewTimeFromTrustedSource(At(time)); }
    double RewardedUpTo() { return (calculator.WriteTimeInfoToSaveGame().WallTime - At(0)).TotalSeconds() / kHour; }

    DateTimeOffset local = At(0);
    double realTime = 100;
    // Members are initialised in the order of their declaration, so both clocks have their values
    // before the calculator gets hold of them.
    IdleTimeCalculator calculator{[this] { return local; }, [this] { return realTime; }};
    bool limited = false;
};

TEST_F(OfflineTime, IsCreditedByTheBackendsTimeWhenThatIsCurrent) {
    Load(0, 0, true);
    Hear(10);
    EXPECT_EQ(Owed(), 10 * kHour);
    EXPECT_EQ(RewardedUpTo(), 10);

    // While the mark of 10 is ahead of the reported time, the debt is returned as a negative
    // number and the mark stays put, so 7 gives -3 and 8 gives -2.
    Hear(7);
    EXPECT_EQ(Owed(), -3 * kHour) << "the game is ahead";
    Hear(8);
    EXPECT_EQ(Owed(), -2 * kHour) << "and works it off";
    Hear(-30);
    EXPECT_EQ(Owed(), -40 * kHour);
    // The mark may lead the reported time by 24 hours at the most: -30 + 24 = -6.
    EXPECT_EQ(RewardedUpTo(), -6) << "but not for longer than a day";
    EXPECT_FALSE(limited);
}

TEST_F(OfflineTime, EndsADayAfterTheLastKnownTimeWithoutTheBackend) {
    Load(0, 0, true);
    local = At(72);
    EXPECT_EQ(Owed(), kDay);
    EXPECT_TRUE(limited);
    EXPECT_EQ(RewardedUpTo(), 24);
    Hear(72);
    // The first call moved the mark to 24 only, so nothing is lost: 72 - 24 = 48.
    EXPECT_EQ(Owed(), 48 * kHour) << "the rest comes with the backend's time";
    EXPECT_FALSE(limited);
}

TEST_F(OfflineTime, IsNotMadeByTurningTheClockBack) {
    Load(0, 5, false);
    local = At(4);
    // The local clock is an hour before the mark, yet without a trusted time this gives zero, not
    // a debt.
    EXPECT_EQ(Owed(), 0);
    EXPECT_TRUE(limited);
    EXPECT_EQ(RewardedUpTo(), 5);
}

TEST_F(OfflineTime, ThatBeganUntrustedIsCapped) {
    Load(0, 0, false);
    Hear(30);
    // The end of the absence is trusted but its beginning is not, which is enough for the cap of a
    // day.
    EXPECT_EQ(Owed(), kDay);
    // Loading again puts the mark back to 0, while the reported time of 30 stays in force.
    Load(0, 0, false);
    calculator.MaxUntrustedDeltaSeconds = 14 * kDay;
    EXPECT_EQ(Owed(), 30 * kHour);
}

TEST_F(OfflineTime, TheCurrentTimeBelievesTheLaterClock) {
    Hear(10);
    realTime += 30;
    // The last reported time is carried on by the running real time, so the local clock, still at
    // hour 0, does not matter.
    EXPECT_EQ(calculator.GetCurrentTime(), At(10) + TimeSpan::FromSeconds(30));
    realTime += 30;
    EXPECT_EQ(calculator.GetState(), IdleTimeCalculator::State::Trusted);
    EXPECT_EQ(calculator.GetCurrentTime(), At(10) + TimeSpan::FromSeconds(60)) << "the device's clock is behind";

    local = At(58);
    EXPECT_EQ(calculator.GetCurrentTime(), At(58));
    // The clamp counts a day from the reported time: 10 + 24 = 34, although the local clock claims
    // 58.
    EXPECT_EQ(calculator.GetCurrentTimeClamped(), At(34));
    EXPECT_TRUE(calculator.IsCurrentTimeClamped());

    // The limit itself is refused and one second later is accepted.
    EXPECT_FALSE(IdleTimeCalculator::ValidateTime(DateTimeOffset::FromUnixSeconds(1'735'689'600)));
    EXPECT_TRUE(IdleTimeCalculator::ValidateTime(DateTimeOffset::FromUnixSeconds(1'735'689'601)));
}

TEST_F(OfflineTime, DiagnosticsTellHowItCameAbout) {
    Load(0, 0, true);
    IdleTimeCalculator::Diagnostics diagnostics;
    local = At(1);
    calculator.GenerateRewardDelta(limited, 60, &diagnostics);
    // The 60 seconds that were passed as game time are taken off the hour, which leaves 3540.
    EXPECT_EQ(diagnostics.at("LeapTime"), AnyValue(kHour - 60));
    EXPECT_EQ(diagnostics.at("CurNtpTimeTrust"), AnyValue(std::string("Trusted")));
    EXPECT_EQ(diagnostics.at("LocalTime"), AnyValue(std::string("5/28/2026 9:26:40 PM +00:00")));
}

}  // namespace
}  // namespace game
