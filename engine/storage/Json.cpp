#include "engine/storage/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "engine/base/Unicode.h"
#include "engine/storage/JsonWriter.h"
#include "engine/storage/PowersOfTen.h"

namespace engine {
namespace {

/// More than any text of ours has. They take 16 bytes each, and a packed text of a few kB could hold any number.
constexpr size_t kMostNodes = 10'000'000;

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }

}  // namespace

class JsonParser {
public:
    explicit JsonParser(JsonDocument& document)
        : document_(document), at_(document.text_.data()), end_(at_ + document.text_.size()) {}

    void Parse() {
        if (document_.text_.size() > JsonDocument::kMaxBytes) Fail("the text is too long");
        document_.nodes_.reserve(document_.text_.size() / 8 + 1);
        Value(0);
        SkipBlanks();
        if (at_ != end_) Fail("expected the end of the text");
    }

private:
    using Kind = JsonValue::Kind;
    using Node = JsonDocument::Node;

    [[noreturn]] void Fail(const std::string& problem) const {
        const std::string_view before = document_.text_.substr(0, static_cast<size_t>(at_ - document_.text_.data()));
        const auto line = std::count(before.begin(), before.end(), '\n') + 1;
        const size_t column = before.size() - (before.rfind('\n') + 1) + 1;
        throw JsonError("line " + std::to_string(line) + ", column " + std::to_string(column), problem);
    }

    char Peek() const { return at_ < end_ ? *at_ : '\0'; }
    void SkipBlanks() {
        while (at_ < end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
    }
    /// Passes over the text if it comes next.
    bool Take(std::string_view text) {
        if (!std::string_view(at_, end_).starts_with(text)) return false;
        at_ += text.size();
        return true;
    }
    Node& Add(Kind kind) {
        if (document_.nodes_.size() == kMostNodes) Fail("too many values");
        Node& node = document_.nodes_.emplace_back();
        node.kind = kind;
        return node;
    }

    void Value(int depth) {
        SkipBlanks();
        switch (Peek()) {
            case '{':
                return Children(Kind::Object, '}', depth);
            case '[':
                return Children(Kind::Array, ']', depth);
            case '"':
                return String();
            case 't':
            case 'f':
                return Boolean();
            case 'n':
                if (!Take("null")) Fail("expected a value");
                Add(Kind::Null);
                return;
            default:
                return Number();
        }
    }

    void Children(Kind kind, char last, int depth) {
        if (depth == JsonDocument::kMaxDepth) Fail("nested too deeply");
        const auto index = static_cast<uint32_t>(document_.nodes_.size());
        Add(kind);
        ++at_;
        SkipBlanks();
        uint32_t count = 0;
        if (Peek() == last) {
            ++at_;
        } else {
            do {
                if (kind == Kind::Object) Key(index);
                Value(depth + 1);
                ++count;
                SkipBlanks();
            } while (Next(last));
        }
        document_.nodes_[index].count = count;
        document_.nodes_[index].end = document_.nodes_.size();
    }
    bool Next(char last) {
        const char c = Peek();
        if (c != ',' && c != last) Fail(last == ']' ? "expected ',' or ']'" : "expected ',' or '}'");
        ++at_;
        return c == ',';
    }
    void Key(uint32_t object) {
        SkipBlanks();
        if (Peek() != '"') Fail("expected a key");
        String();
        const Node& key = document_.nodes_.back();
        if (key.count == 3 && !key.decoded && document_.text_.substr(key.begin, 3) == "$id")
            document_.marked_.push_back(object);
        SkipBlanks();
        if (Peek() != ':') Fail("expected ':'");
        ++at_;
    }

    void Boolean() {
        const bool value = *at_ == 't';
        if (!Take(value ? "true" : "false")) Fail("expected a value");
        Add(Kind::Boolean).integer = value;
    }

    void String() {
        const char* const begin = ++at_;
        for (;;) {
            const auto c = static_cast<unsigned char>(Peek());
            if (c == '"') break;
            if (c == '\\') return DecodedString(begin);
            if (c < 0x20) Fail(at_ == end_ ? "the text ends within a string" : "a control character within a string");
            if (c < 0x80) {
                ++at_;
                continue;
            }
            std::string_view rest(at_, end_);
            const bool damaged = TakeCharacter(rest) == 0xFFFD && rest.data() == at_ + 1;
            if (damaged) return DecodedString(begin);
            at_ = rest.data();
        }
        Node& node = Add(Kind::String);
        node.begin = static_cast<uint64_t>(begin - document_.text_.data());
        node.count = static_cast<uint32_t>(at_ - begin);
        ++at_;
    }

    /// A string that is not stored as it reads; it has been passed over up to the first such character.
    void DecodedString(const char* begin) {
        std::string& to = document_.decoded_;
        const size_t start = to.size();
        to.append(begin, at_);
        for (;;) {
            const auto c = static_cast<unsigned char>(Peek());
            if (c == '"') break;
            if (c < 0x20) Fail(at_ == end_ ? "the text ends within a string" : "a control character within a string");
            if (c == '\\') {
                Escape(to);
                continue;
            }
            std::string_view rest(at_, end_);
            AppendCharacter(to, TakeCharacter(rest));
            at_ = rest.data();
        }
        ++at_;
        Node& node = Add(Kind::String);
        node.decoded = true;
        node.begin = start;
        node.count = static_cast<uint32_t>(to.size() - start);
    }

    void Escape(std::string& to) {
        ++at_;
        constexpr std::string_view kLetters = "\"\\/bfnrt", kMeanings = "\"\\/\b\f\n\r\t";
        const char c = Peek();
        if (const size_t letter = kLetters.find(c); letter != std::string_view::npos) {
            to += kMeanings[letter];
            ++at_;
            return;
        }
        if (c != 'u') Fail("unknown escape");
        uint32_t code = HexCode();
        if (code >= 0xD800 && code < 0xDC00) {  // the first half of a pair
            const char* const behind = at_;
            const uint32_t second = Take("\\") && Peek() == 'u' ? HexCode() : 0;
            if (second >= 0xDC00 && second < 0xE000) {
                return AppendCharacter(to, 0x10000 + ((code - 0xD800) << 10) + (second - 0xDC00));
            }
            at_ = behind;
        }
        if (code >= 0xD800 && code < 0xE000) code = 0xFFFD;
        AppendCharacter(to, code);
    }
    /// Four digits behind the 'u'.
    uint32_t HexCode() {
        ++at_;
        uint32_t code = 0;
        const char* const last = at_ + std::min<ptrdiff_t>(4, end_ - at_);
        if (std::from_chars(at_, last, code, 16).ptr != at_ + 4) Fail("expected four hexadecimal digits");
        at_ += 4;
        return code;
    }

    void Number() {
        const char* const begin = at_;
        const bool negative = Take("-");
        if (Take("Infinity")) return NamedNumber(negative ? -HUGE_VAL : HUGE_VAL);
        if (!negative && Take("NaN")) return NamedNumber(std::numeric_limits<double>::quiet_NaN());
        if (!IsDigit(Peek())) Fail("expected a value");

        uint64_t digits = 0;  // the first 19 of them
        int count = 0, power = 0;
        const auto takeDigits = [&](int powerOfEach) {
            for (; IsDigit(Peek()); ++at_) {
                if (count < 19) {
                    digits = digits * 10 + static_cast<uint64_t>(*at_ - '0');
                    count += digits != 0;
                    power += powerOfEach;
                } else {
                    count = 20;
                    power += powerOfEach + 1;
                }
            }
        };
        const char* const whole = at_;
        takeDigits(0);
        if (*whole == '0' && at_ != whole + 1) Fail("a number begins with 0");
        const bool isInteger = Peek() != '.' && Peek() != 'e' && Peek() != 'E';
        const uint64_t most = static_cast<uint64_t>(std::numeric_limits<int64_t>::max()) + negative;
        if (isInteger && count < 20 && digits <= most) {
            Add(Kind::Int64).integer = static_cast<int64_t>(negative ? 0 - digits : digits);
            return;
        }
        if (Take(".")) {
            if (!IsDigit(Peek())) Fail("expected a digit");
            takeDigits(-1);
        }
        if (Peek() == 'e' || Peek() == 'E') power += Exponent();
        const double size = ToDouble(begin + negative, digits, count, power);
        Add(Kind::Double).number = negative ? -size : size;
    }
    void NamedNumber(double value) {
        Take(".0");
        Add(Kind::Double).number = value;
    }
    int Exponent() {
        ++at_;
        const bool negative = Take("-");
        if (!negative) Take("+");
        if (!IsDigit(Peek())) Fail("expected a digit");
        int exponent = 0;
        for (; IsDigit(Peek()); ++at_) exponent = std::min(exponent * 10 + (*at_ - '0'), 100'000'000);
        return negative ? -exponent : exponent;
    }
    /// The number between `begin` and here: digits x 10^power, unless there were more digits.
    double ToDouble(const char* begin, uint64_t digits, int count, int power) const {
        if (digits == 0) return 0;
        if (digits <= uint64_t{1} << 53 && count < 20 &&
            std::abs(power) <= 22) {  // both are exact, and so is the result
            const auto value = static_cast<double>(digits);
            return power < 0 ? value / kPowersOfTen[-power] : value * kPowersOfTen[power];
        }
        double value = 0;
        const std::errc error = std::from_chars(begin, at_, value).ec;
        if (error == std::errc::result_out_of_range) return power < 0 ? 0 : std::numeric_limits<double>::max();
        return value;
    }

    JsonDocument& document_;
    const char* at_;
    const char* const end_;
};

JsonDocument::JsonDocument(std::string_view text) : text_(text) { JsonParser(*this).Parse(); }

std::vector<JsonValue> JsonDocument::Marked() const {
    std::vector<JsonValue> marked;
    for (const uint32_t index : marked_) marked.push_back({this, index});
    return marked;
}

const char* NameOf(JsonValue::Kind kind) {
    constexpr const char* kNames[] = {"Null", "Boolean", "Int64", "Double", "String", "Array", "Object"};
    return kNames[static_cast<size_t>(kind)];
}

void JsonValue::Expect(Kind kind) const {
    if (GetKind() != kind) Fail(std::string("expected ") + NameOf(kind) + " but got " + NameOf(GetKind()));
}

bool JsonValue::AsBool() const {
    Expect(Kind::Boolean);
    return document_->nodes_[index_].integer != 0;
}

int64_t JsonValue::AsInt64() const {
    const JsonDocument::Node& node = document_->nodes_[index_];
    if (node.kind == Kind::Double && node.number == std::trunc(node.number) && std::abs(node.number) < 0x1p63) {
        return static_cast<int64_t>(node.number);
    }
    Expect(Kind::Int64);
    return node.integer;
}

double JsonValue::AsDouble() const {
    const JsonDocument::Node& node = document_->nodes_[index_];
    if (node.kind == Kind::Int64) return static_cast<double>(node.integer);
    Expect(Kind::Double);
    return node.number;
}

float JsonValue::AsFloat() const {
    constexpr double kMax = std::numeric_limits<float>::max();
    const double value = AsDouble();
    return static_cast<float>(std::isfinite(value) ? std::clamp(value, -kMax, kMax) : value);
}

std::string_view JsonValue::AsString() const {
    Expect(Kind::String);
    const JsonDocument::Node& node = document_->nodes_[index_];
    const std::string_view text = node.decoded ? document_->decoded_ : document_->text_;
    return text.substr(node.begin, node.count);
}

JsonValue::Range<JsonValue::Member> JsonValue::Members() const {
    Expect(Kind::Object);
    return {{document_, index_ + 1}, {document_, End()}};
}

JsonValue::Range<JsonValue> JsonValue::Elements() const {
    Expect(Kind::Array);
    return {{document_, index_ + 1}, {document_, End()}};
}

uint32_t JsonValue::Count() const { return GetKind() >= Kind::Array ? document_->nodes_[index_].count : 0; }

JsonValue JsonValue::Find(std::string_view key) const {
    JsonValue found;
    for (const auto& [name, value] : Members()) {
        if (name == key) found = value;
    }
    return found;
}

JsonValue JsonValue::Get(std::string_view key) const {
    const JsonValue value = Find(key);
    if (!value) Fail("has no key \"" + std::string(key) + '"');
    return value;
}

std::string JsonValue::Text() const {
    JsonWriter writer;
    const auto write = [&writer](const auto& self, const JsonValue& value) -> void {
        switch (value.GetKind()) {
            case Kind::Null:
                return writer.Null();
            case Kind::Boolean:
                return writer.Bool(value.AsBool());
            case Kind::Int64:
                return writer.Int(value.AsInt64());
            case Kind::Double:
                return writer.Double(value.AsDouble());
            case Kind::String:
                return writer.String(value.AsString());
            case Kind::Array:
                writer.BeginArray();
                for (const JsonValue& element : value.Elements()) self(self, element);
                return writer.EndArray();
            case Kind::Object:
                writer.BeginObject();
                for (const auto& [key, member] : value.Members()) {
                    writer.Key(key);
                    self(self, member);
                }
                return writer.EndObject();
        }
    };
    write(write, *this);
    return writer.Finish();
}

std::string JsonValue::Path() const {
    constexpr size_t kLongestKey = 60;
    std::string path;
    JsonValue at = document_->Root();
    while (at.index_ < index_) {
        JsonValue next;
        if (at.GetKind() == Kind::Array) {
            size_t number = 0;
            for (const JsonValue& element : at.Elements()) {
                if (element.End() > index_) {
                    next = element;
                    break;
                }
                ++number;
            }
            path += '[' + std::to_string(number) + ']';
        } else {
            for (const auto& [key, value] : at.Members()) {
                if (value.End() <= index_) continue;
                if (!path.empty()) path += '.';
                path += key.substr(0, kLongestKey);
                next = value;
                break;
            }
        }
        at = next;
    }
    return path.empty() ? "the text" : path;
}

void JsonValue::Fail(const std::string& problem) const { throw JsonError(Path(), problem); }

}  // namespace engine
