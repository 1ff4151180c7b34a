#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/storage/Json.h"
#include "engine/storage/JsonWriter.h"

namespace game {

class Schema;
class RecordReader;
class RecordWriter;

/// Says how a T is written and read. Forms.h has the plain types and containers, records have what their schema
/// says; a type stored in another way specialises this:
///
///     static void Write(RecordWriter& writer, const T& value);
///     static void Read(RecordReader& reader, engine::JsonValue from, T& value);
template <class T>
struct Form;

/// Form<T> without the type: what a schema keeps for each member.
struct Codec {
    void (*write)(RecordWriter& writer, const void* value);
    void (*read)(RecordReader& reader, engine::JsonValue from, void* value);
};

template <class T>
inline constexpr Codec kCodec{
    [](RecordWriter& writer, const void* value) { Form<T>::Write(writer, *static_cast<const T*>(value)); },
    [](RecordReader& reader, engine::JsonValue from, void* value) {
        Form<T>::Read(reader, from, *static_cast<T*>(value));
    }};

/// Writes values as JSON.
class RecordWriter {
public:
    explicit RecordWriter(engine::JsonWriter::Layout layout)
        : json(layout), indented_(layout == engine::JsonWriter::Layout::Indented) {}

    engine::JsonWriter json;

    template <class T>
    void Write(const T& value) {
        Form<T>::Write(*this, value);
    }
    /// Members, version, and the tag ("$type") where the reader cannot know the class.
    void WriteRecord(const Schema& schema, const void* record, bool tagged);
    /// `whole` is the object of the class `type`; it gets its tag unless it is the base itself.
    void WriteSubclass(const Schema& base, const std::type_info& type, const void* whole);

    /// Every record, list and map has a number, in the order in which they are written, the root 0.
    void Count() { ++count_; }
    /// An object that may stand in several places is written between these two: whole in the first place, where it gets
    /// its number as "$id" once it is met again, and as {"$ref": number} in the others. There BeginShared answers
    /// false, and nothing else is written.
    bool BeginShared(const void* object);
    void EndShared(const void* object);

    /// The whole text; the writer is done.
    std::string Finish();

private:
    /// Where an object stands in the text; `end` is 0 while it is being written.
    struct Place {
        int number;
        size_t begin, end;
        int depth;
        bool metAgain;
    };
    bool indented_;
    int count_ = 0;
    std::unordered_map<const void*, Place> shared_;
};

/// Reads the values of one document. Every error is a JsonError that names the value's path.
class RecordReader {
public:
    static constexpr size_t kMostBytes = size_t{1} << 30;

    /// What is read may take so many bytes beyond the text's own strings.
    explicit RecordReader(const engine::JsonDocument& document, size_t mostBytes = kMostBytes);

    template <class T>
    void Read(engine::JsonValue from, T& value) {
        Form<T>::Read(*this, from, value);
    }
    /// Members that have no key, or null, stay as they are.
    void ReadRecord(engine::JsonValue from, const Schema& schema, void* record);

    /// An object of the class that the tag names, which must be a declared subclass.
    std::shared_ptr<void> ReadSubclass(engine::JsonValue from, const Schema& base);

    /// The value itself, or the earlier one for which its {"$ref": id} stands.
    engine::JsonValue Follow(engine::JsonValue from);
    /// The same for a list: one that is shared comes wrapped, {"$content": [...], "$id": id}.
    engine::JsonValue FollowList(engine::JsonValue from);
    /// The tag ("$type") of an object, empty when it has none.
    static std::string_view ClassOf(engine::JsonValue object);

    /// Where the object that was made from this value is kept, so that all references to the value give the same one;
    /// null when nothing refers to it. A value read as another type makes another object.
    std::shared_ptr<void>* Shared(engine::JsonValue from, const Codec& type);

    /// Called before elements and objects are made: a small hostile text must not fill the memory.
    void Claim(engine::JsonValue from, size_t count, size_t bytesEach);

private:
    void ReadMembers(engine::JsonValue from, const Schema& schema, void* record);

    size_t bytesLeft_;
    std::unordered_map<std::string_view, engine::JsonValue> marked_;
    std::unordered_map<uint32_t, std::vector<std::pair<const Codec*, std::shared_ptr<void>>>> made_;
    int depth_ = 0;
};

}  // namespace game
