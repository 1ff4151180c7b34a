#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

/// A text that is not JSON, or JSON that is not what its reader needs. The message begins with the place, either line
/// and column or the path of the value ("Techtree.Data[3].Cost"). The reader tells kinds, not values: texts may hold
/// secrets.
class JsonError : public std::runtime_error {
public:
    JsonError(const std::string& place, const std::string& problem) : std::runtime_error(place + ": " + problem) {}
};

class JsonDocument;

/// A value of a document, or none. Valid as long as the document stands.
class JsonValue {
public:
    enum class Kind : uint8_t { Null, Boolean, Int64, Double, String, Array, Object };
    struct Member;
    template <class Item>
    class Range;

    JsonValue() = default;
    explicit operator bool() const { return document_ != nullptr; }

    Kind GetKind() const;
    bool IsNull() const { return GetKind() == Kind::Null; }

    // What the value holds. Another kind, or a number out of range, is a JsonError.
    bool AsBool() const;
    int64_t AsInt64() const;  // also from a whole number written with a point
    double AsDouble() const;
    float AsFloat() const;
    std::string_view AsString() const;

    /// In the order of the file: `for (const auto& [key, value] : object.Members())`.
    Range<Member> Members() const;
    Range<JsonValue> Elements() const;
    /// Members or elements.
    uint32_t Count() const;
    /// The member with this key, the last one if there are several; none when it is missing.
    JsonValue Find(std::string_view key) const;
    /// The same, but a missing key is a JsonError.
    JsonValue Get(std::string_view key) const;

    /// The value as compact JSON.
    std::string Text() const;
    /// "Data[12].Building"; "the text" for the root.
    std::string Path() const;
    /// Throws a JsonError with this value's path.
    [[noreturn]] void Fail(const std::string& problem) const;

    /// Where the value begins and ends in the order of the file, to tell values apart and which came first.
    uint32_t Begin() const { return index_; }
    uint32_t End() const;

    friend bool operator==(const JsonValue&, const JsonValue&) = default;

private:
    friend class JsonDocument;
    JsonValue(const JsonDocument* document, uint32_t index) : document_(document), index_(index) {}
    void Expect(Kind kind) const;

    const JsonDocument* document_ = nullptr;
    uint32_t index_ = 0;
};

const char* NameOf(JsonValue::Kind kind);

struct JsonValue::Member {
    std::string_view key;
    JsonValue value;
};

/// A parsed text. The whole text is checked before the first value is read. Strings point into it where they can, so it
/// must outlive the document.
///
/// Beyond the standard it takes Infinity, -Infinity and NaN, also with ".0" behind. A number too large for a double
/// becomes the largest one, and bytes that are not UTF-8 become the replacement character.
class JsonDocument {
public:
    static constexpr int kMaxDepth = 128;
    static constexpr size_t kMaxBytes = size_t{256} << 20;

    explicit JsonDocument(std::string_view text);
    JsonDocument(const JsonDocument&) = delete;
    JsonDocument& operator=(const JsonDocument&) = delete;

    JsonValue Root() const { return {this, 0}; }
    /// The objects that have a member "$id": others may refer to them.
    std::vector<JsonValue> Marked() const;

private:
    friend class JsonValue;
    friend class JsonParser;

    /// A value, with its children right behind it. A member is two nodes: a string, its key, and the value.
    struct Node {
        JsonValue::Kind kind = JsonValue::Kind::Null;
        bool decoded = false;  // a string that stands in decoded_, not in text_
        uint32_t count = 0;    // bytes of a string, members or elements
        union {
            uint64_t begin = 0;  // of a string
            uint64_t end;        // of an object or array: the node behind its last child
            int64_t integer;     // also of a boolean
            double number;
        };
    };

    std::string_view text_;
    std::string decoded_;
    std::vector<Node> nodes_;
    std::vector<uint32_t> marked_;
};

inline JsonValue::Kind JsonValue::GetKind() const { return document_->nodes_[index_].kind; }
inline uint32_t JsonValue::End() const {
    const JsonDocument::Node& node = document_->nodes_[index_];
    return node.kind >= Kind::Array ? static_cast<uint32_t>(node.end) : index_ + 1;
}

/// The children of an array or object, while it is walked.
template <class Item>
class JsonValue::Range {
public:
    class Iterator {
    public:
        explicit Iterator(JsonValue at) : at_(at) {}
        Item operator*() const {
            if constexpr (std::is_same_v<Item, Member>) {
                return {at_.AsString(), Next()};
            } else {
                return at_;
            }
        }
        Iterator& operator++() {
            at_.index_ = (std::is_same_v<Item, Member> ? Next() : at_).End();
            return *this;
        }
        friend bool operator==(const Iterator& a, const Iterator& b) { return a.at_.Begin() == b.at_.Begin(); }

    private:
        JsonValue Next() const { return {at_.document_, at_.index_ + 1}; }
        JsonValue at_;
    };

    Iterator begin() const { return Iterator(begin_); }
    Iterator end() const { return Iterator(end_); }

private:
    friend class JsonValue;
    Range(JsonValue begin, JsonValue end) : begin_(begin), end_(end) {}
    JsonValue begin_, end_;
};

}  // namespace engine
