#pragma once
#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/Math.h"
#include "engine/time/DateTime.h"
#include "game/lib/Codec.h"
#include "game/lib/EnumNames.h"
#include "game/lib/HexCoord.h"

namespace game {

template <class T>
const Schema& SchemaOf();

void Describe(Schema& d, engine::Vector2& vector);
void Describe(Schema& d, engine::Vector3& vector);

template <class T>
concept Described = requires(T& record, Schema& d) {
    record.Describe(d);
}
|| requires(T& record, Schema& d) { Describe(d, record); };

template <>
struct Form<bool> {
    static void Write(RecordWriter& writer, bool value) { writer.json.Bool(value); }
    static void Read(RecordReader&, engine::JsonValue from, bool& value) { value = from.AsBool(); }
};
template <std::integral T>
struct Form<T> {
    static void Write(RecordWriter& writer, T value) { writer.json.Int(value); }
    static void Read(RecordReader&, engine::JsonValue from, T& value) {
        const int64_t number = from.AsInt64();
        if (!std::in_range<T>(number)) from.Fail("the number is out of range");
        value = static_cast<T>(number);
    }
};
template <>
struct Form<float> {
    static void Write(RecordWriter& writer, float value) { writer.json.Float(value); }
    static void Read(RecordReader&, engine::JsonValue from, float& value) { value = from.AsFloat(); }
};
template <>
struct Form<double> {
    static void Write(RecordWriter& writer, double value) { writer.json.Double(value); }
    static void Read(RecordReader&, engine::JsonValue from, double& value) { value = from.AsDouble(); }
};
template <>
struct Form<std::string> {
    static void Write(RecordWriter& writer, const std::string& value) { writer.json.String(value); }
    static void Read(RecordReader&, engine::JsonValue from, std::string& value);
};

/// Written by name, or by number where it has none; read by either. Flags: the names of all values that share a bit,
/// joined by ",". What lies outside the enumeration is neither written nor read.
template <NamedEnum E>
struct Form<E> {
    static void Write(RecordWriter& writer, E value) {
        if (!IsInRange(static_cast<int64_t>(value))) throw std::out_of_range("No such value of an enumeration");
        if constexpr (EnumNames<E>::isFlags) {
            std::string names;
            for (const EnumEntry<E>& entry : EnumNames<E>::entries) {
                if ((value & entry.value) == E{}) continue;
                if (!names.empty()) names += ',';
                names += entry.name;
            }
            writer.json.String(names);
        } else if (const std::string_view name = NameOf(value); !name.empty()) {
            writer.json.String(name);
        } else {
            writer.json.Int(static_cast<std::underlying_type_t<E>>(value));
        }
    }
    static void Read(RecordReader&, engine::JsonValue from, E& value) { value = FromValue(from); }
    static E FromName(engine::JsonValue from, std::string_view name) {
        const std::optional<E> value = ParseEnum<E>(name);
        if (!value) from.Fail("unknown name of an enumeration");
        return *value;
    }

private:
    using Number = std::underlying_type_t<E>;

    /// Numbers between those with names are left over from older content.
    static bool IsInRange(int64_t number) {
        constexpr auto& entries = EnumNames<E>::entries;
        if constexpr (EnumNames<E>::isFlags) {
            int64_t all = 0;
            for (const EnumEntry<E>& entry : entries) all |= static_cast<int64_t>(entry.value);
            return (number & ~all) == 0;
        } else {
            const auto first = static_cast<int64_t>(std::begin(entries)->value);
            const auto last = static_cast<int64_t>(std::prev(std::end(entries))->value);
            return number == 0 || (number >= first && number <= last);  // 0 is what was never set
        }
    }
    static E FromValue(engine::JsonValue from) {
        if (from.GetKind() == engine::JsonValue::Kind::String) {
            std::string_view names = from.AsString();
            if constexpr (!EnumNames<E>::isFlags) return FromName(from, names);
            E value{};
            while (!names.empty()) {
                const size_t end = std::min(names.find(','), names.size());
                value = static_cast<E>(static_cast<Number>(value) |
                                       static_cast<Number>(FromName(from, names.substr(0, end))));
                names.remove_prefix(std::min(end + 1, names.size()));
            }
            return value;
        }
        const int64_t number = from.AsInt64();
        if (!std::in_range<Number>(number) || !IsInRange(number)) from.Fail("unknown number of an enumeration");
        return static_cast<E>(number);
    }
};

template <>
struct Form<HexCoord> {
    static void Write(RecordWriter& writer, HexCoord value);
    static void Read(RecordReader& reader, engine::JsonValue from, HexCoord& value);
};
/// "2025-03-01T17:05:00.0000000+01:00"
template <>
struct Form<engine::DateTimeOffset> {
    static void Write(RecordWriter& writer, engine::DateTimeOffset value);
    static void Read(RecordReader& reader, engine::JsonValue from, engine::DateTimeOffset& value);
};
/// "[-][d.]hh:mm:ss[.fffffff]"
template <>
struct Form<engine::TimeSpan> {
    static void Write(RecordWriter& writer, engine::TimeSpan value);
    static void Read(RecordReader& reader, engine::JsonValue from, engine::TimeSpan& value);
};

template <class T>
struct Form<std::optional<T>> {
    static void Write(RecordWriter& writer, const std::optional<T>& value) {
        if (value) {
            writer.Write(*value);
        } else {
            writer.json.Null();
        }
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::optional<T>& value) {
        value.reset();
        if (!from.IsNull()) reader.Read(from, value.emplace());
    }
};

/// A list that is not there (null) is an empty one; so it is with maps.
template <class T, class Allocator>
struct Form<std::vector<T, Allocator>> {
    static void Write(RecordWriter& writer, const std::vector<T, Allocator>& list) {
        writer.Count();
        writer.json.BeginArray();
        for (const auto& element : list) writer.Write<T>(element);
        writer.json.EndArray();
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::vector<T, Allocator>& list) {
        list.clear();
        from = reader.FollowList(from);
        if (from.IsNull()) return;
        reader.Claim(from, from.Count(), sizeof(T));
        list.reserve(from.Count());
        for (const engine::JsonValue element : from.Elements()) {
            if constexpr (std::is_same_v<T, bool>) {
                list.push_back(element.AsBool());
            } else {
                reader.Read(element, list.emplace_back());
            }
        }
    }
};

template <class T>
concept MapType = requires(T map, typename T::key_type key, typename T::mapped_type value) {
    map.clear();
    map[key] = value;
};

/// {"Wood": ...} where keys are texts or enumerations, else [{"Key": ..., "Value": ...}].
template <MapType Map>
struct Form<Map> {
    using K = typename Map::key_type;
    using V = typename Map::mapped_type;
    static constexpr bool kIsObject = std::is_same_v<K, std::string> || NamedEnum<K>;

    static void Write(RecordWriter& writer, const Map& map) {
        writer.Count();
        if constexpr (kIsObject) {
            writer.json.BeginObject();
            for (const auto& [key, value] : map) {
                if constexpr (NamedEnum<K>) {
                    writer.json.Key(ToString(key));
                } else {
                    if (key.starts_with('$')) throw std::out_of_range("A key cannot begin with $");
                    writer.json.Key(key);
                }
                writer.Write<V>(value);
            }
            writer.json.EndObject();
        } else {
            writer.json.BeginArray();
            for (const auto& [key, value] : map) {
                writer.json.BeginObject();
                writer.json.Key("Key");
                writer.Write<K>(key);
                writer.json.Key("Value");
                writer.Write<V>(value);
                writer.json.EndObject();
            }
            writer.json.EndArray();
        }
    }
    static void Read(RecordReader& reader, engine::JsonValue from, Map& map) {
        map.clear();
        from = kIsObject ? reader.Follow(from) : reader.FollowList(from);
        if (from.IsNull()) return;
        reader.Claim(from, from.Count(), sizeof(K) + sizeof(V));
        if constexpr (kIsObject) {
            for (const auto& [name, value] : from.Members()) {
                if (name.starts_with('$')) continue;
                if constexpr (NamedEnum<K>) {
                    ReadEntry(reader, Form<K>::FromName(value, name), value, map);
                } else {
                    ReadEntry(reader, K(name), value, map);
                }
            }
        } else {
            for (const engine::JsonValue entry : from.Elements()) {
                K key{};
                reader.Read(entry.Get("Key"), key);
                ReadEntry(reader, std::move(key), entry.Get("Value"), map);
            }
        }
    }

private:
    static void ReadEntry(RecordReader& reader, K key, engine::JsonValue from, Map& map) {
        V value{};
        reader.Read(from, value);
        map[std::move(key)] = std::move(value);
    }
};

template <class A, class B>
struct Form<std::pair<A, B>> {
    static void Write(RecordWriter& writer, const std::pair<A, B>& value) {
        writer.json.BeginObject();
        writer.json.Key("Key");
        writer.Write(value.first);
        writer.json.Key("Value");
        writer.Write(value.second);
        writer.json.EndObject();
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::pair<A, B>& value) {
        from = reader.Follow(from);
        reader.Read(from.Get("Key"), value.first);
        reader.Read(from.Get("Value"), value.second);
    }
};

/// {"Item1": ..., "Item2": ...}
template <class... T>
struct Form<std::tuple<T...>> {
    static void Write(RecordWriter& writer, const std::tuple<T...>& value) {
        writer.json.BeginObject();
        EachItem(value, [&](const std::string& key, const auto& item) {
            writer.json.Key(key);
            writer.Write(item);
        });
        writer.json.EndObject();
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::tuple<T...>& value) {
        from = reader.Follow(from);
        EachItem(value, [&](const std::string& key, auto& item) { reader.Read(from.Get(key), item); });
    }

private:
    static void EachItem(auto& value, auto&& call) {
        int number = 0;
        std::apply([&](auto&... item) { (call("Item" + std::to_string(++number), item), ...); }, value);
    }
};

template <class T>
inline constexpr std::string_view kPlainName{};
template <>
inline constexpr std::string_view kPlainName<bool> = "System.Boolean";
template <>
inline constexpr std::string_view kPlainName<int32_t> = "System.Int32";
template <>
inline constexpr std::string_view kPlainName<int64_t> = "System.Int64";
template <>
inline constexpr std::string_view kPlainName<float> = "System.Single";
template <>
inline constexpr std::string_view kPlainName<double> = "System.Double";
template <>
inline constexpr std::string_view kPlainName<std::string> = "System.String";

/// A value of one of several plain types: {"$content": 2.5, "$type": "System.Double"}.
template <class... T>
struct Form<std::variant<T...>> {
    static void Write(RecordWriter& writer, const std::variant<T...>& value) {
        writer.json.BeginObject();
        writer.json.Key("$content");
        std::visit([&]<class V>(const V& held) { writer.Write<V>(held); }, value);
        writer.json.Key("$type");
        std::visit([&]<class V>(const V&) { writer.json.String(kPlainName<V>); }, value);
        writer.json.EndObject();
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::variant<T...>& value) {
        const engine::JsonValue type = from.Get("$type"), content = from.Get("$content");
        const bool known =
            ((type.AsString() == kPlainName<T> && (reader.Read(content, value.template emplace<T>()), true)) || ...);
        if (!known) type.Fail("no such type can stand here");
    }
};

/// Null or an object, which other pointers may share. Where T has subclasses, the tag tells which one it is.
template <class T>
struct Form<std::shared_ptr<T>> {
    using Object = std::remove_const_t<T>;
    /// A text has no place for an "$id".
    static constexpr bool kCanBeShared = !std::is_same_v<Object, std::string>;

    static void Write(RecordWriter& writer, const std::shared_ptr<T>& pointer) {
        if (!pointer) return writer.json.Null();
        const bool shared = kCanBeShared && pointer.use_count() > 1;
        if (shared && !writer.BeginShared(pointer.get())) return;
        if constexpr (std::is_polymorphic_v<T>) {
            writer.WriteSubclass(SchemaOf<Object>(), typeid(*pointer), dynamic_cast<const void*>(pointer.get()));
        } else {
            writer.Write<Object>(*pointer);
        }
        if (shared) writer.EndShared(pointer.get());
    }
    static void Read(RecordReader& reader, engine::JsonValue from, std::shared_ptr<T>& pointer) {
        pointer.reset();
        from = reader.Follow(from);
        if (from.IsNull()) return;
        std::shared_ptr<void>* const shared = reader.Shared(from, kCodec<Object>);
        if (shared && *shared) {
            pointer = std::static_pointer_cast<Object>(*shared);
            return;
        }
        std::shared_ptr<Object> object;
        if constexpr (std::is_polymorphic_v<T>) {
            object = std::static_pointer_cast<Object>(reader.ReadSubclass(from, SchemaOf<Object>()));
        } else {
            reader.Claim(from, 1, sizeof(Object));
            object = std::make_shared<Object>();
            reader.Read(from, *object);
        }
        if (shared) *shared = object;
        pointer = std::move(object);
    }
};

template <Described T>
struct Form<T> {
    static void Write(RecordWriter& writer, const T& record) { writer.WriteRecord(SchemaOf<T>(), &record, false); }
    static void Read(RecordReader& reader, engine::JsonValue from, T& record) {
        reader.ReadRecord(from, SchemaOf<T>(), &record);
    }
};

}  // namespace game
