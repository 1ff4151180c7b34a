#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/time/DateText.h"
#include "game/lib/Enums.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"
#include "game/lib/Schema.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

using StringSerializationApi::Deserialize;
using StringSerializationApi::Serialize;

/// A record of the kinds that saves are made of, and links to others like it.
struct Link {
    std::shared_ptr<Link> Left, Right;
    std::shared_ptr<std::vector<int>> List;
    std::shared_ptr<std::string> Name;
    OrderedMap<std::string, ResourceList> Stocks;
    double Amount = 0;
    float Time = 0;
    int64_t Number = 0;
    BuildingType Building{};
    CellStates States{};
    engine::TimeSpan Span;
    engine::DateTimeOffset Date;
    std::shared_ptr<std::vector<int>> Last;

    void Describe(Schema& d) {
        d("Left", Left);
        d("Right", Right);
        d("List", List);
        d("Name", Name);
        d("Stocks", Stocks);
        d("Amount", Amount);
        d("Time", Time);
        d("Number", Number);
        d("Building", Building);
        d("States", States);
        d("Span", Span);
        d("Date", Date);
        d("Last", Last);
    }
};

/// Makes records out of what was made before, so that many are shared, and of the values at the edges.
class Maker {
public:
    explicit Maker(uint32_t seed) : random_(seed) {}

    std::shared_ptr<Link> Make() {
        for (int i = 0; i < 12; ++i) {
            auto link = std::make_shared<Link>();
            link->Left = Any(links_);
            link->Right = Any(links_);
            link->List = Any(lists_);
            link->Name = Any(names_);
            link->Amount = std::bit_cast<double>(Bits());
            link->Time = std::bit_cast<float>(static_cast<uint32_t>(Bits()));
            link->Number = static_cast<int64_t>(Bits());
            link->Building = static_cast<BuildingType>(Bits() % (static_cast<int>(BuildingType::Count) + 1));
            link->States = static_cast<CellStates>(Bits() & (1 | 2 | 4 | 16 | 256 | 65536));
            link->Span = engine::TimeSpan::FromSeconds(std::bit_cast<double>(Bits()));
            link->Date = {static_cast<int64_t>(Bits() >> (Bits() % 64)), static_cast<int16_t>(Bits() % 1200 - 600)};
            if (link->Date.utcTicks < 0) link->Date = {};
            ResourceList stock;
            stock.AddResource(ResourceType::Wood, std::bit_cast<double>(Bits()));
            link->Stocks["a"] = stock;
            if (Bits() % 2 == 0) link->Stocks["b"] = stock;
            link->Last = Any(lists_);
            links_.push_back(link);
            lists_.push_back(std::make_shared<std::vector<int>>(Bits() % 3, 7));
            names_.push_back(std::make_shared<std::string>(Bits() % 3, static_cast<char>(Bits() % 128)));
        }
        return links_.back();
    }

private:
    uint64_t Bits() { return random_(); }
    template <class T>
    T Any(const std::vector<T>& all) {
        return all.empty() || Bits() % 4 == 0 ? nullptr : all[Bits() % all.size()];
    }

    std::mt19937_64 random_;
    std::vector<std::shared_ptr<Link>> links_;
    std::vector<std::shared_ptr<std::vector<int>>> lists_;
    std::vector<std::shared_ptr<std::string>> names_;
};

TEST(RandomRecords, AreReadAsTheyWereWritten) {
    for (uint32_t seed = 0; seed < 150; ++seed) {
        const auto record = Maker(seed).Make();
        const std::string text = Serialize(record, true);
        const auto read = Deserialize<std::shared_ptr<Link>>(text);
        ASSERT_EQ(Serialize(read, true), text) << "seed " << seed;
        ASSERT_EQ(Serialize(Deserialize<std::shared_ptr<Link>>(Serialize(record, false)), true), text) << seed;
    }
}

TEST(Codec, SharedThingsThatEndTogetherCloseFromTheInside) {
    const auto inner = std::make_shared<Link>();
    inner->Last = std::make_shared<std::vector<int>>(2, 7);
    const Link root{.Left = inner, .Right = inner, .Last = inner->Last};
    const auto read = Deserialize<Link>(Serialize(root, true));
    EXPECT_EQ(read.Left, read.Right);
    EXPECT_EQ(read.Last, read.Left->Last);
}

TEST(Codec, RefusesToWriteWhatItCouldNotRead) {
    EXPECT_THROW(Serialize(static_cast<BuildingType>(9999), true), std::out_of_range);
    EXPECT_THROW(Serialize(static_cast<CellStates>(8), true), std::out_of_range);
    EXPECT_THROW(Serialize(OrderedMap<std::string, int>{{"$id", 1}}, true), std::out_of_range);
}

TEST(Codec, ReadsNumbersThatAreNone) {
    const auto floats = Deserialize<std::vector<float>>("[NaN,Infinity,1e300]");
    EXPECT_TRUE(std::isnan(floats[0]));
    EXPECT_TRUE(std::isinf(floats[1]));
    EXPECT_EQ(floats[2], std::numeric_limits<float>::max());
}

TEST(Codec, AShortTextCannotFillTheMemory) {
    std::string text = "[{}";
    for (int i = 0; i < 1'000'000; ++i) text += ",{}";
    EXPECT_THROW(Deserialize<std::vector<std::shared_ptr<Link>>>(text + ']'), engine::JsonError);
}

TEST(DateText, HoldsEveryDateAndSpan) {
    using engine::TimeSpan;
    constexpr int64_t kLongest = std::numeric_limits<int64_t>::max();
    for (const int64_t ticks : {kLongest, -kLongest, int64_t{1}, int64_t{0}}) {
        EXPECT_EQ(engine::ParseTimeSpan(ToText(TimeSpan{ticks})), TimeSpan{ticks});
    }
    EXPECT_EQ(engine::ParseTimeSpan("10675199.02:48:05.4775808"), std::nullopt);
    EXPECT_EQ(engine::ParseTimeSpan("18888880.00:00:00"), std::nullopt);
    EXPECT_EQ(TimeSpan::FromSeconds(std::numeric_limits<double>::infinity()).ticks, kLongest);
    EXPECT_EQ(TimeSpan::FromSeconds(std::nan("")).ticks, 0);

    EXPECT_EQ(engine::ParseDateTime(ToText(engine::DateTimeOffset{0, -300})), engine::DateTimeOffset{}) << "unset, west of Greenwich";
    const engine::DateTimeOffset now = engine::DateTimeOffset::FromUnixSeconds(1'800'000'000);
    EXPECT_EQ(engine::ParseDateTime(ToText(engine::DateTimeOffset{now.utcTicks, 24 * 60})), now) << "TZ=IST-0530";
    const engine::DateTimeOffset late = engine::DateTimeOffset::FromUnixSeconds(300'000'000'000);
    EXPECT_EQ(ToText(late), "9999-12-31T23:59:59.9999999+00:00");
}

}  // namespace
}  // namespace game
