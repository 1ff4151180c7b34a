#include <gmock/gmock.h>
#include <map>
#include <random>
#include <string>

#include "game/lib/OrderedMap.h"

namespace game {
namespace {

template <class Set>
std::vector<int> Listed(const Set& set) {
    return {set.begin(), set.end()};
}

TEST(OrderedSet, NewItemsTakeThePlaceFreedLast) {
    OrderedSet<int> set{1, 2, 3, 4, 5};
    set.erase(2);
    set.erase(4);
    set.insert(6);
    set.insert(7);
    set.insert(8);
    EXPECT_EQ(Listed(set), (std::vector{1, 7, 3, 6, 5, 8}));

    for (int item : set) set.erase(item);
    for (int item : {1, 2, 3}) set.insert(item);
    EXPECT_EQ(Listed(set), (std::vector{1, 2, 3})) << "an emptied set counts from the first place again";
}

TEST(OrderedMap, AgreesWithAPlainMapThroughGrowthAndErasure) {
    OrderedMap<std::string, int> map;
    std::map<std::string, int> plain;
    std::mt19937 random(7);
    for (int step = 0; step < 20'000; ++step) {
        const std::string key = std::to_string(random() % 300);
        if (random() % 2) {
            EXPECT_EQ(map.erase(key), plain.erase(key) == 1);
        } else {
            map[key] = plain[key] = step;
        }
        ASSERT_EQ(map.size(), plain.size());
    }
    EXPECT_EQ((std::map<std::string, int>(map.begin(), map.end())), plain);
    EXPECT_EQ(map.ValueOr("none", -1), -1);
    EXPECT_THAT([&] { map.at("none"); }, testing::ThrowsMessage<std::out_of_range>("The map has no such key: none"));
}

TEST(OrderedMap, TakesPairsAndTuplesAsKeys) {
    OrderedMap<std::tuple<int, std::string>, int> map{{{1, "a"}, 5}, {{1, "b"}, 6}};
    EXPECT_EQ((map.at({1, "b"})), 6);
    EXPECT_EQ((map == OrderedMap<std::tuple<int, std::string>, int>{{{1, "b"}, 6}, {{1, "a"}, 5}}), true);
}

}  // namespace
}  // namespace game
