#include "game/lib/Notices.h"

#include <algorithm>

namespace game {

std::deque<Notices::Notice>& Notices::Waiting() {
    static std::deque<Notice> waiting;
    return waiting;
}

void Notices::Tell(std::string text, std::string_view sprite) {
    if (std::ranges::find(Waiting(), text, &Notice::text) != Waiting().end()) return;
    Waiting().push_back({std::move(text), std::string(sprite)});
}

}  // namespace game
