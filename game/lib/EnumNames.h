#pragma once
#include <algorithm>
#include <concepts>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace game {

template <class E>
struct EnumEntry {
    E value;
    std::string_view name;
};

/// The entries of an enumeration in ascending order, EnumNames<TerrainType>::entries. Enums.h specialises it for each.
template <class E>
struct EnumNames;

template <class E>
concept NamedEnum = std::is_enum_v<E> && requires {
    EnumNames<E>::entries;
};

/// The value's name; empty for a value without one.
template <NamedEnum E>
constexpr std::string_view NameOf(E value) {
    constexpr auto& entries = EnumNames<E>::entries;
    const auto place = static_cast<size_t>(value);
    if (place < std::size(entries) && entries[place].value == value) return entries[place].name;
    const auto entry = std::ranges::find(entries, value, &EnumEntry<E>::value);
    return entry == std::end(entries) ? std::string_view{} : entry->name;
}

/// The value with exactly this name.
template <NamedEnum E>
constexpr std::optional<E> ParseEnum(std::string_view name) {
    const auto entry = std::ranges::find(EnumNames<E>::entries, name, &EnumEntry<E>::name);
    if (entry == std::end(EnumNames<E>::entries)) return std::nullopt;
    return entry->value;
}

/// The name; for a value without one, its number.
template <NamedEnum E>
std::string ToString(E value) {
    const std::string_view name = NameOf(value);
    return name.empty() ? std::to_string(static_cast<std::underlying_type_t<E>>(value)) : std::string(name);
}

}  // namespace game
