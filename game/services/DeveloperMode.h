#pragma once

namespace game {

/// The game was started by somebody who works on it: he has a menu and a console, and what he plays is marked.
namespace DeveloperMode {

/// Before the game's scene is loaded.
void TurnOn();
bool IsOn();

}  // namespace DeveloperMode
}  // namespace game
