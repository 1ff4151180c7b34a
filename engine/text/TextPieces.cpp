#include "engine/text/TextPieces.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>
#include <set>

#include "engine/base/Log.h"
#include "engine/base/Unicode.h"
#include "engine/text/TextNames.h"

namespace engine {
namespace {

constexpr char32_t kWordJoiner = 0x2060;
constexpr std::string_view kWordJoinerBytes = "\u2060";
constexpr char32_t kSoftHyphen = 0xAD;
constexpr size_t kLongestTag = 256;
constexpr float kSmallCaps = 0.8f;

struct Tag {
    std::string_view name, value;
    bool closing = false;
    size_t length = 0;  // with its brackets
};

std::string_view Unquoted(std::string_view value) {
    while (!value.empty() && value.front() == ' ') value.remove_prefix(1);
    if (!value.empty() && (value.front() == '"' || value.front() == '\'')) {
        const char quote = value.front();
        value.remove_prefix(1);
        return value.substr(0, value.find(quote));
    }
    return value.substr(0, value.find(' '));
}

/// The form of a tag at the text's beginning, known or not.
std::optional<Tag> TagAt(std::string_view text) {
    const size_t end = text.substr(0, kLongestTag).find('>');
    if (text.empty() || text.front() != '<' || end == std::string_view::npos) return {};
    Tag tag;
    tag.length = end + 1;
    std::string_view inside = text.substr(1, end - 1);
    if (!inside.empty() && inside.front() == '/') {
        tag.closing = true;
        inside.remove_prefix(1);
    }
    if (!inside.empty() && inside.front() == '#') return Tag{"color", inside, tag.closing, tag.length};
    const auto isName = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-'; };
    const size_t nameEnd = std::ranges::find_if_not(inside, isName) - inside.begin();
    tag.name = inside.substr(0, nameEnd);
    const size_t equals = inside.find('=', nameEnd);
    if (equals != std::string_view::npos) tag.value = Unquoted(inside.substr(equals + 1));
    return tag.name.empty() ? std::nullopt : std::optional(tag);
}

std::optional<TextLength> ToLength(std::string_view text) {
    if (!text.empty() && text.front() == '+') text.remove_prefix(1);
    TextLength length{0, TextLength::Units};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), length.value);
    if (error != std::errc() || !(std::abs(length.value) < 1e5f)) return {};
    const std::string_view unit(end, text.data() + text.size() - end);
    if (unit == "%") length.unit = TextLength::Percent;
    if (unit == "em") length.unit = TextLength::Ems;
    return length;
}

void WarnOnce(std::string_view what, std::string_view name) {
    static std::set<std::string, std::less<>> told;
    std::string message = "A text asks for the unknown " + std::string(what) + " \"" + std::string(name) + "\".";
    if (told.insert(message).second) Log::Warning(message);
}

/// Values of one kind of tag that lie inside one another. The lowest is the label's own and stays.
template <class T>
class Nested {
public:
    explicit Nested(T own) : values_{std::move(own)} {}
    void Open(T value) { values_.push_back(std::move(value)); }
    void Close() {
        if (values_.size() > 1) values_.pop_back();
    }
    T& Now() { return values_.back(); }
    bool IsOpen() const { return values_.size() > 1; }

private:
    std::vector<T> values_;
};

struct FontSize {
    float factor = 1, offset = 0;
};

class Reader {
public:
    Reader(std::string_view text, FontFace face, TextAlign align, TextPieces& result)
        : text_(text), face_(face), aligns_(align), result_(result) {}

    void Read(bool literal) {
        while (at_ < text_.size()) {
            if (!literal && text_[at_] == '<' && ReadTag()) continue;
            ReadCharacter(literal);
        }
        EndWord();
        KeepIconsWithTheirWords();
    }

private:
    struct TagKind {
        std::string_view name;
        void (*open)(Reader&, std::string_view value);
        void (*close)(Reader&) = [](Reader&) {};
    };
    static const TagKind kTags[];

    bool ReadTag() {
        const std::optional<Tag> tag = TagAt(text_.substr(at_));
        const TagKind* kind = tag ? KindOf(tag->name) : nullptr;
        if (!kind) return false;
        EndWord();
        tagEnd_ = at_ + tag->length;
        Apply(*kind, *tag);
        at_ = tagEnd_;
        return true;
    }

    static const TagKind* KindOf(std::string_view name);

    void Apply(const TagKind& kind, const Tag& tag) {
        if (tag.closing) {
            kind.close(*this);
        } else {
            kind.open(*this, tag.value);
        }
        lookChanged_ = true;
    }

    void OpenStyle(std::string_view name) {
        const std::optional<std::string_view> tags = TextNames::FindStyle(name);
        if (!tags) WarnOnce("style", name);
        styles_.push_back(tags.value_or(""));
        ForEachTag(styles_.back(), [this](const TagKind& kind, const Tag& tag) { Apply(kind, tag); });
    }

    void CloseStyle() {
        if (styles_.empty()) return;
        ForEachTag(styles_.back(), [this](const TagKind& kind, const Tag&) { kind.close(*this); });
        styles_.pop_back();
    }

    /// "58K [Wood]." is not broken before its icon; "[Food]61K [Wood]58K" may be.
    void KeepIconsWithTheirWords() {
        std::vector<TextPiece>& pieces = result_.pieces;
        for (size_t i = 2; i < pieces.size(); ++i) {
            if (pieces[i].kind != TextPiece::Sprite || pieces[i - 1].kind != TextPiece::Blanks) continue;
            const bool hasWord = i + 1 < pieces.size() && pieces[i + 1].kind == TextPiece::Word &&
                                 !std::ispunct(static_cast<unsigned char>(text_[pieces[i + 1].begin]));
            if (!hasWord && pieces[i - 2].kind == TextPiece::Word) pieces[i - 1].breakAfter = false;
        }
    }

    template <class Use>
    static void ForEachTag(std::string_view tags, Use use) {
        while (const std::optional<Tag> tag = TagAt(tags)) {
            const TagKind* kind = KindOf(tag->name);
            if (kind && kind->name != "style") use(*kind, *tag);
            tags.remove_prefix(tag->length);
        }
    }

    void ReadCharacter(bool literal) {
        std::string_view rest = text_.substr(at_);
        const char32_t character = TakeCharacter(rest);
        const size_t begin = std::exchange(at_, text_.size() - rest.size());
        if (character == '\n' || character == kSoftHyphen) {
            EndWord();
            Add({.kind = character == '\n' ? TextPiece::NewLine : TextPiece::SoftHyphen, .breakAfter = true}, begin,
                at_);
            return;
        }
        const bool blank = character == ' ' || character == '\t';
        const bool shapeless = (character < ' ' && !blank) || (character == kWordJoiner && !literal);
        if (shapeless) return;

        const bool small = smallCaps_ > 0 && ToUpper(character) != character;
        if (blank != wordIsBlank_ || small != wordIsSmall_) EndWord();
        if (word_.empty()) wordBegin_ = begin;
        wordIsBlank_ = blank;
        wordIsSmall_ = small;
        wordEnd_ = at_;
        AppendCharacter(word_, blank ? U' ' : small || upperCase_ > 0 ? ToUpper(character) : character);
        if (MayBreakAfter(character)) EndWord(true);
    }

    /// Besides blanks: hyphens, and the scripts that write without blanks.
    static bool MayBreakAfter(char32_t character) {
        return character == '-' || character == U'\u200B' || (character >= 0x3000 && character < 0xFB00);
    }

    void EndWord(bool mayBreak = false) {
        if (word_.empty()) return;
        if (wordIsSmall_) lookChanged_ = true;
        Add({.kind = wordIsBlank_ ? TextPiece::Blanks : TextPiece::Word,
             .breakAfter = wordIsBlank_ || mayBreak,
             .word = Fonts::Shape(Look().face, word_)},
            wordBegin_, wordEnd_);
        if (wordIsSmall_) lookChanged_ = true;
        wordIsSmall_ = false;
        word_.clear();
    }

    void Add(TextPiece piece, size_t begin, size_t end) {
        const TextLook& look = Look();
        piece.breakAfter = piece.breakAfter && (!look.unbroken || piece.kind == TextPiece::NewLine);
        piece.look = static_cast<uint16_t>(result_.looks.size() - 1);
        piece.begin = static_cast<uint32_t>(begin);
        piece.end = static_cast<uint32_t>(end);
        result_.pieces.push_back(std::move(piece));
    }

    const TextLook& Look() {
        if (!lookChanged_ && !result_.looks.empty()) return result_.looks.back();
        lookChanged_ = false;
        if (result_.looks.size() > 0xFFFF) return result_.looks.back();
        constexpr FontFace kFaces[2][2] = {{FontFace::Bold, FontFace::BoldItalic},
                                           {FontFace::Black, FontFace::BlackItalic}};
        const bool heavy = bold_ > 0 || face_ == FontFace::Black || face_ == FontFace::BlackItalic;
        const bool slanted = italic_ > 0 || face_ == FontFace::BoldItalic || face_ == FontFace::BlackItalic;
        return result_.looks.emplace_back(TextLook{
            .sizeFactor = sizes_.Now().factor,
            .sizeOffset = sizes_.Now().offset,
            .capsFactor = wordIsSmall_ ? kSmallCaps : 1,
            .face = kFaces[heavy][slanted],
            .align = aligns_.Now(),
            .underlined = underlines_.IsOpen(),
            .unbroken = unbroken_ > 0,
            .color = colors_.Now(),
            .underline = underlines_.Now(),
            .raise = raises_.Now(),
            .indent = indents_.Now(),
            .lineHeight = lineHeights_.Now(),
            .link = links_.Now(),
        });
    }

    std::string_view text_;
    size_t at_ = 0, tagEnd_ = 0;
    std::string word_;
    size_t wordBegin_ = 0, wordEnd_ = 0;
    bool wordIsBlank_ = false, wordIsSmall_ = false;

    FontFace face_;
    int bold_ = 0, italic_ = 0, smallCaps_ = 0, upperCase_ = 0, unbroken_ = 0;
    Nested<FontSize> sizes_{{}};
    Nested<TextColor> colors_{{}}, underlines_{{}};
    Nested<TextAlign> aligns_;
    Nested<TextLength> raises_{{}}, indents_{{}}, lineHeights_{{}};
    Nested<std::string_view> links_{{}};
    std::vector<std::string_view> styles_;
    bool lookChanged_ = true;
    TextPieces& result_;
};

/// A tag that only counts how often it is open.
template <auto Count>
constexpr auto kOpen = [](auto& reader, std::string_view) { ++(reader.*Count); };
template <auto Count>
constexpr auto kClose = [](auto& reader) { reader.*Count = std::max(0, reader.*Count - 1); };

constexpr std::pair<std::string_view, TextAlign> kAligns[] = {
    {"left", TextAlign::Left}, {"center", TextAlign::Center}, {"right", TextAlign::Right}};

const Reader::TagKind Reader::kTags[] = {
    {"b", kOpen<&Reader::bold_>, kClose<&Reader::bold_>},
    {"i", kOpen<&Reader::italic_>, kClose<&Reader::italic_>},
    {"nobr", kOpen<&Reader::unbroken_>, kClose<&Reader::unbroken_>},
    {"smallcaps", kOpen<&Reader::smallCaps_>, kClose<&Reader::smallCaps_>},
    {"uppercase", kOpen<&Reader::upperCase_>, kClose<&Reader::upperCase_>},
    {"br",
     [](Reader& r, std::string_view) { r.Add({.kind = TextPiece::NewLine, .breakAfter = true}, r.at_, r.tagEnd_); }},
    {"u",
     // The line keeps the colour in which it began, whatever the text on it does.
     [](Reader& r, std::string_view) { r.underlines_.Open(r.colors_.Now()); },
     [](Reader& r) { r.underlines_.Close(); }},
    {"size",
     // Relative sizes start from the label's size, not from the tag around them: an unclosed tag in a list that
     // repeats it does not make every row smaller than the last.
     [](Reader& r, std::string_view value) {
         FontSize size = r.sizes_.Now();
         if (const std::optional<TextLength> length = ToLength(value)) {
             const bool relative = value.front() == '+' || value.front() == '-';
             if (length->unit == TextLength::Units) size = {relative ? 1.0f : 0.0f, length->value};
             if (length->unit == TextLength::Percent) size = {length->value / 100, 0};
             if (length->unit == TextLength::Ems) size = {length->value, 0};
         }
         r.sizes_.Open(size);
     },
     [](Reader& r) { r.sizes_.Close(); }},
    {"color",
     [](Reader& r, std::string_view value) {
         const std::optional<Color> color = TextNames::FindColor(value);
         if (!color) WarnOnce("color", value);
         r.colors_.Open(color ? TextColor{*color, true} : r.colors_.Now());
     },
     [](Reader& r) { r.colors_.Close(); }},
    {"alpha",
     [](Reader& r, std::string_view value) {
         unsigned alpha = 255;
         if (!value.empty() && value.front() == '#') value.remove_prefix(1);
         std::from_chars(value.data(), value.data() + value.size(), alpha, 16);
         r.colors_.Now().color.a = static_cast<float>(std::min(alpha, 255u)) / 255;
     },
     [](Reader& r) { r.colors_.Now().color.a = 1; }},
    {"style", [](Reader& r, std::string_view value) { r.OpenStyle(value); }, [](Reader& r) { r.CloseStyle(); }},
    {"sprite",
     [](Reader& r, std::string_view value) { r.Add({.kind = TextPiece::Sprite, .name = value}, r.at_, r.tagEnd_); }},
    {"align",
     [](Reader& r, std::string_view value) {
         const auto* align = std::ranges::find(kAligns, value, &std::pair<std::string_view, TextAlign>::first);
         r.aligns_.Open(align == std::end(kAligns) ? r.aligns_.Now() : align->second);
     },
     [](Reader& r) { r.aligns_.Close(); }},
    {"indent",
     [](Reader& r, std::string_view value) {
         const TextLength indent = ToLength(value).value_or(r.indents_.Now());
         r.indents_.Open(indent);
         r.lookChanged_ = true;
         r.Add({.kind = TextPiece::Jump, .breakAfter = true, .to = indent}, r.at_, r.tagEnd_);
     },
     [](Reader& r) { r.indents_.Close(); }},
    {"pos",
     [](Reader& r, std::string_view value) {
         if (const auto to = ToLength(value))
             r.Add({.kind = TextPiece::Jump, .breakAfter = true, .to = *to}, r.at_, r.tagEnd_);
     }},
    {"line-height",
     [](Reader& r, std::string_view value) { r.lineHeights_.Open(ToLength(value).value_or(TextLength{})); },
     [](Reader& r) { r.lineHeights_.Close(); }},
    {"voffset", [](Reader& r, std::string_view value) { r.raises_.Open(ToLength(value).value_or(TextLength{})); },
     [](Reader& r) { r.raises_.Close(); }},
    {"link", [](Reader& r, std::string_view value) { r.links_.Open(value); }, [](Reader& r) { r.links_.Close(); }},
};

const Reader::TagKind* Reader::KindOf(std::string_view name) {
    const auto sameLetters = [name](const TagKind& kind) {
        return std::ranges::equal(name, kind.name,
                                  [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + 32 : a) == b; });
    };
    const TagKind* kind = std::ranges::find_if(kTags, sameLetters);
    return kind == std::end(kTags) ? nullptr : kind;
}

}  // namespace

void ReadPieces(std::string_view text, FontFace face, TextAlign align, bool literal, TextPieces& result) {
    result.pieces.clear();
    result.looks.clear();
    Reader(text, face, align, result).Read(literal);
}

std::string Literal(std::string_view text) {
    std::string result;
    for (const char c : text) {
        result += c;
        if (c == '<') result += kWordJoinerBytes;
    }
    return result;
}

}  // namespace engine
