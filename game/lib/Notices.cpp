#include "game/lib/Notices.h"

#include <algorithm>

namespace game {
namespace {
std::deque<Notices::Announcement> announcements;
bool isBeingRead = false;
}  // namespace

std::deque<Notices::Notice>& Notices::Waiting() {
    static std::deque<Notice> waiting;
    return waiting;
}

void Notices::Tell(std::string text, std::string_view sprite) {
    if (std::ranges::find(Waiting(), text, &Notice::text) != Waiting().end()) return;
    Waiting().push_back({std::move(text), std::string(sprite)});
}

void Notices::Announce(std::string title, std::string text) {
    announcements.push_back({std::move(title), std::move(text)});
}

std::optional<Notices::Announcement> Notices::TakeAnnouncement() {
    if (announcements.empty()) return {};
    Announcement next = std::move(announcements.front());
    announcements.pop_front();
    return next;
}

bool Notices::IsAnnouncing() { return isBeingRead || !announcements.empty(); }
void Notices::SetIsReading(bool isReading) { isBeingRead = isReading; }

}  // namespace game
