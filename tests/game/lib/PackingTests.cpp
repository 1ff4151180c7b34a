#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/Log.h"
#include "engine/storage/Encoding.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/OpenIdTools.h"

namespace game {
namespace {

using CompressionUtil::CompressToBase64;
using CompressionUtil::DecompressFromBase64;

std::string Stored(std::string_view packed) { return engine::Gunzip(*engine::FromBase64(packed)).bytes; }

TEST(CompressionUtil, UnpacksWhatItPacked) {
    for (const std::string& text : {std::string("{}"), std::string("[]"), std::string(),
                                    std::string("\xF0\x9F\x98\x80 {"), std::string(100'000, 'x')}) {
        EXPECT_EQ(DecompressFromBase64(CompressToBase64(text)), text);
    }
    EXPECT_EQ(Stored(CompressToBase64("{}")), "{}");
    EXPECT_NE(Stored(CompressToBase64("[]")), "[]");
    EXPECT_EQ(DecompressFromBase64(""), "");
}

TEST(CompressionUtil, GivesWhatADamagedTextStillHolds) {
    std::vector<std::string> errors;
    const auto hook = engine::Log::Hook([&](const engine::Log::Entry& entry) { errors.push_back(entry.text); });
    EXPECT_EQ(DecompressFromBase64("bm8gZ3ppcA=="), "");
    EXPECT_EQ(errors.size(), 1u);

    std::string text = "{";
    for (int i = 0; i < 100'000; ++i) text += std::to_string(i);
    std::string packed = CompressToBase64(text);
    packed.resize(packed.size() / 2 / 4 * 4);
    const std::string half = DecompressFromBase64(packed);
    EXPECT_GT(half.size(), text.size() / 4);
    EXPECT_TRUE(text.starts_with(half));
    EXPECT_EQ(errors.size(), 2u);

    EXPECT_THROW(DecompressFromBase64("{\"no\": \"Base64\"}"), std::invalid_argument);
}

TEST(OpenIdTools, ReadsWhenATokenEnds) {
    const auto secondsOf = [](std::string_view payload) {
        std::string part = engine::ToBase64(payload);
        part.erase(part.find_last_not_of('=') + 1);
        return OpenIdTools::GetOpenIdTokenTimeOut("head." + part + ".sign", true).ToUnixSeconds();
    };
    EXPECT_EQ(secondsOf(R"({"sub":"x","exp":1700000000})"), 1700000000);
    EXPECT_EQ(secondsOf(R"({"exp":4294967296})"), 4294967296);  // after the year 2038
}

TEST(OpenIdTools, LogsNothingOfATokenThatItCannotRead) {
    std::vector<std::string> lines;
    const auto hook = engine::Log::Hook([&](const engine::Log::Entry& entry) { lines.push_back(entry.text); });
    EXPECT_EQ(OpenIdTools::GetOpenIdTokenTimeOut("secret", false), engine::DateTimeOffset{});
    EXPECT_TRUE(lines.empty());
    const std::string claims = engine::ToBase64(R"({"exp":"secret"})"), text = engine::ToBase64("secret");
    for (const std::string& payload : {std::string("a"), std::string("!!"), text, claims}) {
        EXPECT_EQ(OpenIdTools::GetOpenIdTokenTimeOut("secret." + payload + ".secret", false), engine::DateTimeOffset{});
    }
    EXPECT_THAT(lines, testing::SizeIs(4));
    EXPECT_THAT(lines, testing::Each(testing::AllOf(testing::StartsWith("WQJ: Couldn't unpack token"),
                                                    testing::Not(testing::HasSubstr("secret")))));
}

}  // namespace
}  // namespace game
