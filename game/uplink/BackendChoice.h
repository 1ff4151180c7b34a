#pragma once
#include <string>
#include <string_view>

#include "game/uplink/Backend.h"

namespace game {

/// Which backend the game talks to: the one inside the game, or a server. Whoever has chosen a server stays with it,
/// whether it answers or not. Used by the main thread alone.
namespace BackendChoice {

/// Where a server is, and how it is known again: "https://host:port#PIN", where the pin is the SHA-256 of its public
/// key in Base64. Without a pin its certificate must be one that the system trusts. Plain HTTP is for this machine
/// alone. Empty for the backend inside the game.
bool IsServer(std::string_view address);

void SetBuiltIn(Backend backend);
/// Outlasts the program.
void Choose(std::string address);
std::string Address();
inline bool IsBuiltIn() { return Address().empty(); }

/// For the threads of the calls.
Backend Current();
/// Whether there is any way to it; not whether it answers.
bool IsReachable();

}  // namespace BackendChoice
}  // namespace game
