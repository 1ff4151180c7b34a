#pragma once
#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace game {

/// Short lines for the player, which any part of the game may leave here; Toast shows them. Main thread only.
namespace Notices {

struct Notice {
    std::string text, sprite;
};

/// What is told before the interface stands waits until the player can see it. The sprite stands before the text.
void Tell(std::string text, std::string_view sprite = "check");
/// The first one may be shown already.
std::deque<Notice>& Waiting();

/// What the player must have read: a pop-up shows it over everything else. GenericMessagePopup takes them out.
struct Announcement {
    std::string title, text;
};
void Announce(std::string title, std::string text);
std::optional<Announcement> TakeAnnouncement();
/// Whether one waits or is being read.
bool IsAnnouncing();
void SetIsReading(bool isReading);

}  // namespace Notices
}  // namespace game
