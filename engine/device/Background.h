#pragma once

namespace engine {

/// Puts the game's window into the background until the player calls it back.
void MoveToBackground();

}  // namespace engine
