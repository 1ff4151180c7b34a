#include <gmock/gmock.h>
#include <sstream>

#include "engine/base/Log.h"
#include "engine/paint/Pictures.h"
#include "engine/storage/Resources.h"
#include "engine/text/TextPieces.h"

namespace engine {
namespace {

/// Every word with what its tags made of it, for a label of size 20: "word", "word@24", "word#f00*".
std::string Describe(std::string_view text, bool literal = false) {
    TextPieces pieces;
    ReadPieces(text, FontFace::Bold, TextAlign::Left, literal, pieces);
    std::ostringstream result;
    for (const TextPiece& piece : pieces.pieces) {
        const TextLook& look = pieces.LookOf(piece);
        if (piece.kind == TextPiece::Blanks) continue;
        if (result.tellp() > 0) result << ' ';
        if (piece.kind == TextPiece::Word) result << text.substr(piece.begin, piece.end - piece.begin);
        if (piece.kind == TextPiece::Sprite) result << '[' << piece.name << ']';
        if (piece.kind == TextPiece::NewLine) result << '/';
        if (piece.kind == TextPiece::Jump) result << "->" << piece.to.value;
        if (look.Size(20) != 20) result << '@' << look.Size(20);
        if (look.color.own) {
            const Color& color = look.color.color;
            result << '#' << "0123456789abcdef"[std::lround(color.r * 15)]
                   << "0123456789abcdef"[std::lround(color.g * 15)] << "0123456789abcdef"[std::lround(color.b * 15)];
        }
        if (look.color.color.a != 1) result << '%' << std::lround(look.color.color.a * 100);
        constexpr const char* kFaces[] = {"", "*", "/", "*/"};
        result << kFaces[static_cast<size_t>(look.face)];
        if (look.underlined) result << '_';
        if (!look.link.empty()) result << '{' << look.link << '}';
    }
    return result.str();
}

TEST(TextPiecesTests, TagsChangeWhatFollowsThem) {
    const std::pair<const char*, const char*> kCases[] = {
        {"a <b>b <i>c</b> d</i> e", "a b* c*/ d/ e"},
        {"a<br>b\nc", "a / b / c"},
        {"<u>a</u> b", "a_ b"},
        {"<size=+4>a <size=10>b</size> c</size> d", "a@24 b@10 c@24 d"},
        {"<size=-2>a\n<size=-2>b", "a@18 /@18 b@18"},  // lists repeat unclosed tags
        {"<size=50%>a</size> <smallcaps>Bc</smallcaps>", "a@10 B c@16"},
        {"<color=#f00>a</color> <#00FF00>b</color=#00FF00> <color=\"#0000ffff\">c", "a#f00 b#0f0 c#00f"},
        {"<color=black>a</color> <alpha=#80>b", "a#222 b%50"},
        {"<COLOR=#f00>a</Color>b", "a#f00 b"},
        {"<style=tutorial_emph>a <size=+1>b</style> c</size> d", "a#b42* b@21#b42* c@21 d"},
        {"<sprite name=land>1<sprite name=\"premium\">", "[land] 1 [premium]"},
        {"<indent=15%>a</indent><pos=65%>b", "->15 a ->65 b"},
        {"<link=\"https://a.b/c?d=e\">f</link> g", "f{https://a.b/c?d=e} g"},
        {"</b></size></color></style></indent>a", "a"},                // closed but never opened
        {"1 < 2 <3 <none>a</none> <b", "1 < 2 <3 <none>a</none> <b"},  // no tags
    };
    for (const auto& [text, expected] : kCases) EXPECT_EQ(Describe(text), expected) << text;
}

TEST(TextPiecesTests, TextsOfPlayersAreShownAsTheyStand) {
    constexpr std::string_view kName = "<size=900>Bob</b>";
    EXPECT_EQ(Describe(kName, true), kName);

    TextPieces pieces;
    const std::string sentence = "<b>" + Literal(kName) + "</b> won";
    ReadPieces(sentence, FontFace::Bold, TextAlign::Left, false, pieces);
    ASSERT_EQ(pieces.pieces.size(), 3);
    EXPECT_EQ(pieces.pieces[0].word, Fonts::Shape(FontFace::Black, kName));
    EXPECT_EQ(pieces.LookOf(pieces.pieces[0]).Size(20), 20);
}

TEST(TextPiecesTests, UnknownStylesAndColorsAreToldAndLeaveTheTextAlone) {
    std::vector<std::string> log;
    const Subscription hook = Log::Hook([&](const Log::Entry& entry) { log.push_back(entry.text); });
    EXPECT_EQ(Describe("<style=nobody>a</style> <color=nothing>b</color>"), "a b");
    EXPECT_THAT(log, testing::ElementsAre(testing::HasSubstr("nobody"), testing::HasSubstr("nothing")));
}

/// Wrong names in tags show only when somebody meets the text; this reads them all.
TEST(TextPiecesTests, TheTextsOfTheGameUseKnownTagsAndNames) {
    std::vector<std::string> log;
    const Subscription hook = Log::Hook([&](const Log::Entry& entry) { log.push_back(entry.text); });
    std::istringstream lines(Resources::Text("locale/en.tsv").value_or(""));
    int texts = 0;
    for (std::string line; std::getline(lines, line); ++texts) {
        const size_t begin = line.find('\t') + 1;
        const std::string text = line.substr(begin, line.find('\t', begin) - begin);
        TextPieces pieces;
        ReadPieces(text, FontFace::Bold, TextAlign::Left, false, pieces);
        for (const TextPiece& piece : pieces.pieces) {
            const std::string shown = text.substr(piece.begin, piece.end - piece.begin);
            const bool badTag = piece.kind == TextPiece::Word && shown[0] == '<' && !shown.starts_with("<split>");
            const bool badSprite = piece.kind == TextPiece::Sprite && !Pictures::Find(piece.name);
            EXPECT_FALSE(badTag || badSprite) << line;
        }
    }
    EXPECT_GT(texts, 100);
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST(TextPiecesTests, DamagedBytesAreShownAndNothingIsLost) {
    EXPECT_EQ(Describe("a\xff\xc3"), "a\xff\xc3");
    TextPieces pieces;
    ReadPieces("a\xff", FontFace::Bold, TextAlign::Left, false, pieces);
    EXPECT_EQ(pieces.pieces[0].word->glyphs.size(), 2);
}

}  // namespace
}  // namespace engine
