#include "game/rules/quests/QuestTexts.h"

#include <algorithm>

#include "game/lib/StringExt.h"

namespace game {

QuestTexts::Text QuestTexts::Part(int index, Text all) {
    return [index, all = std::move(all)] {
        const std::string text = all();
        const auto parts = StringExt::Split(text, "<split>");
        return std::string(parts[std::min(static_cast<size_t>(index), parts.size() - 1)]);
    };
}

}  // namespace game
