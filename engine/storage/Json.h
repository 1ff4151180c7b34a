#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

/// A text that is not JSON, or JSON that is not what the reader needs. The message begins with the place: line and
/// column, or the path of the value ("Techtree.Data[3].Cost"). It never quotes a value: texts may hold secrets.
class JsonError : public std::runtime_error {
public:
    JsonError(const std::string& place, const std::string& problem) : std::runtime_error(place + ": " + problem) {}
};

class JsonDocument;

/// A value of a document, or none. Valid as long as the document stands and does not move.
class JsonValue {
public:
    enum class Kind : uint8_t { Null, Boolean, Int64, Double, String, Array, Object };

    JsonValue() = default;
    explicit operator bool() const { return document_ != nullptr; }

    Kind GetKind() const;
    bool IsNull() const { return GetKind() == Kind::Null; }

    // What the value holds. Another kind is a JsonError with the value's path.
    bool AsBool() const;
    int64_t AsInt64() const;  // also from a whole number written with a point
    int32_t AsInt32() const;
    double AsDouble() const;
    float AsFloat() const;
    std::string_view AsString() const;

    /// Members or elements.
    uint32_t Count() const;
    /// The member with this key, the last one if there are several; none when it is missing.
    JsonValue Find(std::string_view key) const;
    /// The same, but a missing key is a JsonError.
    JsonValue Get(std::string_view key) const;

    struct Member;
    template <class Item>
    class Range;
    /// `for (const auto& [key, value] : object.Members())` and `for (JsonValue value : array.Elements())`, in file
    /// order.
    Range<Member> Members() const;
    Range<JsonValue> Elements() const;

    /// The value as compact text.
    std::string Text() const;
    /// Tells the values of a document apart; later ones have greater numbers.
    uint32_t Number() const { return index_; }
    /// Throws the error with this value's path.
    [[noreturn]] void Fail(const std::string& problem) const;
    /// "Data[12].Building"; "the text" for the root.
    std::string Path() const;

    friend bool operator==(JsonValue, JsonValue) = default;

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

/// A parsed text. The whole text is checked before the first value is read. Strings point into the text where they can,
/// so it must outlive the document.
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
    /// Every member with this key, and the object it belongs to. Only "$id" is kept.
    struct Mark {
        JsonValue object, id;
    };
    std::vector<Mark> Marks() const;

private:
    friend class JsonValue;

    /// A value, followed by its children. A member is a string, the key, and then the value.
    struct Node {
        JsonValue::Kind kind;
        bool decoded = false;  // a string in decoded_, not in text_
        uint32_t count = 0;    // of bytes, members or elements
        union {
            uint64_t begin;  // of a string
            uint64_t end;    // of an object or array: the node behind its last child
            int64_t integer;
            double number;
        };
    };

    std::string_view text_;
    std::string decoded_;
    std::vector<Node> nodes_;
    std::vector<std::pair<uint32_t, uint32_t>> marks_;
};

template <class Item>
class JsonValue::Range {
public:
    class Iterator {
    public:
        Iterator(JsonValue at) : at_(at) {}
        Item operator*() const;
        Iterator& operator++();
        friend bool operator==(const Iterator&, const Iterator&) = default;

    private:
        JsonValue at_;
    };
    Iterator begin() const { return begin_; }
    Iterator end() const { return end_; }

private:
    friend class JsonValue;
    Range(JsonValue begin, JsonValue end) : begin_(begin), end_(end) {}
    JsonValue begin_, end_;
};

}  // namespace engine
