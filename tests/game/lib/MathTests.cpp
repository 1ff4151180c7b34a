#include <gmock/gmock.h>
#include <limits>

#include "game/lib/Collections.h"
#include "game/lib/MathTools.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/Random.h"

using testing::ElementsAre;

namespace game {
namespace {

TEST(MathTools, RoundsToTheEvenMultiple) {
    struct {
        double value, step, rounded;
    } const cases[] = {{7, 5, 5},       {12.5, 5, 10},   {17.5, 5, 20},
                       {-12.5, 5, -10}, {-17.5, 5, -20}, {0.49999999999999994, 1, 1}};
    for (const auto& [value, step, rounded] : cases) EXPECT_EQ(MathTools::Round(value, step), rounded) << value;
}

TEST(MathTools, Edges) {
    EXPECT_EQ(MathTools::Pow(2, 10), 1024);
    EXPECT_EQ(MathTools::Pow(2, -3), 1);
    EXPECT_EQ(MathTools::Hibit(0), -1);
    EXPECT_EQ(MathTools::Hibit(std::numeric_limits<int>::max()), 30);
    EXPECT_EQ(MathTools::Hibit(-1), 31);
    EXPECT_EQ(MathTools::Clamp(5, 3, 1), 3);
    uint64_t bits = 1;
    MathTools::Ror(bits);
    EXPECT_EQ(bits, uint64_t{1} << 63);
    MathTools::Rol(bits, 65);
    EXPECT_EQ(bits, 1u);
}

TEST(Random, SeedsGiveTheirNumbersForEver) {
    // The published generator's 10000th number for its usual seed is 4123659995.
    MersenneTwister random(5489);
    for (int i = 0; i < 9999; ++i) random.Next();
    EXPECT_EQ(random.Next(), 4123659995 / 2);

    MersenneTwister governor(42);
    for (int i = 0; i < 1000; ++i) {
        const double roll = RandomExt::GaussClamped(governor, 5, 10);
        ASSERT_GE(roll, 5);
        ASSERT_LE(roll, 10);
    }
    EXPECT_EQ(RandomExt::GaussClamped(governor, 3, 3), 3);
    EXPECT_EQ(RandomProvider::Next(10, 20, 13), 13);
}

TEST(Collections, CountAndJoin) {
    OrderedMap<int, double> counts;
    DictionaryExt::Inc(counts, 1, 2.5);
    DictionaryExt::Dec(counts, 2);
    DictionaryExt::Mul(counts, 1, 2);
    DictionaryExt::Mul(counts, 3, 3);
    EXPECT_EQ(counts, (OrderedMap<int, double>{{1, 5.0}, {2, -1.0}, {3, 3.0}}));

    std::vector<std::string> words{"a", "b", "c", "d"};
    ListExt::SwapRemoveAt(words, 1);
    EXPECT_THAT(words, ElementsAre("a", "d", "c"));
    ListExt::SwapRemoveAt(words, 2);
    EXPECT_THAT(words, ElementsAre("a", "d"));
    EXPECT_THROW(ListExt::SwapRemoveAt(words, 2), std::out_of_range);
    ListExt::ShiftRight(words);
    EXPECT_EQ(ListExt::ToSeparatedList(words, ", "), "d, a");
    EXPECT_EQ(ListExt::ListToChunkedString(std::vector{1, 2, 3, 4, 5}, 2, " | ", ","), "1,2 | 3,4 | 5");
    EXPECT_EQ(ListExt::ListToChunkedString(std::vector{7}, 2, " | ", ","), "[7]");
}

}  // namespace
}  // namespace game
