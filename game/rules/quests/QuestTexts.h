#pragma once
#include <concepts>
#include <string>

#include "game/lib/BuildingTypeTools.h"
#include "game/lib/EnumNames.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/quests/QuestExtension.h"

namespace game {

/// What quests say. Terms are looked up and their placeholders filled whenever the text is shown:
///
///     Say("Tutorial/BuildA", Name(BuildingType::FoodStore))
namespace QuestTexts {

using QuestExtension::Text;

inline auto Name(BuildingType type) {
    return [type] { return BuildingTypeTools::GetName(type); };
}
inline auto Names(BuildingType type) {
    return [type] { return BuildingTypeTools::GetName(type, true); };
}
inline auto Name(ResourceType type) {
    return [type] { return ResourceTypeTools::GetName(type); };
}
inline auto Icon(ResourceType type) {
    return [type] { return "<sprite name=\"" + ToString(type) + "\">"; };
}

namespace detail {
template <class Value>
decltype(auto) Now(const Value& value) {
    if constexpr (std::invocable<const Value&>) {
        return value();
    } else {
        return (value);
    }
}
}  // namespace detail

/// Values may be functions, which are asked each time.
template <class... Values>
Text Say(std::string term, Values... values) {
    return [term = std::move(term), ... values = std::move(values)] { return T(term, detail::Now(values)...); };
}

/// Some terms hold the texts of several messages, parted by marks; the first is 0.
Text Part(int index, Text all);

}  // namespace QuestTexts
}  // namespace game
