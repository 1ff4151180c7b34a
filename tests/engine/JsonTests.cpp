/*
 * Checks JSON reading and writing through tables of texts and expected results. Numbers go through
 * JsonWriter and back through JsonDocument, which pins down rounding, exponents and limits.
 * Further tests cover string decoding, lookup by key, the line and column of syntax errors, the
 * path in type errors, and indentation. The expected texts are exact, so a change of format or
 * wording shows up here.
 */
#include <cfloat>
#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/storage/Json.h"
#include "engine/storage/JsonWriter.h"

namespace engine {
namespace {

std::string NumberText(double value) {
    JsonWriter writer;
    writer.Double(value);
    return writer.Finish();
}

std::string FloatText(float value) {
    JsonWriter writer;
    writer.Float(value);
    return writer.Finish();
}

// The constructor parses the whole text, so syntax errors surface without reading a value.
// Accepted text gives "none", which then fails as an ordinary mismatch.
std::string ErrorOf(std::string_view text) {
    try {
        const JsonDocument document(text);
    } catch (const JsonError& error) {
        return error.what();
    }
    return "none";
}

// The exponent is chosen after rounding: 9999999999 stays plain, but 9999999999.6 rounds up to
// eleven digits and becomes 1E+10. On the small side, 0.0001 is plain and 0.00001234 is not.
TEST(JsonNumber, IsWrittenWithTenSignificantDigits) {
    const struct {
        double value;
        const char* text;
    } kCases[] = {
        {0, "0.0"},
        {1, "1.0"},
        {0.1, "0.1"},
        {-2.5, "-2.5"},
        {1.0 / 3, "0.3333333333"},
        {123456.7890625, "123456.7891"},
        {0.0001, "0.0001"},
        {0.00001234, "1.234E-05"},
        {9999999999, "9999999999.0"},
        {9999999999.6, "1E+10"},
        {12345678901.5, "1.23456789E+10"},
        {1234567890.5, "1234567891.0"},  // halves go away from zero
        {1.5e300, "1.5E+300"},
        {5e-324, "4.940656458E-324"},
        {DBL_MAX, "1.797693135E+308"},
        {INFINITY, "Infinity"},
        {-INFINITY, "-Infinity"},
        {NAN, "NaN"},
    };
    for (const auto& [value, text] : kCases) EXPECT_EQ(NumberText(value), text);

    EXPECT_EQ(FloatText(0.1f), "0.1");
    // Floats get seven significant digits, so 16777216 rounds to 1677722 and is filled up with a
    // zero.
    EXPECT_EQ(FloatText(16777216), "16777220.0");
    EXPECT_EQ(FloatText(FLT_MAX), "3.402823E+38");
}

TEST(JsonNumber, IsReadBackWhateverItsSize) {
    // These values fit in ten digits, so exact equality holds; 1.0 / 3 would not come back the
    // same.
    for (const double value : std::initializer_list<double>{1, 1e-5, -123456.75, 1e300, INFINITY, -INFINITY}) {
        const std::string text = NumberText(value);
        EXPECT_EQ(JsonDocument(text).Root().AsDouble(), value) << text;
    }
    EXPECT_TRUE(std::isnan(JsonDocument("NaN").Root().AsDouble()));

    // DBL_MAX is written rounded up, beyond the range of a double, so finite text that is too
    // large must clamp to DBL_MAX rather than become infinite. 9007199254740993 lies midway
    // between two doubles and goes to the even one.
    const struct {
        const char* text;
        double value;
    } kCases[] = {
        {"1.797693135E+308", DBL_MAX},
        {"-1e999999999999", -DBL_MAX},
        {"1e-999", 0},
        {"-Infinity.0", -INFINITY},
        {"0.1", 0.1},
        {"123456789012345678901234567890", 1.2345678901234568e29},
        {"9007199254740993.0", 9007199254740992.0},
        {"17.000000000000000000000000000001", 17},
    };
    for (const auto& [text, value] : kCases) EXPECT_EQ(JsonDocument(text).Root().AsDouble(), value) << text;

    EXPECT_EQ(JsonDocument("-9223372036854775808").Root().AsInt64(), INT64_MIN);
    // A fraction of zero still counts as an integer; 3.5 and values beyond 64 bits throw instead
    // of being cut.
    EXPECT_EQ(JsonDocument("3.0").Root().AsInt64(), 3);
    EXPECT_THROW(JsonDocument("3.5").Root().AsInt64(), JsonError);
    EXPECT_THROW(JsonDocument("1e30").Root().AsInt64(), JsonError);
    EXPECT_EQ(JsonDocument("1.797693135E+308").Root().AsFloat(), FLT_MAX);
}

TEST(JsonDocument, KeepsTheOrderOfTheFile) {
    const std::string text = R"({"b":[1,2.5,true,null],"a":{"x":"y"},"b2":[],"c":{}})";
    const JsonDocument document(text);
    EXPECT_EQ(document.Root().Text(), text);
    EXPECT_EQ(document.Root().Find("a").Get("x").AsString(), "y");
    // "x" exists only inside "a", so Find looks at direct members and gives a false value when the
    // key is absent.
    EXPECT_FALSE(document.Root().Find("x"));
}

TEST(JsonDocument, DecodesStrings) {
    const struct {
        const char *text, *value;
    } kCases[] = {
        {R"("a\"\\\/\b\f\n\r\t")", "a\"\\/\b\f\n\r\t"},
        {R"("\u00e4\u20AC\ud83d\ude00")", "ä€😀"},
        {R"("\ud83dx\ude00")", "\uFFFDx\uFFFD"},    // halves of a pair
        {"\"\xC3\xA4\xFF\xC3\"", "ä\uFFFD\uFFFD"},  // bytes that are no text
    };
    for (const auto& [text, value] : kCases) EXPECT_EQ(JsonDocument(text).Root().AsString(), value) << text;

    JsonWriter writer;
    writer.String("\x01\"\\\n€");
    EXPECT_EQ(writer.Finish(), R"("\u0001\"\\\n€")");
}

// Columns count from 1 and start again on each line. Most point at the offending character or just
// past the end, but "[tru]" points at the start of the word and "012" behind the whole number.
// With 100000 brackets, 128 levels are accepted and the 129th is refused.
TEST(JsonDocument, NamesThePlaceOfAnError) {
    const struct {
        std::string text, error;
    } kCases[] = {
        {"", "line 1, column 1: expected a value"},
        {"{\"a\":1,\n  \"b\" 2}", "line 2, column 7: expected ':'"},
        {"[1,2", "line 1, column 5: expected ',' or ']'"},
        {"[1,]", "line 1, column 4: expected a value"},
        {"{a:1}", "line 1, column 2: expected a key"},
        {"[1] x", "line 1, column 5: expected the end of the text"},
        {"[tru]", "line 1, column 2: expected a value"},
        {"\"abc", "line 1, column 5: the text ends within a string"},
        {"\"abc\\", "line 1, column 6: unknown escape"},
        {"\"\\u12", "line 1, column 4: expected four hexadecimal digits"},
        {"\"\\uD800\\", "line 1, column 9: unknown escape"},
        {"[-]", "line 1, column 3: expected a value"},
        {"1.", "line 1, column 3: expected a digit"},
        {"1e+", "line 1, column 4: expected a digit"},
        {"012", "line 1, column 4: a number begins with 0"},
        {std::string(100000, '['), "line 1, column 129: nested too deeply"},
    };
    for (const auto& [text, error] : kCases) EXPECT_EQ(ErrorOf(text), error) << text.substr(0, 20);

    const JsonDocument document(R"({"Data":[{"Cost":{"a.b":7}},{"Cost":{"Food":"x"}}]})");
    // Find takes "a.b" as one whole key, not as a path, though Path() joins keys with the same
    // dot.
    const JsonValue food = document.Root().Find("Data").Elements().begin().operator*().Find("Cost").Find("a.b");
    EXPECT_EQ(food.Path(), "Data[0].Cost.a.b");
    EXPECT_THAT([&] { food.AsString(); },
                testing::ThrowsMessage<JsonError>("Data[0].Cost.a.b: expected String but got Int64"));
}

TEST(JsonWriter, IndentsByFourBlanks) {
    JsonWriter writer(JsonWriter::Layout::Indented);
    writer.BeginObject();
    writer.Key("list");
    writer.BeginArray();
    writer.Int(1);
    writer.Int(2);
    writer.EndArray();
    writer.Key("none");
    writer.BeginObject();
    // An empty object stays "{}" on one line, even in the indented layout.
    writer.EndObject();
    writer.EndObject();
    EXPECT_EQ(writer.Finish(), "{\n    \"list\": [\n        1,\n        2\n    ],\n    \"none\": {}\n}");
}

}  // namespace
}  // namespace engine
