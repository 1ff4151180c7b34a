#pragma once
#include <algorithm>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>

#include "game/lib/EnumNames.h"
#include "game/lib/Text.h"

namespace game {

/// Counting in maps. A missing key counts as 0, in a product as 1.
namespace DictionaryExt {

template <class Map>
auto GetValueOrDefault(const Map& map, const typename Map::key_type& key, typename Map::mapped_type fallback) {
    return map.contains(key) ? map.at(key) : fallback;
}
template <class Map, class Amount = int>
void Inc(Map& map, const typename Map::key_type& key, Amount amount = 1) {
    map[key] += amount;
}
template <class Map>
void Dec(Map& map, const typename Map::key_type& key) {
    map[key] -= 1;
}
template <class Map>
void Mul(Map& map, const typename Map::key_type& key, double factor) {
    map[key] = GetValueOrDefault(map, key, 1) * factor;
}

}  // namespace DictionaryExt

/// What lists are asked for besides the standard algorithms.
namespace ListExt {

bool ContainsAll(const auto& list, const auto& wanted) {
    return std::ranges::all_of(wanted, [&](const auto& one) { return std::ranges::find(list, one) != list.end(); });
}

template <class List>
void EnsureSize(List& list, size_t size, typename List::value_type fill) {
    if (list.size() < size) list.resize(size, fill);
}

/// The last element moves to the front.
void ShiftRight(auto& list) {
    if (!list.empty()) std::rotate(list.begin(), list.end() - 1, list.end());
}

/// Removes an element at once by moving the last one into its place.
void SwapRemoveAt(auto& list, size_t place) {
    auto& element = list.at(place);
    if (&element != &list.back()) element = std::move(list.back());
    list.pop_back();
}

template <class T>
std::string TextOf(const T& element) {
    if constexpr (NamedEnum<T>) {
        return ToString(element);
    } else {
        return Format("{0}", element);
    }
}

/// "a, b, c"
std::string ToSeparatedList(const auto& list, std::string_view separator) {
    std::string text;
    bool first = true;
    for (const auto& element : list) {
        if (!std::exchange(first, false)) text += separator;
        text += TextOf(element);
    }
    return text;
}

/// "1,2 | 3,4 | 5", but "[7]" for one element and "[]" for none.
std::string ListToChunkedString(const auto& list, size_t chunkSize, std::string_view chunkSeparator,
                                std::string_view separator) {
    if (std::size(list) < 2) return "[" + ToSeparatedList(list, "") + "]";
    std::string text;
    size_t place = 0;
    for (const auto& element : list) {
        if (place > 0) text += place % chunkSize == 0 ? chunkSeparator : separator;
        text += TextOf(element);
        ++place;
    }
    return text;
}

}  // namespace ListExt
}  // namespace game
