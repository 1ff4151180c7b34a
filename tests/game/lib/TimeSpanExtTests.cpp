#include <cmath>
#include <gmock/gmock.h>

#include "game/lib/TimeSpanExt.h"

using engine::TimeSpan;

namespace game {
namespace {

using namespace TimeSpanExtension;

constexpr double kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour, kYear = 365 * kDay;

TEST(Durations, ShowTheUnitsThatCount) {
    const auto oneUnitFromADay = [](TimeSpan duration) { return ToSingleUnitTimeString(duration, DaysFrom::One); };
    const auto oneUnit = [](TimeSpan duration) { return ToSingleUnitTimeString(duration); };
    const double longTime = 3 * kDay + 4 * kHour + 5 * kMinute + 9;
    struct {
        std::string (*write)(TimeSpan);
        double seconds;
        std::string text;
    } const cases[] = {
        {ToNiceTimeString, longTime, "3d 04h 05m"},
        {ToNiceTimeString, 65, "01m 05s"},
        {ToNiceTimeStringHms, longTime, "3d 04h 05m"},
        {ToNiceTimeStringHms, longTime - 3 * kDay, "04h 05m 09s"},
        {ToNiceTimeStringHms, 65, "01m 05s"},
        {ToNiceShortTimeString, 400 * kDay, "1.1y"},
        {ToNiceShortTimeString, longTime, "3d 04h"},
        {ToNiceShortTimeString, kHour, "01h 00m"},
        {oneUnit, 36 * kHour, "1.5d"},
        {oneUnit, 1.2 * kDay, "28.8h"},
        {oneUnitFromADay, 1.2 * kDay, "1.2d"},
        {oneUnit, 90 * kMinute, "1.5h"},
        {oneUnit, 150, "2.5m"},
        {oneUnit, 0.5, ".5s"},
        {oneUnit, 110, "110s"},
        {ToSingleUnitTimeStringLong, 5.6, "6 seconds"},
        {ToSingleUnitTimeStringLong, 105.3, "105.3 seconds"},
        {ToSingleUnitTimeStringLong, 2 * kYear, "2.0 years"},
    };
    for (const auto& [write, seconds, text] : cases) EXPECT_EQ(write(TimeSpan::FromSeconds(seconds)), text);
}

TEST(Durations, NeverIsMoreThanAYear) {
    for (const double seconds : {10 * kYear, 1e300, std::numeric_limits<double>::infinity(), std::nan("")}) {
        EXPECT_EQ(ToNiceShortTimeStringClampedToYear(seconds), "1y+");
        std::string eta = "Farm ";
        AppendEtaString(eta, seconds, true);
        EXPECT_EQ(eta, "Farm ETA: >1 year");
    }
    std::string eta;
    AppendEtaString(eta, kHour, false);
    EXPECT_EQ(eta, "01h 00m");
}

}  // namespace
}  // namespace game
