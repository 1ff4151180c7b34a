#pragma once
#include <string_view>

#include "game/lib/EnumNames.h"

namespace game {

/// Lets templates give enumeration values by their names: `ResourceCounter(Food)`.
template <NamedEnum E>
bool FromText(std::string_view text, E& value) {
    const std::optional<E> named = ParseEnum<E>(text);
    if (named) value = *named;
    return named.has_value();
}

}  // namespace game
