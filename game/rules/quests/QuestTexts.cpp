#include "game/rules/quests/QuestTexts.h"

namespace game {

QuestTexts::Text QuestTexts::Part(int index, Text all) {
    return [index, all = std::move(all)] {
        constexpr std::string_view kMark = "<split>";
        const std::string text = all();
        size_t begin = 0, end = text.find(kMark);
        for (int i = 0; i < index && end != std::string::npos; ++i) {
            begin = end + kMark.size();
            end = text.find(kMark, begin);
        }
        return text.substr(begin, end == std::string::npos ? end : end - begin);
    };
}

}  // namespace game
