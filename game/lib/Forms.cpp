#include "game/lib/Forms.h"

#include "engine/time/DateText.h"
#include "game/lib/Schema.h"

namespace game {

using engine::JsonValue;

void Describe(Schema& d, engine::Vector2& vector) {
    d("x", vector.x);
    d("y", vector.y);
}

void Describe(Schema& d, engine::Vector3& vector) {
    d("x", vector.x);
    d("y", vector.y);
    d("z", vector.z);
}

void Form<std::string>::Read(RecordReader&, JsonValue from, std::string& value) {
    value = from.IsNull() ? std::string_view{} : from.AsString();
}

void Form<HexCoord>::Write(RecordWriter& writer, HexCoord value) {
    writer.json.BeginObject();
    writer.json.Key("x");
    writer.json.Int(value.x);
    writer.json.Key("y");
    writer.json.Int(value.y);
    writer.json.EndObject();
}

void Form<HexCoord>::Read(RecordReader& reader, JsonValue from, HexCoord& value) {
    const JsonValue x = from.Find("x"), y = from.Find("y");
    if (!x) from.Fail("HexCoordConverter requires a <x> key in the data " + from.Text());
    if (x.GetKind() != JsonValue::Kind::Int64) {
        x.Fail(std::string("HexCoordConverter expected Int64 but got ") + NameOf(x.GetKind()) + " in " + x.Text());
    }
    HexCoord read;
    reader.Read(x, read.x);
    if (y) reader.Read(y, read.y);
    value = read;
}

void Form<engine::DateTimeOffset>::Write(RecordWriter& writer, engine::DateTimeOffset value) {
    writer.json.String(ToText(value));
}

void Form<engine::DateTimeOffset>::Read(RecordReader&, JsonValue from, engine::DateTimeOffset& value) {
    const auto time = engine::ParseDateTime(from.AsString());
    if (!time) from.Fail("expected a date and time");
    value = *time;
}

void Form<engine::TimeSpan>::Write(RecordWriter& writer, engine::TimeSpan value) { writer.json.String(ToText(value)); }

void Form<engine::TimeSpan>::Read(RecordReader&, JsonValue from, engine::TimeSpan& value) {
    const auto span = engine::ParseTimeSpan(from.AsString());
    if (!span) from.Fail("expected a time span");
    value = *span;
}

}  // namespace game
