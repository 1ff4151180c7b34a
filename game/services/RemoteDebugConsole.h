#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace game {

class Systems;

/// Lets a developer look into the running game from a browser on the same machine, and change it: its systems, its
/// save, what is shown and how finely. The log names the address.
namespace RemoteDebugConsole {

/// For the tree of a game that begins; one from before is forgotten. The server starts with the first.
void Init(Systems& systems);
/// The tree is about to end.
void Forget();

/// Runs a command and answers its lines. "help" lists all commands.
std::vector<std::string> Run(std::string_view line);

}  // namespace RemoteDebugConsole
}  // namespace game
