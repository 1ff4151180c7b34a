#pragma once
#include <filesystem>

namespace game {

/// What surrounds a game that many play. All of it keeps what it gets on this machine.
namespace Services {

/// Reports of crashes from here on, and events in a file when one is named.
void Start(const std::filesystem::path& eventFile);

/// Whether the player lets the game keep events: he may until he says no.
enum class Notes { NotAnswered, Allowed, Refused };
Notes GetNotes();
void SetNotes(Notes answer);

}  // namespace Services
}  // namespace game
