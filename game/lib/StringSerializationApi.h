#pragma once
#include <string>
#include <string_view>

#include "game/lib/Schema.h"

namespace game {

/// Saves, content files and backend messages all pass through here. Any thread may use it; nothing is shared.
namespace StringSerializationApi {

/// Compact, or indented by 4 blanks a level.
template <class T>
std::string Serialize(const T& value, bool compressed) {
    RecordWriter writer(compressed ? engine::JsonWriter::Layout::Compact : engine::JsonWriter::Layout::Indented);
    writer.Write(value);
    return writer.Finish();
}

/// A text that is not JSON or does not fit T is a JsonError, and so is one that would take more than `mostBytes`.
template <class T>
T Deserialize(std::string_view text, size_t mostBytes = RecordReader::kMostBytes) {
    const engine::JsonDocument document(text);
    RecordReader reader(document, mostBytes);
    T value{};
    reader.Read(document.Root(), value);
    return value;
}

}  // namespace StringSerializationApi
}  // namespace game
