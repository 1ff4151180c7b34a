#include <gtest/gtest.h>

#include "engine/storage/Encoding.h"

namespace engine {
namespace {

TEST(EncodingTests, Base64) {
    const std::pair<std::string, std::string> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\xff\xfe\xfd\0", 4), "//79AA=="}};
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(ToBase64(bytes), text);
        EXPECT_EQ(FromBase64(text), bytes);
    }
    EXPECT_EQ(FromBase64(" Zm\r\n9v\t"), "foo");
    for (const char* bad : {"Z", "Zg", "Zg=", "Zg=a", "Z===", "====", "Zg==Zg==", "Zm9v=", "Zm-v", "{\"a\":1}"})
        EXPECT_FALSE(FromBase64(bad)) << bad;
}

TEST(EncodingTests, Sha1) {
    const auto digest = Sha1("abc");
    EXPECT_EQ(ToBase64({reinterpret_cast<const char*>(digest.data()), digest.size()}), "qZk+NkcGgWq6PiVxeFDCbJzQ2J0=");
}

TEST(EncodingTests, GzipComesBackWhole) {
    std::string text;
    for (int i = 0; i < 100'000; ++i) text += std::to_string(i * 7919);
    for (const std::string& bytes : {std::string(), std::string("x"), text}) {
        const Unzipped back = Gunzip(Gzip(bytes));
        EXPECT_EQ(back.error, "");
        EXPECT_TRUE(back.bytes == bytes);
    }
    EXPECT_EQ(Gunzip(Gzip(text), text.size()).error, "");
}

TEST(EncodingTests, GunzipReportsWhatIsDamaged) {
    const std::string text(100'000, 'x'), packed = Gzip(text);
    EXPECT_EQ(Gunzip("").error, "ends too early");
    EXPECT_EQ(Gunzip("not gzip at all").error, "is not whole gzip data");
    const Unzipped cut = Gunzip(std::string_view(packed).substr(0, packed.size() - 4));
    EXPECT_EQ(cut.error, "ends too early");
    EXPECT_TRUE(cut.bytes == text);
    const Unzipped capped = Gunzip(packed, 99'999);
    EXPECT_EQ(capped.error, "unpacks to more than is allowed");
    EXPECT_EQ(capped.bytes.size(), 99'999u);
}

}  // namespace
}  // namespace engine
