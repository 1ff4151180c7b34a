#include <gtest/gtest.h>
#include <thread>

#include "game/lib/ResourceList.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

struct Stock {
    std::vector<ResourceList> Lists;
    void Describe(Schema& d) { d("Lists", Lists); }
};

TEST(Serialization, EveryThreadMayBeTheFirstToUseAClass) {
    const std::string text = R"({"Lists":[{"R":[{"T":"Wood","V":1.5}],"$version":"1"}]})";
    std::vector<std::string> copies(4);
    {
        std::vector<std::jthread> threads;
        for (std::string& copy : copies) {
            threads.emplace_back([&] {
                copy = StringSerializationApi::Serialize(StringSerializationApi::Deserialize<Stock>(text), true);
            });
        }
    }
    for (const std::string& copy : copies) EXPECT_EQ(copy, text);
}

}  // namespace
}  // namespace game
