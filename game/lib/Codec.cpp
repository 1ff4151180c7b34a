#include "game/lib/Codec.h"

#include <algorithm>

#include "game/lib/Schema.h"

namespace game {

using engine::JsonValue;

namespace {

/// Roughly what the value takes in memory, with all that is in it.
size_t BytesOf(JsonValue value) {
    constexpr size_t kEach = 16;
    size_t bytes = kEach;
    if (value.GetKind() == JsonValue::Kind::String) return bytes + value.AsString().size();
    if (value.GetKind() == JsonValue::Kind::Array) {
        for (const JsonValue element : value.Elements()) bytes += BytesOf(element);
    } else if (value.GetKind() == JsonValue::Kind::Object) {
        for (const auto& [key, member] : value.Members()) bytes += kEach + key.size() + BytesOf(member);
    }
    return bytes;
}

}  // namespace

void RecordWriter::WriteRecord(const Schema& schema, const void* record, bool tagged) {
    Count();
    json.BeginObject();
    for (const Schema::Member& member : schema.members_) {
        json.Key(member.key);
        member.codec->write(*this, static_cast<const char*>(record) + member.offset);
    }
    if (!schema.version_.empty()) {
        json.Key("$version");
        json.String(schema.version_);
    }
    if (tagged) {
        json.Key("$type");
        json.String(schema.class_);
    }
    json.EndObject();
}

void RecordWriter::WriteSubclass(const Schema& base, const std::type_info& type, const void* whole) {
    const auto subclass =
        std::ranges::find_if(base.subclasses_, [&](const auto& other) { return *other.type == type; });
    if (subclass == base.subclasses_.end()) {
        throw std::logic_error(base.class_ + " does not name the subclass " + type.name());
    }
    WriteRecord(subclass->describe(), whole, type != *base.type_);
}

bool RecordWriter::BeginShared(const void* object) {
    const auto [place, isNew] = shared_.try_emplace(object, Place{count_, json.Size(), 0, json.Depth(), false});
    if (isNew) return true;
    if (place->second.end == 0) throw std::logic_error("A record that contains itself cannot be stored");
    place->second.metAgain = true;
    json.BeginObject();
    json.Key("$ref");
    json.String(std::to_string(place->second.number));
    json.EndObject();
    return false;
}

void RecordWriter::EndShared(const void* object) { shared_.at(object).end = json.Size(); }

std::string RecordWriter::Finish() {
    const std::string text = json.Finish();
    std::vector<Place> places;
    for (const auto& [object, place] : shared_) {
        if (place.metAgain) places.push_back(place);
    }
    if (places.empty()) return text;

    // Of several that end together, the one that began last is the innermost.
    std::ranges::sort(places, std::greater(), &Place::begin);
    std::vector<std::pair<size_t, std::string>> insertions;
    for (const Place& place : places) {
        const std::string id = (indented_ ? "\"$id\": \"" : "\"$id\":\"") + std::to_string(place.number) + '"';
        const size_t begin = text.find_first_not_of(", \n", place.begin);
        if (text[begin] == '[') {
            insertions.emplace_back(begin, indented_ ? "{\"$content\": " : "{\"$content\":");
            insertions.emplace_back(place.end, (indented_ ? ", " : ",") + id + '}');
            continue;
        }
        const size_t last = text.find_last_not_of(" \n", place.end - 2);
        const std::string blanks = indented_ ? '\n' + std::string(4 * static_cast<size_t>(place.depth + 1), ' ') : "";
        insertions.emplace_back(last + 1, (text[last] == '{' ? "" : ",") + blanks + id);
    }

    std::ranges::stable_sort(insertions, {}, &std::pair<size_t, std::string>::first);
    std::string marked;
    marked.reserve(text.size() + 32 * insertions.size());
    size_t from = 0;
    for (const auto& [at, inserted] : insertions) {
        marked.append(text, from, at - from).append(inserted);
        from = at;
    }
    return marked.append(text, from);
}

// Records are larger than their texts, and references may repeat a few more.
RecordReader::RecordReader(const engine::JsonDocument& document, size_t mostBytes)
    : bytesLeft_(std::min(mostBytes, (size_t{16} << 20) + size_t{128} * document.Root().End())) {
    for (const JsonValue& object : document.Marked()) {
        const JsonValue id = object.Find("$id");
        if (id.GetKind() != JsonValue::Kind::String) continue;
        marked_.emplace(id.AsString(), object);
        made_.try_emplace(object.Begin());
    }
}

JsonValue RecordReader::Follow(JsonValue from) {
    if (from.GetKind() != JsonValue::Kind::Object || from.Count() != 1) return from;
    const auto [key, id] = *from.Members().begin();
    if (key != "$ref") return from;

    const auto marked = marked_.find(id.AsString());
    // What is complete before it cannot contain it.
    if (marked == marked_.end() || marked->second.End() > from.Begin()) from.Fail("refers to nothing before it");
    Claim(from, BytesOf(marked->second), 1);
    return marked->second;
}

JsonValue RecordReader::FollowList(JsonValue from) {
    from = Follow(from);
    if (from.GetKind() != JsonValue::Kind::Object) return from;
    const JsonValue list = from.Find("$content");
    return list ? list : from;
}

std::string_view RecordReader::ClassOf(JsonValue object) {
    const JsonValue tag = object.Find("$type");
    return tag ? tag.AsString() : std::string_view{};
}

std::shared_ptr<void>* RecordReader::Shared(JsonValue from, const Codec& type) {
    if (made_.empty()) return nullptr;
    const auto made = made_.find(from.Begin());
    if (made == made_.end()) return nullptr;
    for (auto& [madeType, object] : made->second) {
        if (madeType == &type) return &object;
    }
    return &made->second.emplace_back(&type, nullptr).second;
}

void RecordReader::Claim(JsonValue from, size_t count, size_t bytesEach) {
    if (count * bytesEach > bytesLeft_) from.Fail("holds too many values");
    bytesLeft_ -= count * bytesEach;
}

void RecordReader::ReadRecord(JsonValue from, const Schema& schema, void* record) {
    from = Follow(from);
    if (from.IsNull()) return;
    // References can nest deeper than the text itself.
    if (++depth_ > engine::JsonDocument::kMaxDepth) from.Fail("nested too deeply");
    ReadMembers(from, schema, record);
    if (schema.afterReading_) schema.afterReading_(record);
    --depth_;
}

void RecordReader::ReadMembers(JsonValue from, const Schema& schema, void* record) {
    if (!schema.oldVersions_.empty()) {
        const JsonValue version = from.Find("$version");
        const auto isIts = [&](const auto& old) { return version && version.AsString() == old.version; };
        const auto old = std::ranges::find_if(schema.oldVersions_, isIts);
        if (old != schema.oldVersions_.end()) return old->read(*this, from, record);
    }

    const auto& members = schema.members_;
    size_t expected = 0;  // the keys mostly come in our own order
    for (const auto& [key, value] : from.Members()) {
        if (expected >= members.size() || members[expected].key != key) {
            const auto member = std::ranges::find(members, key, &Schema::Member::key);
            if (member == members.end()) {
                const bool isForeign = key == "$version" && !schema.version_.empty();
                if (isForeign && value.AsString() != schema.version_) value.Fail("unknown version");
                continue;
            }
            expected = static_cast<size_t>(member - members.begin());
        }
        const Schema::Member& member = members[expected++];
        member.codec->read(*this, value, static_cast<char*>(record) + member.offset);
    }
    for (const Schema::Member& member : members) {
        if (member.required) from.Get(member.key);
    }
}

std::shared_ptr<void> RecordReader::ReadSubclass(JsonValue from, const Schema& base) {
    const std::string_view tag = ClassOf(from);
    const auto isIt = [&](const auto& other) {
        return tag.empty() ? *other.type == *base.type_ : other.describe().class_ == tag;
    };
    const auto subclass = std::ranges::find_if(base.subclasses_, isIt);
    if (subclass == base.subclasses_.end()) from.Fail("no such class can stand here");
    Claim(from, 1, subclass->size);
    void* whole = nullptr;
    std::shared_ptr<void> object = subclass->make(whole);
    ReadRecord(from, subclass->describe(), whole);
    return object;
}

}  // namespace game
