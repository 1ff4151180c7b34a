#include <chrono>
#include <gtest/gtest.h>
#include <thread>

#include "engine/time/Clock.h"

namespace engine {
namespace {

TEST(ClockTests, AStallIsCutInGameTimeAlone) {
    Clock clock;
    clock.DriveByHand(DateTimeOffset::FromUnixSeconds(1'700'000'000));
    clock.SetScale(2);
    clock.Advance(100);
    EXPECT_FLOAT_EQ(clock.Delta(), 0.66f);
    EXPECT_FLOAT_EQ(clock.UnscaledDelta(), 0.33f);
    EXPECT_FLOAT_EQ(clock.Time(), 0.66f);
    EXPECT_EQ(clock.RealTimeSinceStart(), 100);
    EXPECT_EQ(clock.Now().ToUnixSeconds(), 1'700'000'100);
}

TEST(ClockTests, TheRealTimeGoesOnWithinAFrameAsTheDateDoes) {
    Clock clock;
    clock.Advance(100);
    const DateTimeOffset before = clock.Now();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_GE((clock.Now() - before).TotalSeconds(), 0.019);
    EXPECT_GE(clock.RealTimeNow(), 100.019);
    EXPECT_EQ(clock.RealTimeSinceStart(), 100);
}

TEST(ClockTests, WhatWasSleptThroughIsToldAndCanBeBegunWith) {
    Clock slept, next;
    slept.Skip(86400);
    EXPECT_NEAR(slept.SecondsAhead(), 86400, 1);
    next.BeginAhead(slept.SecondsAhead());
    EXPECT_NEAR((next.Now() - slept.Now()).TotalSeconds(), 0, 1);
}

TEST(ClockTests, DatesHaveFields) {
    DateTimeOffset date = DateTimeOffset::FromUnixSeconds(951'868'799);  // 29 February 2000, 23:59:59
    date.offsetMinutes = 90;
    date = date + TimeSpan{7};
    const DateTimeOffset::Fields fields = date.Local();
    EXPECT_EQ(std::tie(fields.year, fields.month, fields.day), std::tuple(2000, 3, 1));
    EXPECT_EQ(std::tie(fields.hour, fields.minute, fields.second, fields.ticks), std::tuple(1, 29, 59, 7));
    EXPECT_EQ(fields.dayOfWeek, 3);
    EXPECT_EQ(DateTimeOffset{}.Local().year, 1);
}

}  // namespace
}  // namespace engine
