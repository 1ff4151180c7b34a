#include <cmath>
#include <gmock/gmock.h>
#include <limits>

#include "game/lib/NumberCache.h"
#include "game/lib/NumberExt.h"
#include "game/lib/SceneObjectExt.h"
#include "game/lib/Text.h"

namespace game {
namespace {

constexpr double kLargest = std::numeric_limits<double>::max();

TEST(AmountTexts, EachFormKeepsItsDigits) {
    using namespace NumberExt;
    struct {
        std::string (*write)(double);
        double value;
        std::string scientific, suffixed;
    } const cases[] = {
        {ToIdleNum, 0, "0", "0"},
        {ToIdleNum, 12.5, "12.5", "12.5"},
        {ToIdleNum, 1.005, "1.01", "1.01"},  // the binary number lies below the half
        {ToIdleNum, 99.999, "100", "100"},
        {ToIdleNum, 150.25, "150.3", "150.3"},
        {ToIdleNum, 999.96, "1000", "1000"},
        {ToIdleNum, 1234, "1.23e3", "1.23K"},
        {ToIdleNum, -1234, "-1.23e3", "-1.23K"},
        {ToIdleNum, 9999.5, "1.00e4", "10K"},
        {ToIdleNum, 999999, "1.00e6", "1000K"},
        {ToIdleNum, 1.5e15, "1.50e15", "1.5aa"},
        {ToIdleNum, kLargest, "1.80e308", "179.77dt"},
        {ToIdleNum, -INFINITY, "-Inf", "-Inf"},
        {ToIdleNum, NAN, "NaN", "NaN"},
        {ToIdleNumShort, 5.678, "5.68", "5.68"},
        {ToIdleNumShort, 56.78, "56.8", "56.8"},
        {ToIdleNumShort, 1234, "1.2e3", "1.2K"},
        {ToIdleNumStable, 5, "5.00", "5.00"},
        {ToIdleNumStable, 150, "150.0", "150.0"},
        {ToIdleNumStable, -1234, "-1234.00", "-1234.00"},
        {ToIdleNumHighDetail, 0.12345, "0.1235", "0.1235"},
        {ToIdleNumHighDetail, 1234.5678, "1.2346e3", "1.2346K"},
        {ToIdleNumHighDetail, 1000, "1e3", "1K"},
        {ToIdleNumHighDetail, -kLargest, "-Inf", "-Inf"},
    };
    // Twice, so that a text remembered in the other notation would show.
    for (int round = 0; round < 2; ++round) {
        for (const auto& [write, value, scientific, suffixed] : cases) {
            SetScientificNotation(true);
            EXPECT_EQ(write(value), scientific) << value;
            SetScientificNotation(false);
            EXPECT_EQ(write(value), suffixed) << value;
        }
    }
    SetScientificNotation(true);
}

TEST(AmountTexts, CacheKeepsWhatIsInUse) {
    NumberCache cache;
    cache.AddToCache(NAN, "NaN");
    for (int i = 0; i < 1000; ++i) {
        ASSERT_NE(cache.GetFromCache(-NAN), nullptr) << i;
        cache.AddToCache(i, "text");
    }
    EXPECT_EQ(cache.GetFromCache(0), nullptr);
    EXPECT_NE(cache.GetFromCache(999), nullptr);
}

TEST(Format, PlaceholdersSayHowNumbersAreWritten) {
    EXPECT_EQ(Format("{1} of {0}", 3, "two"), "two of 3");
    EXPECT_EQ(Format("{0:P0} {0:F1} {0:0.#} {0:F}", 0.125), "13% 0.1 0.1 0.13");
    EXPECT_EQ(Format("{0:00}:{1:00} {2:N0} {2:N1}", 5, 65, -1234567), "05:65 -1,234,567 -1,234,567.0");
    EXPECT_EQ(Format("{0} {1} {2} {3}", 0.1f, 0.1 + 0.2, 1e20, 1e-7), "0.1 0.3 1E+20 1E-07");
    EXPECT_EQ(Format("{0:e} {1:##.##} {2}", 1234.5, 0.0, int64_t{9007199254740993}), "1.234500e+003  9007199254740993");
    EXPECT_EQ(Format("{0} {7} {NAME} {", 1), "1 {7} {NAME} {");
}

TEST(Format, ColorsAreWrittenForTags) { EXPECT_EQ(SceneObjectExt::ToHexString({1.2f, 0.5f, -0.1f, 0}), "#FF8000"); }

}  // namespace
}  // namespace game
