#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

#include "engine/text/TextLayout.h"
#include "tests/Allocations.h"

namespace engine {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

/// The text of each line, at size 20 in a box of this width.
std::vector<std::string> LinesOf(std::string_view text, float width, bool ellipsis = false, float height = 1000) {
    TextPieces pieces;
    ReadPieces(text, FontFace::Bold, TextAlign::Left, false, pieces);
    const LineLimits limits{.size = 20, .width = width};
    TextLines lines;
    lines.Break(pieces, limits);
    if (ellipsis) lines.Shorten(pieces, limits, height);
    std::vector<std::string> result;
    for (const TextLine& line : lines.Lines()) {
        std::string& shown = result.emplace_back();
        ForEachPart(pieces, limits, line, [&](const LinePart& part) {
            if (part.piece.kind == TextPiece::Sprite) shown += '*';
            for (uint32_t i = part.firstGlyph; i < part.endGlyph; ++i) {
                shown += text[part.piece.begin + part.piece.word->glyphs[i].source];
            }
        });
        if (line.tail) shown += line.tail == Fonts::Shape(FontFace::Bold, "-") ? "-" : "…";
    }
    return result;
}

/// Ten figures of size 20 are 116 wide, a blank about 5.
TEST(TextLinesTests, BreakWhereTheTextAllows) {
    EXPECT_THAT(LinesOf("111 222 333", 85), ElementsAre("111 222 ", "333"));
    EXPECT_THAT(LinesOf("111 222 333", 2000), ElementsAre("111 222 333"));
    EXPECT_THAT(LinesOf("111-222 333", 60), ElementsAre("111-", "222 ", "333"));
    EXPECT_THAT(LinesOf("111 <nobr>222 333</nobr> 4", 88), ElementsAre("111 ", "222 333 ", "4"));
    EXPECT_THAT(LinesOf("111 <sprite name=land>22<b>2</b> 3", 70), ElementsAre("111 ", "*222 ", "3"));
    EXPECT_THAT(LinesOf("111 222 <sprite name=land>. 3", 110), ElementsAre("111 ", "222 *. 3"));
    EXPECT_THAT(LinesOf("111<pos=70%>222", 80), ElementsAre("111", "222"));
    EXPECT_THAT(LinesOf("111\u00ad222 3\u00ad3", 65), ElementsAre("111-", "222 33"));
    EXPECT_THAT(LinesOf("\n 1\n\n2\n", 60), ElementsAre("", " 1", "", "2", ""));
}

TEST(TextLinesTests, BreakWordsThatAreWiderThanTheBox) {
    EXPECT_THAT(LinesOf("1 22222222", 60), ElementsAre("1 ", "22222", "222"));
    EXPECT_THAT(LinesOf("<nobr>111 222 333</nobr>", 85), ElementsAre("111 222 ", "333"));
    EXPECT_THAT(LinesOf("12<sprite name=land><sprite name=land>", 0), ElementsAre("1", "2", "*", "*"));
}

TEST(TextLinesTests, ShortenWhatDoesNotFit) {
    EXPECT_THAT(LinesOf("111 222 333", 85, true), ElementsAre("111 222 ", "333"));
    EXPECT_THAT(LinesOf("111 222 333", 85, true, 30), ElementsAre("111 22…"));
    EXPECT_THAT(LinesOf("111 222 333 444", 85, true, 60), ElementsAre("111 222 ", "333 444"));
}

TextStyle Sized(float size) { return {.size = size}; }

TEST(TextLayoutTests, FitsTheSizeThatItAsksFor) {
    for (const char* text :
         {"A b", "Two words", "<b>Three</b> more <i>words</i>", "<size=+9>x</size> \n y<sprite name=land>"}) {
        TextLayout layout;
        layout.Set(text, Sized(26));
        const Vector2 whole = layout.PreferredSize();
        const size_t lines = layout.Fit(whole) ? layout.LineCount() : 0;
        EXPECT_EQ(lines, std::ranges::count(std::string_view(text), '\n') + 1) << text;

        const Vector2 narrow = layout.PreferredSize(whole.x * 0.7f);
        layout.Fit({whole.x * 0.7f, narrow.y});
        EXPECT_LE(narrow.x, whole.x * 0.7f + 0.1f) << text;
        for (const PlacedGlyph& glyph : layout.Glyphs()) EXPECT_GT(glyph.pen.y, 0) << text;
    }
}

TEST(TextLayoutTests, TakesTheLargestSizeThatFits) {
    TextLayout layout;
    layout.Set("1111111111", {.size = 40, .minSize = 10, .wrap = false});
    const auto sizeIn = [&](Vector2 box) {
        layout.Fit(box);
        return layout.FittedSize();
    };
    EXPECT_EQ(sizeIn({500, 100}), 40);
    EXPECT_EQ(sizeIn({116, 100}), 20);
    EXPECT_EQ(sizeIn({500, 24}), 20);
    EXPECT_EQ(sizeIn({5, 5}), 10);

    layout.Set("11111 11111", {.size = 40, .minSize = 10});
    EXPECT_EQ(sizeIn({116, 100}), 40);  // on two lines
    EXPECT_EQ(sizeIn({58, 100}), 20);   // sooner smaller than with a broken word

    layout.Set("1111111111", {.size = 40, .minSize = 10, .wrap = false, .ellipsis = true});
    for (float width = 100; width < 120; width += 0.03f) {
        layout.Fit({width, 100});
        EXPECT_EQ(layout.Glyphs().size(), 10) << "sooner smaller than shortened, at " << width;
    }
}

TEST(TextLayoutTests, PlacesLinesAsStyleAndTagsSay) {
    const auto pen = [](std::string_view text, TextAlign align, TextAnchor anchor, size_t glyph = 0) {
        TextLayout layout;
        layout.Set(text, {.size = 20, .align = align, .anchor = anchor});
        layout.Fit({200, 100});
        const Vector2 place = layout.Glyphs()[glyph].pen;
        return std::pair(std::lround(place.x), std::lround(place.y));
    };
    // The figure is 11.6 wide and a line 24 high, with the baseline 7.2 below its middle of 12.
    EXPECT_EQ(pen("1", TextAlign::Left, TextAnchor::Top), std::pair(0l, 81l));
    EXPECT_EQ(pen("1", TextAlign::Center, TextAnchor::Middle), std::pair(94l, 43l));
    EXPECT_EQ(pen("1", TextAlign::Right, TextAnchor::Bottom), std::pair(188l, 5l));
    EXPECT_EQ(pen("<align=right>1", TextAlign::Left, TextAnchor::Bottom), std::pair(188l, 5l));
    EXPECT_EQ(pen("1<pos=50%>1", TextAlign::Left, TextAnchor::Bottom, 1), std::pair(100l, 5l));
    EXPECT_EQ(pen("1<indent=10%>1\n1", TextAlign::Left, TextAnchor::Bottom, 2), std::pair(20l, 5l));
    EXPECT_EQ(pen("<line-height=50%>1\n1", TextAlign::Left, TextAnchor::Top, 1), std::pair(0l, 69l));
    EXPECT_EQ(pen("<voffset=0.5em>1", TextAlign::Left, TextAnchor::Top), std::pair(0l, 91l));
}

TEST(TextLayoutTests, FindsLinksOnEveryLine) {
    TextLayout layout;
    layout.Set("see <link=a>11111 22222</link> <link=b>3</link>", Sized(20));
    layout.Fit({110, 48});
    ASSERT_EQ(layout.Links().size(), 3);
    for (const PlacedLink& link : layout.Links()) EXPECT_EQ(layout.LinkAt(link.rect.Center()), link.id);
    EXPECT_EQ(layout.LinkAt({5, 40}), std::nullopt);
    EXPECT_EQ(layout.LinkAt({60, 40}), "a");
    EXPECT_EQ(layout.LinkAt({30, 10}), "a");
    EXPECT_EQ(layout.LinkAt({70, 10}), "b");
}

TEST(TextLayoutTests, CaretAndTouchAgree) {
    TextLayout layout;
    for (const std::string_view text : {"", "ab ö\n\nc d", "11111 22222 "}) {
        layout.Set(text, {.size = 20, .literal = true});
        layout.Fit({80, 100});
        for (size_t byte = 0; byte <= text.size(); ++byte) {
            if (byte < text.size() && (text[byte] & 0xC0) == 0x80) continue;
            const Rect caret = layout.CaretAt(byte);
            EXPECT_EQ(layout.ByteAt({caret.x, caret.y + caret.height / 2}), byte) << text;
        }
    }
}

TEST(TextLayoutTests, UnchangedTextsCostNothing) {
    TextLayout layout;
    const std::string text = "Some <b>words</b>, <link=x>a link</link> and <sprite name=land> a picture";
    const TextStyle style{.size = 20, .minSize = 10, .ellipsis = true};
    layout.Set(text, style);
    layout.PreferredSize(100);
    layout.Fit({90, 50});
    const PlacedGlyph* const glyphs = layout.Glyphs().data();
    EXPECT_LE(CountAllocations([&] {
                  EXPECT_FALSE(layout.Set(text, style));
                  EXPECT_FALSE(layout.Fit({90, 50}));
                  layout.PreferredSize(100);
                  EXPECT_TRUE(layout.Fit({100, 50}));  // nor does a new box
              }),
              0);
    EXPECT_EQ(layout.Glyphs().data(), glyphs);
    EXPECT_EQ(Fonts::Shape(FontFace::Bold, "Some"), Fonts::Shape(FontFace::Bold, std::string("Some")));
}

/// Fonts are looked for when the first text needs them, so each case runs in a process of its own.
TEST(FontsDeathTest, BrokenFontsAreToldAndTheSystemsTakeTheirPlace) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto folder = std::filesystem::temp_directory_path() / ("fonts-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder / "fonts");
    std::ofstream(folder / "fonts/Lato-Black.ttf") << "no font";
    const auto countGlyphs = [&] {
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
        setenv("XDG_DATA_DIRS", "/nowhere", 1);
        TextLayout layout;
        layout.Set("<b>Text</b>", Sized(20));
        layout.Fit({200, 50});
        std::exit(static_cast<int>(layout.Glyphs().size()));
    };
    EXPECT_EXIT(countGlyphs(), testing::ExitedWithCode(4),
                AllOf(HasSubstr("fonts/Lato-Black.ttf cannot be read"), Not(HasSubstr("no usable"))));
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace engine
