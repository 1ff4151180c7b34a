/*
 * Splits a text at its commas and replaces what the list held; no text is refused.
 */
#include "game/widgets/NameList.h"

#include <algorithm>

namespace game {

bool FromText(std::string_view text, NameList& list) {
    list.names.clear();
    // The end itself counts: "a," gives "a" and an empty name, and an empty text gives one empty
    // name.
    for (size_t begin = 0; begin <= text.size();) {
        const size_t end = std::min(text.find(',', begin), text.size());
        std::string_view name = text.substr(begin, end - begin);
        while (name.starts_with(' ')) name.remove_prefix(1);
        while (name.ends_with(' ')) name.remove_suffix(1);
        list.names.emplace_back(name);
        begin = end + 1;
    }
    return true;
}

}  // namespace game
