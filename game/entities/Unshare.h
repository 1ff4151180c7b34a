#pragma once
#include <concepts>
#include <ranges>

#include "game/lib/ResourceList.h"

namespace game {

/// Copies of a ResourceList share their entries: this gives all lists inside a value entries of their own.
template <class T>
void Unshare(T& value) {
    if constexpr (std::same_as<T, ResourceList>) {
        if (value.R) value = value.Copy();
    } else if constexpr (requires { value.Unshare(); }) {
        value.Unshare();
    } else if constexpr (requires { value.second; }) {
        Unshare(value.second);
    } else if constexpr (std::ranges::range<T>) {
        for (auto& element : value) Unshare(element);
    }
}

}  // namespace game
